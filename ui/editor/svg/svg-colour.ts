/** The SVG colour keywords that drawings are mostly made with. */
const keywords: ReadonlyMap<string, string> = new Map([
  ['black', '#000000'],
  ['white', '#ffffff'],
  ['red', '#ff0000'],
  ['green', '#008000'],
  ['blue', '#0000ff'],
  ['yellow', '#ffff00'],
  ['cyan', '#00ffff'],
  ['magenta', '#ff00ff'],
  ['gray', '#808080'],
  ['grey', '#808080'],
  ['orange', '#ffa500'],
  ['purple', '#800080'],
  ['brown', '#a52a2a'],
  ['pink', '#ffc0cb'],
])

/** "#" and six digits; empty for no colour and for one that is not understood. */
export function normaliseSvgColour(colour: string | null | undefined): string {
  if (!colour || colour === 'none') return ''
  if (/^#[0-9a-f]{3}$/i.test(colour)) return colour.replace(/[0-9a-f]/gi, digit => digit + digit)
  if (colour.startsWith('#')) return colour
  if (colour.startsWith('rgb')) {
    const shares = /rgb\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)/.exec(colour)?.slice(1)
    if (shares) {
      return `#${shares.map(share => Number(share).toString(16).padStart(2, '0')).join('')}`
    }
  }
  return keywords.get(colour.toLowerCase()) ?? ''
}

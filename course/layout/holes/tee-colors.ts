/** Channels from 0 to 1. */
export interface Color {
  r: number
  g: number
  b: number
  a: number
}

const unnamedTee: Color = { r: 0.35, g: 0.35, b: 0.35, a: 1 }

/** The first word found in a tee's name decides. */
const colorWords: [words: string[], r: number, g: number, b: number][] = [
  [['black'], 0, 0, 0],
  [['blue'], 0, 0, 1],
  [['white'], 1, 1, 1],
  [['red'], 1, 0, 0],
  [['gold', 'yellow'], 0.85, 0.7, 0.1],
  [['burgundy', 'maroon'], 0.5, 0, 0.13],
  [['green'], 0.1, 0.5, 0.2],
  [['silver', 'gray', 'grey'], 0.72, 0.72, 0.72],
  [['orange'], 0.95, 0.5, 0.1],
  [['purple'], 0.5, 0.2, 0.7],
]

export function parseHexColor(text: string): Color | undefined {
  const digits = text.replace(/^#/, '').trim()
  if (!/^[\da-f]{6}$/i.test(digits)) return undefined
  const channel = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16) / 255
  return { r: channel(0), g: channel(2), b: channel(4), a: 1 }
}

function teeNameColor(name: string): Color | undefined {
  const lower = name.toLowerCase()
  const row = colorWords.find(([words]) => words.some(word => lower.includes(word)))
  return row && { r: row[1], g: row[2], b: row[3], a: 1 }
}

/** The colour that the first telling name gives, or grey. */
export function teeColorOf(...names: (string | null | undefined)[]): Color {
  for (const name of names) {
    const color = name && teeNameColor(name)
    if (color) return color
  }
  return { ...unnamedTee }
}

export function cardTeeColor(tee: { name: string; colorHex?: string | null }): Color {
  return (tee.colorHex && parseHexColor(tee.colorHex)) || teeColorOf(tee.name)
}

export function colorToHex({ r, g, b }: Color): string {
  const digits = [r, g, b].map(channel =>
    Math.round(Math.min(1, Math.max(0, channel)) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.join('')}`
}

/**
 * Reads a hole's number from the free text that mappers of all languages write: "7",
 * "Loch 7", "#7", "Blue Course Hole 7", "Par 4, 350 yds, Hole 7".
 */
export type HoleRef = {
  /** 1 to 99. */
  number: number | null
  /** What else the text names, such as a course or loop. */
  designator: string | null
}

const unknownHole: HoleRef = { number: null, designator: null }

// Word ends are spelled out with \p{L}: \b would end a word at every accented letter.
const holeWord = '(?:holes|hole|hoyo|loch|bahn|trou|buca|green|grün|hul|hl)'
const lengthsAndPars =
  /\d+\s*(?:yds?|yards?|m|met(?:er|re)s?)(?![\p{L}\p{N}_])\.?|(?<![\p{L}\p{N}_])par\s*\d+/giu
const holeCounts =
  /\d+[\s_-]*(?:holes|hole(?=\s*[-_,;:]\s*\d)|trous|löcher|hoyos|buche|loch(?![\s._-]*\d))/giu
const leadingNumber = new RegExp(
  `^${holeWord}?[\\s.:_-]*(?:n[or]\\.?|n[°º]|#|h)?[\\s.:_-]*(\\d+)`,
  'iu',
)
const ordinalEnding = /^(?:st|nd|rd|th|ème|er|e|k)?\.?(?!\p{L})/iu
const embeddedNumber = new RegExp(
  `(?<!\\p{L})${holeWord}[\\s.:#_-]*(?:(?:no\\.?|n[°º])\\s*)?(\\d+)`,
  'iu',
)
const loneHoleWords = new RegExp(`(?<!\\p{L})${holeWord}(?!\\p{L})`, 'giu')

export function parseHoleRef(text: string | null | undefined): HoleRef {
  let ref = (text ?? '').normalize('NFKC').trim()
  for (const noise of [lengthsAndPars, holeCounts]) {
    const cleaned = ref.replace(noise, ' ')
    if (/\d/.test(cleaned)) ref = cleaned
  }
  ref = ref.trim()

  const leading = leadingNumber.exec(ref)
  if (leading) {
    const rest = ref.slice(leading[0].length).replace(ordinalEnding, '')
    return holeRef(leading[1]!, /^\p{L}/u.test(rest) ? '' : rest)
  }
  const embedded = embeddedNumber.exec(ref)
  if (embedded) {
    const before = ref.slice(0, embedded.index)
    const after = ref.slice(embedded.index + embedded[0].length)
    return holeRef(embedded[1]!, `${before} ${after}`)
  }
  const [first, ...others] = ref.match(/\d+/g) ?? []
  if (!first || !others.every(other => isSameHole(Number(other), Number(first)))) return unknownHole
  return holeRef(first, others.some(other => Number(other) === Number(first)) ? '' : ref)
}

export function holeNumberOfRef(text: string | null | undefined): number | null {
  return parseHoleRef(text).number
}

/** Marks the short variant of a hole, as in "9k". */
export function isShortVariantRef(text: string | null | undefined): boolean {
  return /^\s*\d+\s*k\s*$/i.test(text ?? '')
}

// Where nine holes are played twice, hole 1 is also hole 10.
function isSameHole(other: number, hole: number): boolean {
  return other >= hole && (other - hole) % 9 === 0
}

function holeRef(digits: string, designatorText: string): HoleRef {
  const number = Number(digits)
  if (number < 1 || number > 99) return unknownHole
  const designator = designatorText
    .replace(/\d+/g, run => (isSameHole(Number(run), number) ? ' ' : run))
    .replace(loneHoleWords, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[\s\-_.,;:/&#°º]+|[\s\-_.,;:/&#°º]+$/g, '')
  const isName =
    /\p{L}/u.test(designator) && designator.length <= 24 && designator.split(' ').length <= 3
  return { number, designator: isName ? designator : null }
}

import type { TeeBox } from '../layout-document'
import type { HoleGeometry } from './vector-course'

/** A tee that plays from one colour on some holes and from another on the rest. */
export function isComboTee(name: string): boolean {
  return name.includes('/') || /\bcombo\b/i.test(name)
}

/** Gives the hole's tee positions to the card's tees, the longest tee farthest back. */
export function placeTeeBoxes(
  hole: number,
  { teesBackToFwd: positions }: HoleGeometry,
  cardTees: readonly { name: string }[],
  yardages: readonly { tee: string; yardage: number }[],
  warnings: string[],
): TeeBox[] {
  if (positions.length === 0) {
    warnings.push(`hole ${hole}: no Teeboxcenter shapes`)
    return []
  }
  const yardageOf = (name: string) => yardages.find(({ tee }) => tee === name)?.yardage ?? 0
  const tees = cardTees
    .map(({ name }) => name)
    .filter(name => !isComboTee(name))
    .sort((a, b) => yardageOf(b) - yardageOf(a))
  const count = Math.min(positions.length, tees.length)
  if (positions.length !== tees.length) {
    warnings.push(
      `hole ${hole}: ${positions.length} physical tees vs ${tees.length} pure carded tees — zipped ${count}`,
    )
  }
  return tees.slice(0, count).map((label, index) => {
    const [x, y] = positions[index]!
    return { id: `tee-${hole}-${label}`, type: 'teeBox', x, y, label }
  })
}

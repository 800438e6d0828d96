import { surfaceWord } from '../../course/catalogs/surfaces/surface-classes'

/** The names in use, and the next number of each surface once one was given. */
export class ShapeNames {
  readonly inUse: Set<string>
  readonly nextNumbers = new Map<string, number>()

  constructor(shapes: Iterable<{ name: string }>) {
    this.inUse = new Set(Array.from(shapes, ({ name }) => name))
  }
}

/** Longer numbers are past counting: adding one to them changes nothing. */
const countable = /^\d{1,15}$/

/** A free name such as `SemiRough_3`, which counts as in use from then on. */
export function nextShapeName(surface: string, names: ShapeNames): string {
  const { inUse, nextNumbers } = names
  const stem = `${surfaceWord(surface)}_`
  let number = nextNumbers.get(surface) ?? largestNumber(inUse, stem) + 1
  while (inUse.has(stem + number)) number++
  nextNumbers.set(surface, number + 1)
  inUse.add(stem + number)
  return stem + number
}

function largestNumber(names: Iterable<string>, stem: string): number {
  let largest = 0
  for (const name of names) {
    if (!name.startsWith(stem)) continue
    const ending = name.slice(stem.length)
    if (countable.test(ending)) largest = Math.max(largest, Number(ending))
  }
  return largest
}

/** Which heights suit a species, and which species suit a measured tree. */

import { type HeightRange, vegetationCatalog } from './vegetation-catalog'

const ranges = new Map(vegetationCatalog.map(({ id, heightsM }) => [id, heightsM]))

export function speciesSizeRange(species: string): HeightRange | undefined {
  return ranges.get(species)
}

/** How many times too small or too large the size is; 1 within the range. */
function misfitFactor(species: string, size: number): number {
  const range = ranges.get(species)
  if (!range) return 1
  const [minimum, maximum] = range
  if (size < minimum) return minimum / size
  return size > maximum ? size / maximum : 1
}

// Misfits count as equal within 1e-9. Factors are compared, not their logarithms,
// because this runs for every species of every tree.
const equalFactor = Math.exp(1e-9)

const measuredSize = (heightM: number | null | undefined, crownM: number | null | undefined) =>
  [heightM, crownM].find(metres => metres && metres > 0)

/** The entries that fit the tree best; a tree known by its crown alone is measured by it. */
export function sizeFitFilter<Entry extends { species: string }>(
  entries: readonly Entry[],
  heightM: number | null | undefined,
  crownM: number | null | undefined,
): readonly Entry[] {
  const size = measuredSize(heightM, crownM)
  if (!size || entries.length === 0) return entries
  let least = Number.POSITIVE_INFINITY
  const factors = entries.map(entry => {
    const factor = misfitFactor(entry.species, size)
    if (factor < least) least = factor
    return factor
  })
  const limit = least * equalFactor
  return entries.filter((_, index) => factors[index]! <= limit)
}

/**
 * Draws among species of equal weight that fit a tree best. Answers as picking from
 * `sizeFitFilter` would, but makes no lists: every tree of a course may be drawn so.
 */
export function createEvenDraw(species: readonly string[]) {
  const least = Float64Array.from(species, id => ranges.get(id)?.[0] ?? 0)
  const greatest = Float64Array.from(species, id => ranges.get(id)?.[1] ?? Number.POSITIVE_INFINITY)
  const factors = new Float64Array(species.length)
  return function draw(
    fraction: number,
    heightM: number | null | undefined,
    crownM: number | null | undefined,
  ): string | undefined {
    const size = measuredSize(heightM, crownM)
    if (!size) return species[Math.floor(fraction * species.length)]
    let best = Number.POSITIVE_INFINITY
    for (let index = 0; index < factors.length; index++) {
      const factor = Math.max(1, least[index]! / size, size / greatest[index]!)
      factors[index] = factor
      if (factor < best) best = factor
    }
    const limit = best * equalFactor
    let fitting = 0
    for (const factor of factors) if (factor <= limit) fitting++
    let left = Math.floor(fraction * fitting)
    return species.find((_, index) => factors[index]! <= limit && left-- === 0)
  }
}

/** Which heights suit a species, and which species suit a measured tree. */

type HeightRange = readonly [minimum: number, maximum: number]

/** Least and greatest height in metres. */
export const speciesSizeTable: Readonly<Record<string, HeightRange>> = {
  Plant_Bilberry: [0.1, 0.6],
  Plant_Bulrush: [0.5, 3],
  Plant_Dry_Common_Reeds: [1, 4],
  Plant_Stinging_Nettle: [0.3, 2],
  Shrub_Beach_Rose: [0.5, 2],
  Shrub_European_Spindle: [1, 6],
  Shrub_Greasewood: [0.5, 3],
  Shrub_Heather: [0.1, 0.8],
  Shrub_Huckleberry_Oak: [0.5, 3],
  Tree_Aerva: [0.3, 1.5],
  Tree_Agave: [0.3, 2],
  Tree_Aleppo_Pine: [5, 25],
  Tree_American_Beech: [8, 35],
  Tree_American_Elm: [10, 35],
  Tree_Bald_Cypress: [10, 40],
  Tree_Balsam_Poplar: [10, 30],
  Tree_Baltic_Pine: [8, 35],
  Tree_Bigleaf_Maple: [8, 35],
  Tree_Black_Alder: [6, 25],
  Tree_Black_Poplar: [10, 35],
  Tree_Bur_Oak: [8, 30],
  Tree_Calotropis: [1, 6],
  Tree_Coast_Live_Oak: [5, 25],
  Tree_Coconut_Palm: [6, 30],
  Tree_Common_Hazel: [2, 8],
  Tree_Cork_Oak: [5, 20],
  Tree_Cryptomeria: [10, 50],
  Tree_Date_Palm: [5, 25],
  Tree_Dead_Pine: [5, 30],
  Tree_Deadshrub: [0.3, 1.5],
  Tree_Desertgrass: [0.1, 1],
  Tree_Douglas_Fir: [10, 70],
  Tree_Eastern_Cottonwood: [10, 40],
  Tree_Eastern_Hemlock: [8, 40],
  Tree_Eastern_Red_Cedar: [3, 20],
  Tree_Eastern_White_Pine: [10, 50],
  Tree_Elder: [2, 8],
  Tree_Engelmann_Spruce: [10, 45],
  Tree_English_Oak: [8, 40],
  Tree_Eucalyptus: [8, 50],
  Tree_European_Aspen: [6, 30],
  Tree_European_Beech: [10, 40],
  Tree_Giant_Bamboo: [5, 30],
  Tree_Ginkgo: [8, 35],
  Tree_Goat_Willow: [3, 12],
  Tree_Hornbeam: [6, 25],
  Tree_Horse_Chestnut: [8, 35],
  Tree_Italian_Cypress: [8, 35],
  Tree_Italian_Stone_Pine: [6, 25],
  Tree_Japanese_Black_Pine: [6, 30],
  Tree_Japanese_Cypress: [10, 40],
  Tree_Japanese_Medlar: [3, 10],
  Tree_Japanese_Red_Pine: [8, 35],
  Tree_Joshua_Tree: [3, 15],
  Tree_Live_Oak: [5, 25],
  Tree_Loblolly_Pine: [10, 35],
  Tree_Lodgepole_Pine: [6, 35],
  Tree_Mesquite: [3, 12],
  Tree_Monterey_Cypress: [6, 30],
  Tree_Monterey_Pine: [10, 40],
  Tree_Norway_Maple: [8, 30],
  Tree_Norway_Spruce: [10, 50],
  Tree_Paper_Birch: [6, 25],
  Tree_Ponderosa_Pine: [10, 50],
  Tree_Pricklypear: [0.3, 2.5],
  Tree_Quaking_Aspen: [5, 25],
  Tree_Rabbitbrush: [0.3, 2.5],
  Tree_Red_Alder: [6, 30],
  Tree_Red_Maple: [6, 30],
  Tree_Red_Oak: [8, 35],
  Tree_Rowan: [4, 15],
  Tree_Royal_Palm: [10, 30],
  Tree_Saguaro: [1.5, 8],
  Tree_Saltbush: [0.3, 2],
  Tree_Silver_Birch: [6, 30],
  Tree_Silver_Maple: [8, 35],
  Tree_Subalpine_Fir: [5, 30],
  Tree_Sugar_Maple: [8, 35],
  Tree_Sweetgum: [8, 35],
  Tree_Sycamore: [8, 35],
  Tree_Torrey_Pine: [5, 20],
  Tree_Weeping_Willow: [5, 20],
  Tree_Western_Hemlock: [10, 60],
  Tree_Western_Red_Cedar: [10, 60],
  Tree_White_Barbel_Palm: [5, 25],
  Tree_White_Willow: [6, 30],
  Tree_Windmill_Palm: [3, 12],
  Tree_Yoshino_Cherry: [3, 12],
  Tree_Yucca: [1, 7],
}

const ranges = new Map(Object.entries(speciesSizeTable))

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

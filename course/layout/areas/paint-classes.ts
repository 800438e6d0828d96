/** The order in which the surfaces of a course are painted, and where its layers stand in it. */

export const paintOrder = [
  'ground',
  'rough',
  'dirt',
  'gravel',
  'semiRough',
  'pineStraw',
  'fairway',
  'fringe',
  'tee',
  'bunker',
  'green',
  'path',
  'water',
  'hazard',
] as const

export type PaintClass = (typeof paintOrder)[number]

const layerClasses: ReadonlyMap<string, PaintClass> = byMember({
  ground: ['Course Ground', 'Course Rough', 'Course Building Rough', 'Tree Ground'],
  rough: ['OSM Roughs'],
  dirt: ['OSM Dirt'],
  gravel: ['OSM Gravel'],
  semiRough: ['OSM Fairway Semi Rough'],
  pineStraw: ['Pine Straw', 'Tree Pine Straw'],
  fairway: ['OSM Fairways'],
  fringe: ['OSM Fringes', 'OSM Green Collars'],
  tee: ['OSM Tees'],
  bunker: ['OSM Bunkers'],
  green: ['OSM Greens'],
  path: ['OSM Cart Path Areas'],
  water: ['OSM Water', 'OSM Water Islands'],
  hazard: ['OSM Hazards', 'Water Penalty Areas', 'Auto Hazards'],
})

const surfaceClasses: ReadonlyMap<string, PaintClass> = byMember({
  ground: ['deep_rough', 'desert'],
  rough: ['rough'],
  dirt: ['dirt'],
  gravel: ['gravel'],
  semiRough: ['semi_rough'],
  pineStraw: ['pine_straw'],
  fairway: ['fairway'],
  fringe: ['fringe'],
  tee: ['tee'],
  bunker: ['sand'],
  green: ['green'],
  path: ['path', 'cart_path'],
  water: ['lake', 'river', 'ocean'],
  hazard: ['hazard', 'lateral_hazard'],
})

function byMember(members: Record<PaintClass, readonly string[]>): Map<string, PaintClass> {
  return new Map(paintOrder.flatMap(paintClass => members[paintClass].map(m => [m, paintClass])))
}

/** -1 when there is no class. */
export function paintRank(paintClass: PaintClass | null | undefined): number {
  return paintClass ? paintOrder.indexOf(paintClass) : -1
}

const islandsEnding = ' Islands'

export function paintClassOfLayer(name: string): PaintClass | undefined {
  const own = layerClasses.get(name)
  if (own || !name.endsWith(islandsEnding)) return own
  return layerClasses.get(name.slice(0, -islandsEnding.length))
}

export function surfacePaintClass(surface: string): PaintClass | undefined {
  return surfaceClasses.get(surface)
}

/** Items without a class come first; equals stay in the order given. */
export function sortByPaintOrder<T>(
  items: readonly T[],
  classOf: (item: T) => PaintClass | null | undefined,
): T[] {
  return items
    .map(item => ({ item, rank: paintRank(classOf(item)) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ item }) => item)
}

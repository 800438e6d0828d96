/** The order in which the surfaces of a course are painted on a map of outlines. */

const paintOrder = [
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

type PaintClass = (typeof paintOrder)[number]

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
function paintRank(paintClass: PaintClass | null | undefined): number {
  return paintClass ? paintOrder.indexOf(paintClass) : -1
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

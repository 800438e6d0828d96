/** Rates shots against what the best players need from the same places. */
import type { RoundShot } from '../../../server/types/rounds'
import { type Lie, strokesGainedBaseline } from './strokes-gained-baseline'

type Category = 'off_tee' | 'approach' | 'around_green' | 'putting'

export type ShotStrokesGained = { value: number; category: Category }
export type StrokesGainedByShot = ReadonlyMap<string, ShotStrokesGained>

type RatedShot = Pick<
  RoundShot,
  | 'id'
  | 'shotNumber'
  | 'isMulligan'
  | 'isAuto'
  | 'isPutt'
  | 'startSurface'
  | 'endSurface'
  | 'distanceToPin'
  | 'distanceToPinAfter'
>

const lies = new Map<string, Lie>([
  ['tee', 'tee'],
  ['green', 'green'],
  ['fringe', 'green'],
  ['semi_rough', 'rough'],
  ['rough', 'rough'],
  ['deep_rough', 'rough'],
  ['sand', 'sand'],
  ['desert', 'recovery'],
  ['pine_straw', 'recovery'],
  ['dirt', 'recovery'],
  ['rocks', 'recovery'],
  ['tree', 'recovery'],
  ['wood', 'recovery'],
  ['concrete', 'recovery'],
])

export function lieCategory(
  surface: string | null | undefined,
  shotNumber: number,
  par: number,
): Lie {
  if (!surface) return shotNumber === 1 && par >= 4 ? 'tee' : 'fairway'
  return lies.get(surface) ?? 'fairway'
}

export function expectedStrokes(distance: number, lie: Lie): number {
  const table = strokesGainedBaseline[lie]
  const next = table.findIndex(([from]) => from >= distance)
  if (next === 0) return table[0]![1]
  if (next < 0) return table.at(-1)![1]
  const [near, fewer] = table[next - 1]!
  const [far, more] = table[next]!
  return fewer + ((distance - near) / (far - near)) * (more - fewer)
}

const fromYards = (yards: number, lie: Lie) =>
  expectedStrokes(lie === 'green' ? 3 * yards : yards, lie)
const hundredth = (value: number) => Math.round(value * 100) / 100

/** Of the shots of one hole in playing order. Shots that cannot be rated are left out. */
export function strokesGainedPerShot(
  shots: readonly RatedShot[],
  par: number,
): Map<string, ShotStrokesGained> {
  const played = shots.filter(({ isMulligan, isAuto }) => !isMulligan && !isAuto)
  const auto = shots.find(({ isMulligan, isAuto }) => isAuto && !isMulligan)
  const ratings = new Map<string, ShotStrokesGained>()
  for (const shot of played) {
    const { id, shotNumber, startSurface, distanceToPin } = shot
    if (typeof distanceToPin !== 'number') continue
    const before = fromYards(distanceToPin, lieCategory(startSurface, shotNumber, par))
    const after = strokesAfter(shot, par, shot === played.at(-1) ? auto : undefined)
    if (after === null) continue
    ratings.set(id, { value: hundredth(before - after - 1), category: categoryOf(shot, par) })
  }
  return ratings
}

/** Where the game holed out for the player, the last shot ended where that putt began. */
function strokesAfter(
  { distanceToPinAfter, endSurface, shotNumber }: RatedShot,
  par: number,
  autoPutt: RatedShot | undefined,
): number | null {
  if (distanceToPinAfter === 0) return 0
  if (typeof distanceToPinAfter === 'number') {
    return fromYards(distanceToPinAfter, lieCategory(endSurface, shotNumber + 1, par))
  }
  const left = autoPutt?.distanceToPin
  return typeof left === 'number' ? fromYards(left, 'green') : null
}

function categoryOf({ isPutt, shotNumber, distanceToPin }: RatedShot, par: number): Category {
  if (isPutt) return 'putting'
  if (shotNumber === 1 && par >= 4) return 'off_tee'
  return distanceToPin! < 50 ? 'around_green' : 'approach'
}

export function strokesGainedTotals(ratings: StrokesGainedByShot) {
  const sums: Record<Category, number> = { off_tee: 0, approach: 0, around_green: 0, putting: 0 }
  for (const { value, category } of ratings.values()) sums[category] += value
  return {
    total: hundredth(sums.off_tee + sums.approach + sums.around_green + sums.putting),
    offTee: hundredth(sums.off_tee),
    approach: hundredth(sums.approach),
    aroundGreen: hundredth(sums.around_green),
    putting: hundredth(sums.putting),
  }
}

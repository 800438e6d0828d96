import type { Point } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'

const orders: [number, string[]][] = [
  [0, ['deep_rough']],
  [3, ['landcover']],
  [5, ['rough']],
  [6, ['wetland', 'meadow', 'heath', 'farmland', 'orchard', 'vineyard']],
  [7, ['scrub', 'grass', 'park', 'cemetery', 'residential', 'pitch', 'desert']],
  [8, ['pine_straw', 'rocks', 'garden']],
  [9, ['playground', 'gravel']],
  [10, ['semi_rough', 'beach']],
  [11, ['dune']],
  [20, ['fairway']],
  [24, ['footway', 'path', 'pedestrian', 'cycleway', 'bridleway', 'asphalt']],
  [25, ['cart_path']],
  [30, ['tee']],
  [40, ['sand']],
  [45, ['fringe']],
  [50, ['green']],
  [60, ['concrete', 'parking_tier']],
  [61, ['parking_ramp', 'service_road', 'track']],
  [62, ['road', 'street']],
  [63, ['boulevard']],
  [64, ['motorway', 'railway']],
  [65, ['sidewalk']],
  [66, ['wall', 'fence', 'hedge', 'steps', 'steps_metal', 'steps_wood']],
  [68, ['houses']],
  [70, ['trees']],
  [72, ['power_line']],
  [100, ['river', 'lake']],
  [101, ['bridge']],
]

/** Higher numbers are painted over lower ones; a surface without an entry is at 0. */
export const surfacePaintOrder: ReadonlyMap<string, number> = new Map(
  orders.flatMap(([order, surfaces]) => surfaces.map(surface => [surface, order] as const)),
)

const paintOrderOf = (surface: string) => surfacePaintOrder.get(surface) ?? 0

const fairwayOrder = paintOrderOf('fairway')

/** The ground covers that lie under the turf. */
export const isLowGround = (surface: string) => paintOrderOf(surface) < fairwayOrder

export const isLowGroundOrSand = (surface: string) => surface === 'sand' || isLowGround(surface)

/** Among equal paint orders the larger ring comes first, so that the smaller one stays visible. */
export function sortRingsByPaintOrder<
  Ring extends { readonly surface: string; readonly points: readonly Point[] },
>(rings: readonly Ring[]): Ring[] {
  return rings
    .map(ring => ({
      ring,
      order: paintOrderOf(ring.surface),
      area: ringArea(ring.points),
    }))
    .sort((a, b) => a.order - b.order || b.area - a.area)
    .map(({ ring }) => ring)
}

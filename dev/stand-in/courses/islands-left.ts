import type { GolfShape, GolfShapeRing } from '../../../course/sources/golf/golf-shape'

/** On the client's map, islands in these are shapes of their own. */
const kindsWithIslands = ['tee', 'green', 'fairway', 'bunker', 'fringe']

/** Rings are told by their numbers, so that one that is gone leaves a place. */
export const placeOf = ({ points }: GolfShapeRing) => points.slice(0, 1)

/** The islands of a shape that is gone stay, under the names that they had. */
export function withIslandsLeft(shape: GolfShape): GolfShape {
  const isIsland = ({ role }: GolfShapeRing) => role === 'inner'
  const hasIslands = kindsWithIslands.includes(shape.kind) && shape.rings.some(isIsland)
  if (!shape.removed || !hasIslands) return shape
  const rings = shape.rings.map(ring =>
    isIsland(ring) ? ring : { ...ring, points: placeOf(ring) },
  )
  return { ...shape, removed: false, rings }
}

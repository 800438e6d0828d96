/** The ground of the stand-in world as surveys measure it. */
import proj4 from 'proj4'
import type { Point } from '../../course/geometry/point'
import { groundHeights } from '../course-rows/ground-heights'

export const groundHeight = groundHeights()

export interface HeightGrid {
  width: number
  height: number
  /** Row after row from the north. */
  heights: Float32Array
}

/** How often a place is projected, in cells; between those, a projection is straight. */
const stride = 25

/** The ground at the middles of square cells, from the north-west corner of a survey's square. */
export function surveyGround(
  toDegrees: (place: Point) => Point,
  [west, north]: Point,
  cell: number,
  count: number,
): HeightGrid {
  const nodes = Math.ceil(count / stride) + 1
  const places = Array.from({ length: nodes * nodes }, (_, index) =>
    toDegrees([
      west + ((index % nodes) * stride + 0.5) * cell,
      north - (Math.floor(index / nodes) * stride + 0.5) * cell,
    ]),
  )
  const heights = new Float32Array(count * count)
  for (let row = 0; row < count; row++) {
    const top = Math.floor(row / stride)
    const down = row / stride - top
    for (let column = 0; column < count; column++) {
      const left = Math.floor(column / stride)
      const right = column / stride - left
      const corner = top * nodes + left
      const at = (axis: 0 | 1) =>
        (places[corner]![axis] * (1 - right) + places[corner + 1]![axis] * right) * (1 - down) +
        (places[corner + nodes]![axis] * (1 - right) + places[corner + nodes + 1]![axis] * right) *
          down
      heights[row * count + column] = groundHeight(at(0), at(1))
    }
  }
  return { width: count, height: count, heights }
}

/** From a survey's own coordinates to longitude and latitude, and back. */
export const projectionOf = (definition: string) => {
  const { forward, inverse } = proj4(definition)
  return {
    toDegrees: (place: Point) => inverse(place) as Point,
    fromDegrees: (place: Point) => forward(place) as Point,
  }
}

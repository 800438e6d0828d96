/** The outline of a region of pixels, and the few points that keep its form. */
import type { Point, Ring } from '../../../../course/geometry/point'
import { simplifyLine } from '../../../../course/geometry/simplify-line'
import type { PixelMask, PixelRegion } from './pixel-regions'

/** From east clockwise, as the screen shows it. */
const directions: readonly Point[] = [
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
  [-1, -1],
  [0, -1],
  [1, -1],
]
const west = 4

/** Walks round the region with the outside at its left hand. */
export function traceMooreContour({ mask, width, height }: PixelMask, start: Point): Ring {
  const contour: Ring = [start]
  const isSet = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height && mask[y * width + x] === 1
  let [x, y] = start
  let from = west
  let firstMove: Point | undefined
  for (let moves = (width + height) * 8 + 64; moves > 0; moves--) {
    const turn = [1, 2, 3, 4, 5, 6, 7, 8].find(step => {
      const [dx, dy] = directions[(from + step) % 8]!
      return isSet(x + dx, y + dy)
    })
    if (turn === undefined) break
    const direction = (from + turn) % 8
    const [dx, dy] = directions[direction]!
    const next: Point = [x + dx, y + dy]
    const isBack = firstMove && x === start[0] && y === start[1]
    if (isBack && next[0] === firstMove![0] && next[1] === firstMove![1]) break
    firstMove ??= next
    contour.push(next)
    ;[x, y] = next
    from = (direction + 4) % 8
  }
  return contour
}

/** The outline starts at the region's first pixel in reading order. */
export function outlineOf(region: PixelRegion): Ring {
  const { mask, width, bounds } = region
  const top = bounds.minY * width
  const first = mask.indexOf(1, top)
  return traceMooreContour(region, [first - top, bounds.minY])
}

const leastTolerance = 0.5

/** `tolerance` is in pixels; each pass evens out the stairs of the pixels. */
export function simplifyTracedRing(ring: Ring, tolerance: number, passes = 3): Ring {
  let points = withoutRepeats(ring)
  if (points.length <= 4) return points
  for (let pass = 0; pass < passes && points.length >= 6; pass++) points = averaged(points)
  const anchor = points.reduce((least, [x, y], index) => {
    const [leastX, leastY] = points[least]!
    return x < leastX || (x === leastX && y < leastY) ? index : least
  }, 0)
  const squaredFrom = (a: Point, b: Point) => (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2
  let far = anchor
  for (const [index, point] of points.entries()) {
    if (squaredFrom(point, points[anchor]!) > squaredFrom(points[far]!, points[anchor]!)) {
      far = index
    }
  }
  if (far === anchor) return points
  const chain = (from: number, to: number) =>
    from <= to ? points.slice(from, to + 1) : [...points.slice(from), ...points.slice(0, to + 1)]
  const simplified = [chain(anchor, far), chain(far, anchor)].flatMap(line =>
    simplifyLine(line, Math.max(leastTolerance, tolerance)).slice(0, -1),
  )
  return simplified.length >= 3 ? simplified : points
}

function withoutRepeats(ring: Ring): Ring {
  const same = (a: Point, b: Point) => a[0] === b[0] && a[1] === b[1]
  const points = ring.filter((point, index) => index === 0 || !same(point, ring[index - 1]!))
  if (points.length > 1 && same(points[0]!, points.at(-1)!)) points.pop()
  return points
}

const averaged = (ring: Ring): Ring =>
  ring.map(([x, y], index) => {
    const [px, py] = ring.at(index - 1)!
    const [nx, ny] = ring[(index + 1) % ring.length]!
    return [(px + x + nx) / 3, (py + y + ny) / 3]
  })

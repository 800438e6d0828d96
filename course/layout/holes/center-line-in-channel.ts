/**
 * Mapped streams often run beside their bed. This moves a stream's line sideways onto the flat
 * bottom of the channel that the ground survey shows.
 */

import { meansAlongLine, nodeDistances } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'

type Ground = Pick<CanvasHeightmap, 'canvasSizeMeters' | 'sample'>

/** The ground is read at this spacing, this many samples to either side of the line. */
const spacing = 0.25
const reach = 100
const bottomReach = 16
const lookAhead = 4
const leastBankHeight = 0.3
const leastDepth = 0.05
const flatness = 0.03
const smoothingLength = 5

/** The very same line when nothing moves. */
export function centerLineInChannel(line: Line, ground: Ground): Line {
  if (line.length < 3) return line
  const offsets = channelOffsets(line, ground)
  if (offsets.every(offset => offset === 0)) return line
  return line.map(([x, y], index): Point => {
    const normal = nodeNormal(line, index)
    const offset = offsets[index]!
    return normal ? [x + normal[0] * offset, y + normal[1] * offset] : [x, y]
  })
}

/** How far each node lies beside the channel's middle, in metres along its normal. */
function channelOffsets(line: Line, ground: Ground): number[] {
  const raw = line.map((_, index) => rawOffset(line, index, ground))
  return smoothChannelOffsets(line, raw)
}

function nodeNormal(line: Line, index: number): Point | undefined {
  const before = line[index - 1] ?? line[index]!
  const after = line[index + 1] ?? line[index]!
  const tx = after[0] - before[0]
  const ty = after[1] - before[1]
  const length = Math.hypot(tx, ty)
  return length < 1e-9 ? undefined : [-ty / length, tx / length]
}

function rawOffset(line: Line, index: number, ground: Ground): number {
  const normal = nodeNormal(line, index)
  const profile = normal && channelProfile(line[index]!, normal, ground)
  if (!profile) return 0
  const height = (k: number) => profile[k + reach]!

  let bottom = 0
  for (let k = -bottomReach; k <= bottomReach; k++) if (height(k) < height(bottom)) bottom = k
  const left = bankTop(height, bottom, -1)
  const right = bankTop(height, bottom, 1)
  if (left === undefined || right === undefined || left >= 0 || right <= 0) return 0
  if (height(0) - height(bottom) < leastDepth) return 0

  const isFlat = (k: number) => Math.abs(height(k) - height(bottom)) <= flatness
  let low = bottom
  while (low - 1 >= Math.max(left + 1, -bottomReach) && isFlat(low - 1)) low--
  let high = bottom
  while (high + 1 <= Math.min(right - 1, bottomReach) && isFlat(high + 1)) high++
  return ((low + high) / 2) * spacing
}

/** Heights across the channel; none where the profile would leave the canvas. */
function channelProfile(node: Point, normal: Point, ground: Ground): number[] | undefined {
  const size = ground.canvasSizeMeters
  const heights: number[] = []
  for (let k = -reach; k <= reach; k++) {
    const x = node[0] + normal[0] * k * spacing
    const y = node[1] + normal[1] * k * spacing
    if (x < 0 || y < 0 || x > size || y > size) return undefined
    heights.push(ground.sample(x, y))
  }
  return heights
}

/** Where the ground stops rising: above the bottom, and much flatter than the slope below. */
function bankTop(height: (k: number) => number, bottom: number, side: 1 | -1): number | undefined {
  let steepest = 0
  for (let k = bottom + side; Math.abs(k + lookAhead * side) <= reach; k += side) {
    const rise = height(k + lookAhead * side) - height(k)
    const levelsOff = rise <= Math.max(0.05, 0.33 * steepest)
    if (height(k) - height(bottom) >= leastBankHeight && levelsOff) return k
    steepest = Math.max(steepest, rise)
  }
  return undefined
}

/** Averages neighbouring offsets and lets them fade out towards both ends of the line. */
function smoothChannelOffsets(line: Line, offsets: readonly number[]): number[] {
  const along = nodeDistances(line)
  const total = along.at(-1)!
  return meansAlongLine(along, offsets, smoothingLength).map((mean, index) => {
    const here = along[index]!
    const u = Math.min(1, Math.min(here, total - here) / smoothingLength)
    return mean * u * u * (3 - 2 * u)
  })
}

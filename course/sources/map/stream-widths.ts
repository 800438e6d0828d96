import { sampleCubicBezier17 } from '../../geometry/bezier'
import { samePoint } from '../../geometry/canvas-geometry'
import type { Line } from '../../geometry/point'
import { ringCurveOf } from '../document/shape-provenance'

type WidthSample = [x: number, y: number, width: number]

/** Samples farther apart than this say nothing about the water between them. */
export const longestSampleGapM = 120

/**
 * The widths at a stream's nodes, unless they belong to another number of nodes. Where none is set, a measured one
 * counts. From one node to the next far away, more samples follow the line.
 */
export function streamWidths(
  line: Line,
  set: readonly (number | null | undefined)[] = [],
  measured: readonly WidthSample[] = [],
): WidthSample[] {
  if (set.length !== line.length || !set.some(isWidth)) return []
  const controls = ringCurveOf(line)?.bezierControls
  const widths = line.map(
    (node, index) => set[index] ?? measured.find(([x, y]) => samePoint([x, y], node))?.[2],
  )
  return line.flatMap((node, index): WidthSample[] => {
    const [width, nextWidth] = [widths[index], widths[index + 1]]
    const next = line[index + 1]
    if (!isWidth(width)) return []
    const isFar = next && Math.hypot(next[0] - node[0], next[1] - node[1]) > longestSampleGapM
    if (!isFar || !isWidth(nextWidth)) return [[...node, width]]
    const [from = node, to = next] = controls?.[index] ?? []
    const along = sampleCubicBezier17(node, from, to, next).slice(0, -1)
    return along.map(([x, y], step) => [x, y, width + ((nextWidth - width) * step) / along.length])
  })
}

const isWidth = (width: unknown): width is number =>
  typeof width === 'number' && Number.isFinite(width) && width > 0

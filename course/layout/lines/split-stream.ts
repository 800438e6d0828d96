import { pointInAnyRing, samePoint } from '../../geometry/canvas-geometry'
import { nodeDistances } from '../../geometry/line-distance'
import type { Line, Point, Ring } from '../../geometry/point'
import type { CurveRecord } from '../../sources/document/prepared-sources'
import {
  cubicControls,
  cutToleranceM,
  type LineStretch,
  lineStretch,
  splitSegment,
} from './line-stretch'

/** Shorter pieces are where a stream's end was drawn just past the shore. */
const shortestPieceM = 0.5

/** Where less of a lake lies across the stream, the pieces beside it would share a node. */
const shortestGapM = 2 * cutToleranceM

/** Cut where the straight way between two nodes meets the shore, a curve would end beside it. */
const chordsPerCurve = 16

/**
 * The pieces of a stream outside the lakes that it runs through. An island in a lake is outside
 * it, but a line that only passes over one is the lake's own: the island lies above it, and water
 * drawn there would leave a penalty area on dry land. None when the stream meets no lake.
 */
export function splitStreamAtWater(
  line: Line,
  lakes: readonly Ring[],
  islands: readonly Ring[],
  curve?: CurveRecord | null,
): LineStretch[] | undefined {
  if (lakes.length === 0) return undefined
  const distances = nodeDistances(line)
  const controls = cubicControls(line, curve)
  const dry: { from: number; to: number; isOnIsland: boolean }[] = []
  const shores = [...lakes, ...islands]
  let isWet = false
  for (let index = 1; index < line.length; index++) {
    const a = line[index - 1]!
    const b = line[index]!
    if (samePoint(a, b)) continue
    const start = distances[index - 1]!
    const length = distances[index]! - start
    const bend = controls?.[index - 1] ?? []
    const pointAt = (t: number) => splitSegment(a, bend, b, t).at
    const chords = bend.length > 0 ? chordsPerCurve : 1
    const crossings = Array.from({ length: chords }, (_, chord) =>
      shoreCrossings(pointAt(chord / chords), pointAt((chord + 1) / chords), shores).map(
        t => (chord + t) / chords,
      ),
    )
    const cuts = [0, ...crossings.flat(), 1]
    for (const [place, to] of cuts.entries()) {
      const from = cuts[place - 1]
      if (from === undefined || to <= from) continue
      const middle = pointAt((from + to) / 2)
      const isOnIsland = pointInAnyRing(middle, lakes)
      if (isOnIsland && !pointInAnyRing(middle, islands)) {
        isWet = true
        continue
      }
      const last = dry.at(-1)
      const stretch = { from: start + length * from, to: start + length * to, isOnIsland }
      if (last && stretch.from - last.to <= shortestGapM) {
        last.to = stretch.to
        last.isOnIsland &&= isOnIsland
      } else {
        dry.push(stretch)
      }
    }
  }
  if (!isWet) return undefined
  const end = distances.at(-1)!
  return dry
    .filter(({ from, to }) => to - from >= shortestPieceM)
    .filter(({ from, to, isOnIsland }) => !isOnIsland || from <= 0 || to >= end)
    .map(({ from, to }) => lineStretch(line, distances, from, to, curve))
}

/** Where the segment crosses the rings, as fractions of it in order. */
function shoreCrossings(a: Point, b: Point, rings: readonly Ring[]): number[] {
  const dx = b[0] - a[0]
  const dy = b[1] - a[1]
  const crossings: number[] = []
  for (const ring of rings) {
    let p = ring.at(-1)!
    for (const q of ring) {
      const ex = q[0] - p[0]
      const ey = q[1] - p[1]
      const across = dx * ey - dy * ex
      if (across !== 0) {
        const t = ((p[0] - a[0]) * ey - (p[1] - a[1]) * ex) / across
        const u = ((p[0] - a[0]) * dy - (p[1] - a[1]) * dx) / across
        if (t > 0 && t <= 1 && u >= 0 && u <= 1) crossings.push(t)
      }
      p = q
    }
  }
  return crossings.sort((m, n) => m - n)
}

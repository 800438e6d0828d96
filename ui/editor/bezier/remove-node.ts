/*
 * Takes one node out of an outline and joins the two segments that met there. An end node of an
 * open line simply takes its segment with it. Otherwise the joined segment either keeps the two
 * outer handles as they are or is refitted to the old curve. The refit fits handle lengths to
 * samples of both segments, then tries to undo a split, and takes the undone split when it is
 * exact or at least as near to the samples.
 */
import type { Line, Point } from '../../../course/geometry/point'
import type { NodeType } from '../../../course/layout/layout-document'
import {
  type ControlPair,
  cubicPoint,
  isClosed,
  isPair,
  type Outline,
  shortestLength,
  splitCubic,
  straightControls,
  straightPair,
  validControls,
} from './bezier-controls'
import { heededNodeTypes } from './node-types'

const samplesPerSegment = 12
const stepsOfCandidate = 24
const longestHandle = 2.5
const leastSplitRatio = 0.05
const exactTolerance = 1e-6

/** None when too few nodes would be left to make a shape. */
export function removeNode(
  shape: Outline,
  node: number,
  preserveShape: boolean,
): { points: Point[]; controls: Line[]; nodeTypes?: NodeType[] } | undefined {
  const closed = isClosed(shape)
  const old = shape.points
  const points = old.toSpliced(node, 1)
  if (points.length < (closed ? 3 : 2)) return undefined
  const nodeTypes = heededNodeTypes(shape)?.toSpliced(node, 1)
  const present = validControls(shape)
  if (!present) return { points, controls: straightControls(points, closed), nodeTypes }

  const last = old.length - 1
  if (!closed && (node === 0 || node === last)) {
    // With 4 nodes on an open line there are segments 0 to 2: removing node 0 drops segment 0, and
    // removing node 3 drops segment 2.
    return { points, controls: present.toSpliced(node === 0 ? 0 : last - 1, 1), nodeTypes }
  }
  const before = node === 0 ? last : node - 1
  const [e, m, f] = [old[before]!, old[node]!, old[(node + 1) % old.length]!]
  const joined = joinSegments(e, present[before]!, m, present[node]!, f, preserveShape)
  // The join is written before the node's own segment is dropped, so both indexes still refer to
  // the old list. For node 0 of a 4-node ring it goes to index 3 and slides to 2, the closing
  // segment of the new ring.
  return { points, controls: present.with(before, joined).toSpliced(node, 1), nodeTypes }
}

function joinSegments(
  e: Point,
  first: Line,
  m: Point,
  second: Line,
  f: Point,
  preserveShape: boolean,
): ControlPair {
  if (!preserveShape) {
    const [start, end] = [first[0], second[1]]
    return start && end ? [start, end] : straightPair(e, f)
  }
  if (!isPair(first) && !isPair(second)) return straightPair(e, f)
  // A straight segment without handles must not flatten the curve beside it.
  return refitJoinedSegment(
    e,
    isPair(first) ? first : straightPair(e, m),
    m,
    isPair(second) ? second : straightPair(m, f),
    f,
  )
}

const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1]]
const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1]
const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1])
const onward = (from: Point, direction: Point, length: number): Point => [
  from[0] + direction[0] * length,
  from[1] + direction[1] * length,
]

function unit(vector: Point): Point | undefined {
  const length = Math.hypot(...vector)
  return length < shortestLength ? undefined : [vector[0] / length, vector[1] / length]
}

/** One curve from e to f in place of two that met at m, as near to them as it can be. */
function refitJoinedSegment(
  e: Point,
  first: ControlPair,
  m: Point,
  second: ControlPair,
  f: Point,
): ControlPair {
  const fallback = straightPair(e, f)
  const chord = distance(e, f)
  // Both directions point away from their end node into the curve. They stay fixed through the
  // fit, so the joined curve leaves e and reaches f at the old angles; a handle too short to give
  // a direction ends the attempt.
  const start = unit(minus(first[0], e))
  const end = unit(minus(second[1], f))
  if (chord < shortestLength || !start || !end) return fallback

  // The first run ends on m and the second starts one step after it, so m counts once. The ends e
  // and f are left out because each candidate passes through them anyway.
  const samples = [
    ...Array.from({ length: samplesPerSegment }, (_, k) =>
      cubicPoint(e, first, m, (k + 1) / samplesPerSegment),
    ),
    ...Array.from({ length: samplesPerSegment - 1 }, (_, k) =>
      cubicPoint(m, second, f, (k + 1) / samplesPerSegment),
    ),
  ]
  const fitted = fitHandles(e, start, samples, end, f, chord)
  if (!fitted) return fallback

  const joined = exactJoin(e, first, m, second, f)
  if (!joined) return fitted
  if (joined.exact) return joined.pair
  const isNearer = deviation(e, joined.pair, f, samples) <= deviation(e, fitted, f, samples)
  return isNearer ? joined.pair : fitted
}

/** The lengths of the two handles, along the given tangents, that miss the samples least. */
function fitHandles(
  e: Point,
  start: Point,
  samples: readonly Point[],
  end: Point,
  f: Point,
  chord: number,
): ControlPair | undefined {
  // The distance walked up to a sample, as a share of the whole way, serves as its t on the new
  // curve.
  const walked: number[] = []
  let length = 0
  let previous = e
  for (const sample of samples) {
    length += distance(previous, sample)
    walked.push(length)
    previous = sample
  }
  length += distance(previous, f)
  if (length < shortestLength) return undefined

  // With ends and directions fixed, a point of the cubic depends linearly on the two handle
  // lengths. These sums make up the two least-squares equations for them; rest is what the handles
  // must add to the part that e and f already give.
  let [aa, ab, bb, ra, rb] = [0, 0, 0, 0, 0]
  for (const [index, sample] of samples.entries()) {
    const t = walked[index]! / length
    const u = 1 - t
    const a: Point = [start[0] * 3 * u * u * t, start[1] * 3 * u * u * t]
    const b: Point = [end[0] * 3 * u * t * t, end[1] * 3 * u * t * t]
    const [we, wf] = [u * u * u + 3 * u * u * t, 3 * u * t * t + t * t * t]
    const rest = minus(sample, [we * e[0] + wf * f[0], we * e[1] + wf * f[1]])
    aa += dot(a, a)
    ab += dot(a, b)
    bb += dot(b, b)
    ra += dot(rest, a)
    rb += dot(rest, b)
  }
  const determinant = aa * bb - ab * ab
  if (Math.abs(determinant) < 1e-9) return undefined
  // A negative length would turn a handle backwards, so one bad value replaces both with a third
  // of the chord. Usable lengths are capped: a chord of 10 allows at most 25.
  const lengths = [(ra * bb - rb * ab) / determinant, (rb * aa - ra * ab) / determinant]
  const isUsable = lengths.every(value => Number.isFinite(value) && value > 0)
  const [alpha, beta] = (isUsable ? lengths : [chord / 3, chord / 3]).map(value =>
    Math.min(value, longestHandle * chord),
  )
  return [onward(e, start, alpha!), onward(f, end, beta!)]
}

/** The farthest that any sample lies from the candidate. */
function deviation(e: Point, pair: ControlPair, f: Point, samples: readonly Point[]): number {
  // Distances are taken to 25 points of the candidate rather than to the curve between them, so
  // even a perfect candidate can score slightly above 0.
  const curve = Array.from({ length: stepsOfCandidate + 1 }, (_, step) =>
    cubicPoint(e, pair, f, step / stepsOfCandidate),
  )
  return Math.max(
    ...samples.map(sample => Math.min(...curve.map(point => distance(point, sample)))),
  )
}

/** The one curve that splitting would have made the two segments of; exact when it really did. */
function exactJoin(e: Point, first: ControlPair, m: Point, second: ControlPair, f: Point) {
  const [p1, p2] = first
  const [q1, q2] = second
  const a = distance(m, p2)
  const b = distance(q1, m)
  if (a + b < shortestLength) return undefined
  // A split at t leaves the node at share t of the way between its two handles. With a = 2 and b =
  // 6 the ratio is 0.25, so the first handle is stretched 4 times and the last one 4/3 times.
  const ratio = a / (a + b)
  // Close to either end the stretch would exceed 20 times and magnify small errors in the handle.
  if (ratio < leastSplitRatio || ratio > 1 - leastSplitRatio) return undefined
  const pair: ControlPair = [
    onward(e, minus(p1, e), 1 / ratio),
    onward(f, minus(q2, f), 1 / (1 - ratio)),
  ]
  // The pair was built from p1, q2 and the ratio alone. Splitting it again shows whether p2, m and
  // q1 come out as well; a clear corner at m fails this.
  const again = splitCubic(e, pair, f, ratio)
  const tolerance = Math.max(shortestLength, exactTolerance * (distance(e, m) + distance(m, f)))
  const exact = [
    distance(again.first[0], p1),
    distance(again.first[1], p2),
    distance(again.node, m),
    distance(again.second[0], q1),
    distance(again.second[1], q2),
  ].every(error => error <= tolerance)
  return { pair, exact }
}

/** How the outline runs through a node, read off its handles unless it was set. */
import type { Point } from '../../../course/geometry/point'
import type { NodeType } from '../../../course/layout/layout-document'
import {
  endNodeOf,
  isClosed,
  isPair,
  isStraightSegment,
  type Outline,
  segmentsAt,
  shortestLength,
  validControls,
} from './bezier-controls'

export const nodeTypeRows = [
  { type: 'cusp', label: 'Corner', key: 'c', hint: 'handles move independently' },
  {
    type: 'smooth',
    label: 'Smooth',
    key: 's',
    hint: 'handles stay in line, each keeping its own length',
  },
  { type: 'symmetric', label: 'Even', key: 'y', hint: 'handles stay in line and the same length' },
  { type: 'auto', label: 'Auto', key: 'a', hint: 'handles re-aim off the neighbouring points' },
] as const satisfies readonly { type: NodeType; label: string; key: string; hint: string }[]

const isNodeType = (type: unknown): type is NodeType => nodeTypeRows.some(row => row.type === type)

/** The sine of the angle between handles that still count as one line. */
const inLineTolerance = 0.05
const equalLengthTolerance = 0.02

/** The stored list counts only when it has an entry for every node. */
export const heededNodeTypes = ({ nodeTypes, points }: Outline) =>
  nodeTypes?.length === points.length ? nodeTypes : undefined

export function nodeTypeAt(shape: Outline, node: number): NodeType {
  const stored = heededNodeTypes(shape)?.[node]
  return isNodeType(stored) ? stored : detectNodeType(shape, node)
}

export function detectNodeType(shape: Outline, node: number): NodeType {
  const { incoming, outgoing } = ownHandles(shape, node)
  const at = shape.points[node]
  if (!at || !incoming || !outgoing) return 'cusp'
  const segments = segmentsAt(shape, node)
  if (
    isStraightSegment(shape, segments.incoming!) &&
    isStraightSegment(shape, segments.outgoing!)
  ) {
    return 'cusp'
  }
  const a: Point = [incoming[0] - at[0], incoming[1] - at[1]]
  const b: Point = [outgoing[0] - at[0], outgoing[1] - at[1]]
  const lengthA = Math.hypot(...a)
  const lengthB = Math.hypot(...b)
  if (lengthA < shortestLength || lengthB < shortestLength) return 'cusp'
  const sine = (a[0] * b[1] - a[1] * b[0]) / (lengthA * lengthB)
  const dot = a[0] * b[0] + a[1] * b[1]
  if (Math.abs(sine) > inLineTolerance || dot >= 0) return 'cusp'
  const difference = Math.abs(lengthA - lengthB)
  return difference <= equalLengthTolerance * Math.max(lengthA, lengthB) ? 'symmetric' : 'smooth'
}

export function ownHandles(shape: Outline, node: number) {
  const controls = validControls(shape)
  const { incoming, outgoing } = segmentsAt(shape, node)
  return {
    incoming: incoming === undefined ? undefined : controls?.[incoming]?.[1],
    outgoing: outgoing === undefined ? undefined : controls?.[outgoing]?.[0],
  }
}

export interface NodeHandle {
  segmentIndex: number
  controlIndex: 0 | 1
  /** The node that the handle belongs to. */
  anchorIndex: number
  position: Point
  /** Belongs to the node asked for, not to a neighbour. */
  primary: boolean
}

/** The handles shown round a selected node: its own, then the far ones of its two segments. */
export function nodeHandles(shape: Outline, node: number): NodeHandle[] {
  const controls = validControls(shape)
  if (!controls || !shape.points[node]) return []
  const { incoming, outgoing } = segmentsAt(shape, node)
  const wanted = [
    [incoming, 1, true],
    [outgoing, 0, true],
    [incoming, 0, false],
    [outgoing, 1, false],
  ] as const
  return wanted.flatMap(([segmentIndex, controlIndex, primary]): NodeHandle[] => {
    if (segmentIndex === undefined) return []
    const position = controls[segmentIndex]?.[controlIndex]
    if (!position) return []
    const anchorIndex = controlIndex === 0 ? segmentIndex : endNodeOf(shape, segmentIndex)
    return [{ segmentIndex, controlIndex, anchorIndex, position, primary }]
  })
}

/** Handles square to the bisector at the node, a third as long as the way to each neighbour. */
export function autoHandles(
  nodes: readonly Point[],
  node: number,
  closed: boolean,
): { incoming: Point; outgoing: Point } | undefined {
  const count = nodes.length
  const at = nodes[node]
  const neighbour = (index: number) => {
    const found = closed ? (index + count) % count : index
    return found === node ? undefined : nodes[found]
  }
  const previous = neighbour(node - 1)
  const next = neighbour(node + 1)
  if (!at || !previous || !next) return undefined
  const l: Point = [previous[0] - at[0], previous[1] - at[1]]
  const u: Point = [next[0] - at[0], next[1] - at[1]]
  const lengthL = Math.hypot(...l)
  const lengthU = Math.hypot(...u)
  if (lengthL < shortestLength || lengthU < shortestLength) return undefined
  const x = u[0] / lengthU - l[0] / lengthL
  const y = u[1] / lengthU - l[1] / lengthL
  const length = Math.hypot(x, y)
  if (length < shortestLength) return undefined
  const [dx, dy] = [x / length / 3, y / length / 3]
  return {
    incoming: [at[0] - dx * lengthL, at[1] - dy * lengthL],
    outgoing: [at[0] + dx * lengthU, at[1] + dy * lengthU],
  }
}

export const isAuto = (shape: Outline, node: number) => nodeTypeAt(shape, node) === 'auto'

/**
 * The types of all nodes with one of them set. Setting one fixes the others as they read now,
 * so that none of them changes its mind later.
 */
export function withNodeType(shape: Outline, node: number, type: NodeType): NodeType[] {
  const stored = heededNodeTypes(shape)
  if (stored?.[node] === type) return stored
  return shape.points.map((_, index) => (index === node ? type : nodeTypeAt(shape, index)))
}

/** Re-aims the node's handles in the given controls, where its segments have any. */
export function applyAutoHandles(
  controls: Point[][],
  shape: Outline,
  node: number,
  exceptSegments?: ReadonlySet<number>,
) {
  const handles = autoHandles(shape.points, node, isClosed(shape))
  if (!handles) return
  const { incoming, outgoing } = segmentsAt(shape, node)
  const put = (segment: number | undefined, control: 0 | 1, position: Point) => {
    if (segment === undefined || exceptSegments?.has(segment)) return
    const pair = controls[segment]
    if (isPair(pair)) pair[control] = position
  }
  put(incoming, 1, handles.incoming)
  put(outgoing, 0, handles.outgoing)
}

/** Moving a shape's nodes and handles. Nothing given is changed; nothing returned is shared. */
import type { Line, Point } from '../../../course/geometry/point'
import type { NodeType } from '../../../course/layout/layout-document'
import {
  endNodeOf,
  isClosed,
  isPair,
  isStraightSegment,
  type Outline,
  segmentsAt,
  shortestLength,
  straightPair,
  validControls,
} from './bezier-controls'
import {
  applyAutoHandles,
  autoHandles,
  isAuto,
  nodeTypeAt,
  ownHandles,
  withNodeType,
} from './node-types'

const handleSnapStep = Math.PI / 12

const copied = (controls: readonly (readonly Point[])[]): Line[] =>
  controls.map(entry => [...entry])

export function moveNode(
  shape: Outline,
  node: number,
  position: Point,
): { points: Point[]; controls?: Line[] } | undefined {
  const old = shape.points[node]
  if (!old) return undefined
  const points = shape.points.with(node, position)
  const present = validControls(shape)
  if (!present) return { points }

  const count = points.length
  const isRing = isClosed(shape) && count > 1
  const neighbours = isRing
    ? [(node - 1 + count) % count, (node + 1) % count]
    : [node - 1, node + 1].filter(index => index >= 0 && index < count)
  const affected = new Set([node, ...neighbours])
  const straight = new Set<number>()
  for (const index of affected) {
    for (const segment of Object.values(segmentsAt(shape, index))) {
      if (segment !== undefined && isStraightSegment(shape, segment)) straight.add(segment)
    }
  }

  const controls = copied(present)
  const shift = (segment: number | undefined, control: 0 | 1) => {
    const handle = segment === undefined ? undefined : controls[segment]?.[control]
    if (!handle) return
    controls[segment!]![control] = [
      handle[0] + position[0] - old[0],
      handle[1] + position[1] - old[1],
    ]
  }
  const own = segmentsAt(shape, node)
  shift(own.incoming, 1)
  shift(own.outgoing, 0)
  for (const segment of straight) {
    controls[segment] = straightPair(points[segment]!, points[endNodeOf(shape, segment)]!)
  }
  for (const index of affected) {
    if (isAuto(shape, index)) applyAutoHandles(controls, { ...shape, points }, index, straight)
  }
  return { points, controls }
}

export interface HandleMoveOptions {
  /** The opposite handle stays where it is, and the node becomes a corner. */
  breakConstraint?: boolean
  /** To the nearest 15 degrees. */
  snapAngle?: boolean
}

export function moveHandle(
  shape: Outline,
  segment: number,
  control: 0 | 1,
  position: Point,
  { breakConstraint, snapAngle }: HandleMoveOptions = {},
): { controls: Line[]; nodeTypes?: NodeType[] } | undefined {
  const anchorIndex = control === 0 ? segment : endNodeOf(shape, segment)
  const anchor = shape.points[anchorIndex]
  if (!anchor || !isPair(shape.bezierControls?.[segment])) return undefined
  const handle = snapAngle ? snapHandleAngle(anchor, position) : position
  const controls = copied(shape.bezierControls!)
  controls[segment]![control] = handle
  if (breakConstraint) return { controls, nodeTypes: withNodeType(shape, anchorIndex, 'cusp') }

  const { incoming, outgoing } = segmentsAt(shape, anchorIndex)
  const opposite = control === 0 ? incoming : outgoing
  const pair = opposite === undefined ? undefined : controls[opposite]
  if (!isPair(pair) || isStraightSegment(shape, opposite!)) return { controls }
  const type = nodeTypeAt(shape, anchorIndex)
  const reach = Math.hypot(handle[0] - anchor[0], handle[1] - anchor[1])
  if (type === 'cusp' || reach < shortestLength) return { controls }

  const far = control === 0 ? 1 : 0
  const [ox, oy] = pair[far]
  const length = type === 'symmetric' ? reach : Math.hypot(ox - anchor[0], oy - anchor[1])
  pair[far] = [
    anchor[0] - ((handle[0] - anchor[0]) / reach) * length,
    anchor[1] - ((handle[1] - anchor[1]) / reach) * length,
  ]
  return type === 'auto'
    ? { controls, nodeTypes: withNodeType(shape, anchorIndex, 'smooth') }
    : { controls }
}

function snapHandleAngle(anchor: Point, [x, y]: Point): Point {
  const length = Math.hypot(x - anchor[0], y - anchor[1])
  if (length < shortestLength) return [x, y]
  const angle = Math.atan2(y - anchor[1], x - anchor[0])
  const snapped = Math.round(angle / handleSnapStep) * handleSnapStep
  return [anchor[0] + Math.cos(snapped) * length, anchor[1] + Math.sin(snapped) * length]
}

/** Puts the handle back onto its node, which becomes a corner. */
export function retractHandle(
  shape: Outline,
  segment: number,
  control: 0 | 1,
): { controls: Line[]; nodeTypes: NodeType[] } | undefined {
  const anchorIndex = control === 0 ? segment : endNodeOf(shape, segment)
  const anchor = shape.points[anchorIndex]
  const pair = shape.bezierControls?.[segment]
  if (!anchor || !isPair(pair)) return undefined
  const [x, y] = pair[control]
  if (Math.hypot(x - anchor[0], y - anchor[1]) < shortestLength) return undefined
  const controls = copied(shape.bezierControls!)
  controls[segment]![control] = [anchor[0], anchor[1]]
  return { controls, nodeTypes: withNodeType(shape, anchorIndex, 'cusp') }
}

export function setNodeType(
  shape: Outline,
  node: number,
  type: NodeType,
): { nodeTypes: NodeType[]; controls?: Line[] } {
  const nodeTypes = withNodeType(shape, node, type)
  const present = validControls(shape)
  if (type === 'cusp' || !present) return { nodeTypes }

  const segments = segmentsAt(shape, node)
  const controls = copied(present)
  // Built shapes have no handles on their straight segments, and a node needs some to be bent.
  for (const segment of Object.values(segments)) {
    if (segment === undefined || controls[segment]!.length > 0) continue
    const end = shape.points[endNodeOf(shape, segment)]!
    controls[segment] = straightPair(shape.points[segment]!, end)
  }
  const seeded = { ...shape, bezierControls: controls }
  if (type === 'auto') {
    applyAutoHandles(controls, shape, node)
    return { nodeTypes, controls }
  }

  const at = shape.points[node]!
  const { incoming, outgoing } = ownHandles(seeded, node)
  if (!incoming || !outgoing) return { nodeTypes }
  const aim = autoHandles(shape.points, node, isClosed(shape))?.outgoing ?? outgoing
  const reach = Math.hypot(aim[0] - at[0], aim[1] - at[1])
  if (reach < shortestLength) return { nodeTypes }
  const lengths = [incoming, outgoing].map(([x, y]) => Math.hypot(x - at[0], y - at[1]))
  const mean = (lengths[0]! + lengths[1]!) / 2
  const [back, ahead] = type === 'symmetric' ? [mean, mean] : (lengths as [number, number])
  const along = (length: number): Point => [
    at[0] + ((aim[0] - at[0]) / reach) * length,
    at[1] + ((aim[1] - at[1]) / reach) * length,
  ]
  controls[segments.incoming!]![1] = along(-back)
  controls[segments.outgoing!]![0] = along(ahead)
  return { nodeTypes, controls }
}

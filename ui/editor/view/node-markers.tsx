/** The nodes of the selected shape, and the handles of its selected node. */
import { type MouseEvent, memo } from 'react'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature, NodeType } from '../../../course/layout/layout-document'
import { nodeHandles, nodeTypeAt } from '../bezier/node-types'
import { pointDistance } from '../canvas/hit-tests'
import styles from './map-surface.module.css'
import { isCoveredByNodes } from './picking'

type OnPointMouseDown = (featureId: string, pointIndex: number, event: MouseEvent) => void

type Sizes = { selectedPointRadius: number; selectedPointStrokeWidth: number }

type Nodes = Sizes & {
  selectedPointIndex: number | null
  /** The selected node alone when absent. */
  highlightedPointIndices?: readonly number[]
  onPointMouseDown: OnPointMouseDown
}

export const SelectionNodeOverlay = memo(function SelectionNodeOverlay({
  features,
  singleSelectedFeatureId,
  ...nodes
}: Nodes & { features: readonly LayoutFeature[]; singleSelectedFeatureId: string | null }) {
  const feature =
    singleSelectedFeatureId !== null && features.find(({ id }) => id === singleSelectedFeatureId)
  if (!feature) return null
  const { selectedPointIndex, selectedPointRadius } = nodes
  if (selectedPointIndex === null && isCoveredByNodes(feature, selectedPointRadius)) return null
  return <ShapeNodeMarkers feature={feature} {...nodes} />
})

export const ShapeNodeMarkers = memo(function ShapeNodeMarkers({
  feature,
  selectedPointRadius: radius,
  selectedPointStrokeWidth: strokeWidth,
  selectedPointIndex,
  highlightedPointIndices = selectedPointIndex === null ? [] : [selectedPointIndex],
  onPointMouseDown,
}: Nodes & { feature: LayoutFeature }) {
  const { id, points, curveMode } = feature
  const isBezier = curveMode === 'bezier'
  const handles =
    isBezier && selectedPointIndex !== null ? nodeHandles(feature, selectedPointIndex) : []
  const dash = strokeWidth * 3
  const highlighted = new Set(highlightedPointIndices)
  const marks = new Map([
    [false, ''],
    [true, ''],
  ])
  for (const [index, point] of points.entries()) {
    const isHighlighted = highlighted.has(index)
    const type = isBezier ? nodeTypeAt(feature, index) : undefined
    marks.set(isHighlighted, marks.get(isHighlighted) + nodeMark(point, type, radius, strokeWidth))
  }
  const press = (event: MouseEvent<SVGPathElement>) => {
    if (event.button !== 0) return
    event.stopPropagation()
    onPointMouseDown(id, nearestPoint(points, placeOf(event)), event)
  }
  return (
    <g>
      {[...marks].map(([isHighlighted, path]) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: nodes are edited with the pointer, or by the editor's keys
        <path
          key={String(isHighlighted)}
          className={styles.node}
          d={path}
          fill={isHighlighted ? '#f59e0b' : '#3b82f6'}
          stroke="#ffffff"
          strokeWidth={2 * strokeWidth}
          onMouseDown={press}
        />
      ))}
      {handles.map(({ segmentIndex, controlIndex, anchorIndex, position, primary }) => {
        const anchor = points[anchorIndex]
        if (!anchor) return null
        const colour = primary ? '#10b981' : '#6ee7b7'
        return (
          <g key={`${segmentIndex}-${controlIndex}`} className={styles.handle}>
            <line
              // It begins on the node, and must not take the presses that mean that.
              className={styles.mark}
              x1={anchor[0]}
              y1={anchor[1]}
              x2={position[0]}
              y2={position[1]}
              stroke={colour}
              strokeWidth={strokeWidth * 0.75}
              strokeDasharray={`${dash} ${dash}`}
            />
            <circle
              cx={position[0]}
              cy={position[1]}
              r={radius * (primary ? 0.75 : 0.6)}
              fill={colour}
              stroke="#ffffff"
              strokeWidth={strokeWidth}
            />
          </g>
        )
      })}
    </g>
  )
})

/**
 * A node's part of the one path that marks them all: outlines have thousands of nodes, too many to
 * be elements of their own. The rim is painted first and twice as wide, so that the marks of
 * neighbours run together instead of striking each other out.
 */
function nodeMark([x, y]: Point, type: NodeType | undefined, radius: number, rim: number): string {
  const inner = radius - rim / 2
  if (!type) {
    const half = (side: 1 | -1) => `a${inner} ${inner} 0 1 0 ${side * 2 * inner} 0`
    return `M${x - inner} ${y}${half(1)}${half(-1)}z`
  }
  if (type === 'cusp') {
    const reach = 1.15 * radius - rim * Math.SQRT1_2
    return `M${x} ${y - reach}l${reach} ${reach}l${-reach} ${reach}l${-reach} ${-reach}z`
  }
  const side = 1.7 * radius - rim
  return `M${x - side / 2} ${y - side / 2}h${side}v${side}h${-side}z`
}

/** Where on the canvas an element of the map was pressed. */
function placeOf({ currentTarget, clientX, clientY }: MouseEvent<SVGGraphicsElement>): Point {
  const toScreen = currentTarget.getScreenCTM()!
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(toScreen.inverse())
  return [x, y]
}

function nearestPoint(points: readonly Point[], place: Point): number {
  const distances = points.map(point => pointDistance(point, place))
  return distances.indexOf(Math.min(...distances))
}

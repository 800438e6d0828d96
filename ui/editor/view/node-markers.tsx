/** The nodes of the selected shape, and the handles of its selected node. */
import { type MouseEvent, memo } from 'react'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature, NodeType } from '../../../course/layout/records'
import { nodeHandles, nodeTypeAt } from '../bezier/node-types'
import styles from './map-surface.module.css'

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
  return feature ? <ShapeNodeMarkers feature={feature} {...nodes} /> : null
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
  return (
    <g>
      {points.map((point, index) => (
        <NodeMarker
          // biome-ignore lint/suspicious/noArrayIndexKey: a node is known by its place in the list
          key={index}
          featureId={id}
          point={point}
          index={index}
          isSelected={highlightedPointIndices.includes(index)}
          radius={radius}
          strokeWidth={strokeWidth}
          nodeType={isBezier ? nodeTypeAt(feature, index) : undefined}
          onMouseDown={onPointMouseDown}
        />
      ))}
      {handles.map(({ segmentIndex, controlIndex, anchorIndex, position, primary }) => {
        const anchor = points[anchorIndex]
        if (!anchor) return null
        const colour = primary ? '#10b981' : '#6ee7b7'
        return (
          <g key={`${segmentIndex}-${controlIndex}`} className={styles.handle}>
            <line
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

type NodeMarkerProps = {
  featureId: string
  point: Point
  index: number
  isSelected: boolean
  radius: number
  strokeWidth: number
  nodeType?: NodeType
  onMouseDown: OnPointMouseDown
}

export const NodeMarker = memo(function NodeMarker({
  featureId,
  point: [x, y],
  index,
  isSelected,
  radius,
  strokeWidth,
  nodeType,
  onMouseDown,
}: NodeMarkerProps) {
  const look = {
    className: styles.node,
    fill: isSelected ? '#f59e0b' : '#3b82f6',
    stroke: '#ffffff',
    strokeWidth,
    onMouseDown: (event: MouseEvent) => {
      if (event.button !== 0) return
      event.stopPropagation()
      onMouseDown(featureId, index, event)
    },
  }
  if (!nodeType) return <circle cx={x} cy={y} r={radius} {...look} />
  if (nodeType === 'cusp') {
    const reach = radius * 1.15
    return (
      <path
        d={`M${x} ${y - reach}L${x + reach} ${y}L${x} ${y + reach}L${x - reach} ${y}Z`}
        {...look}
      />
    )
  }
  const side = radius * 1.7
  return <rect x={x - side / 2} y={y - side / 2} width={side} height={side} {...look} />
})

/** What the map shows over the shapes while they are selected, drawn or picked by a region. */
import { useCallback, useMemo } from 'react'
import { curvePathData, ringPathData } from '../../../course/geometry/curve-path'
import type { Point } from '../../../course/geometry/point'
import { useStoreValue } from '../../frame/value-store'
import { isStraightSurface } from '../canvas/surface-kinds'
import { drawnType } from '../draw-shapes'
import { useEditorSession, useShownShapes } from '../editor-session-context'
import { useEditorState } from '../editor-store'
import { seededControls } from '../new-shape'
import { shapeById } from '../reducer/reducer-parts'
import styles from './map-surface.module.css'
import { SelectionNodeOverlay } from './node-markers'
import { operationOf } from './region-gestures'
import { RoofOverlay } from './roof-overlay'

export function SelectedNodes() {
  const { session, gestures } = useEditorSession()
  const { pointRadius, pointRim } = useStoreValue(session.sizes)
  const features = useShownShapes()
  const selection = useEditorState(state => state.selection)
  const picked = useStoreValue(session.pickedPoints)
  const single = selection.type === 'feature' || selection.type === 'point'
  const featureId = single ? selection.featureId : null
  const press = useCallback(
    (id: string, index: number, event: React.MouseEvent) =>
      gestures.pressMarker(id, index, event.nativeEvent),
    [gestures],
  )
  return (
    <SelectionNodeOverlay
      features={features}
      singleSelectedFeatureId={featureId}
      selectedPointIndex={selection.type === 'point' ? selection.pointIndex : null}
      highlightedPointIndices={picked?.featureId === featureId ? picked?.indices : undefined}
      selectedPointRadius={pointRadius}
      selectedPointStrokeWidth={pointRim}
      onPointMouseDown={press}
    />
  )
}

export function SelectedRoof() {
  const { pointRim } = useStoreValue(useEditorSession().session.sizes)
  const shape = useEditorState(state => {
    const { selection } = state
    const isSingle = selection.type === 'feature' || selection.type === 'point'
    return isSingle ? shapeById(state, selection.featureId) : undefined
  })
  return shape?.surface === 'houses' ? <RoofOverlay shape={shape} strokeWidth={pointRim} /> : null
}

export function RegionMark() {
  const { regions, sizes } = useEditorSession().session
  const { gesture, operation } = useStoreValue(regions)
  const { lineWidth } = useStoreValue(sizes)
  if (!gesture) return null
  const { region } = gesture
  const colour = operationOf(operation, gesture) === 'add' ? '#22d3ee' : '#f87171'
  if (region.kind === 'brush') {
    // The discs lie so close that a line as wide as they are covers the same ground.
    const [first, ...others] = region.stamps
    return (
      <path
        className={styles.mark}
        d={ringPathData(others.length > 0 ? region.stamps : [first!, first!], null, false)}
        fill="none"
        stroke={colour}
        strokeOpacity={0.18}
        strokeWidth={region.radius * 2}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    )
  }
  return (
    <rect
      className={styles.mark}
      x={region.minX}
      y={region.minY}
      width={region.maxX - region.minX}
      height={region.maxY - region.minY}
      fill={colour}
      fillOpacity={0.12}
      stroke={colour}
      strokeWidth={lineWidth}
      strokeDasharray={`${lineWidth * 3} ${lineWidth * 2}`}
    />
  )
}

export function InsertionMark() {
  const { pointerMarks, sizes } = useEditorSession().session
  const { insertion } = useStoreValue(pointerMarks)
  const { pointRadius, pointRim } = useStoreValue(sizes)
  if (!insertion) return null
  return (
    <circle
      className={styles.mark}
      cx={insertion[0]}
      cy={insertion[1]}
      r={pointRadius}
      fill="#22d3ee"
      fillOpacity={0.8}
      stroke="#ffffff"
      strokeWidth={pointRim}
    />
  )
}

const colour = '#f8fafc'

/** The shape being drawn, and how it would go on to the pointer. */
export function DrawingMarks() {
  const { session } = useEditorSession()
  const points = useEditorState(state => state.activePoints)
  const isStraight = useEditorState(state => isStraightSurface(state.selectedSurface))
  const canFollow = useEditorState(state => state.activeTool === 'spline' && !state.dragTarget)
  const settings = useStoreValue(session.drawing)
  const { rubberBand } = useStoreValue(session.pointerMarks)
  const { lineWidth, pointRadius } = useStoreValue(session.sizes)
  const type = drawnType(session)
  const next = canFollow && rubberBand
  const path = useMemo(
    () => (through: readonly Point[]) => {
      if (through.length < 2) return ''
      return isStraight
        ? ringPathData(through, null, false)
        : curvePathData(through, seededControls(through, false, settings), false)
    },
    [isStraight, settings],
  )
  const first = points[0]
  if (!first) return null
  return (
    <g className={styles.mark} fill="none" stroke={colour} strokeWidth={lineWidth}>
      <path d={path(points)} />
      {next && (
        <>
          <path
            d={path([...points, next])}
            strokeOpacity={0.75}
            strokeDasharray={`${lineWidth * 2} ${lineWidth * 1.5}`}
          />
          {type === 'polygon' && points.length > 1 && (
            <line
              x1={next[0]}
              y1={next[1]}
              x2={first[0]}
              y2={first[1]}
              strokeOpacity={0.35}
              strokeDasharray={`${lineWidth} ${lineWidth * 2}`}
            />
          )}
          <circle
            cx={next[0]}
            cy={next[1]}
            r={pointRadius}
            strokeWidth={lineWidth * 0.75}
            strokeOpacity={0.9}
          />
        </>
      )}
      {points.map(([x, y], index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placed points only come and go at the end
        <circle key={index} cx={x} cy={y} r={pointRadius} fill={colour} stroke="none" />
      ))}
    </g>
  )
}

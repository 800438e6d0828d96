/** The layer over the course's picture that takes the pointer and shows what it is doing. */
import { type MouseEvent, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { useStoreValue } from '../../frame/value-store'
import { useEditorSession } from '../editor-session-context'
import { useEditorState } from '../editor-store'
import { DrawingMarks, InsertionMark, RegionMark, SelectedNodes, SelectedRoof } from './map-marks'
import styles from './map-surface.module.css'
import {
  cancelRegion,
  extendRegion,
  finishRegion,
  selectModeOf,
  startRegion,
} from './region-gestures'
import { useViewSizes } from './use-view-sizes'
import { useWheelZoom } from './use-wheel-zoom'

export function MapSurface({ imageryOnly }: { imageryOnly: boolean }) {
  const { session, gestures } = useEditorSession()
  const { surface, view } = session
  useViewSizes(session)
  useWheelZoom(session, gestures)
  const cursor = useCursor()
  const mode = useSelectMode()

  const region = (event: PointerEvent, act: typeof startRegion) => {
    const point = gestures.pointAt(event)
    if (point) act(session, point, event)
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the editor's keys are taken from the whole window
    <svg
      ref={surface}
      role="application"
      aria-label="Course map"
      className={styles.surface}
      viewBox={`${view.origin} ${view.origin} ${view.extent} ${view.extent}`}
      data-cursor={cursor}
      data-region={mode === 'click' ? undefined : mode}
      onMouseDownCapture={event => event.button === 0 && takeFocus(event)}
      onMouseDown={event => gestures.press(event.nativeEvent)}
      onMouseMove={event => gestures.move(event.nativeEvent)}
      onMouseUp={event => gestures.release(event.nativeEvent)}
      onMouseLeave={() => gestures.leave()}
      onClick={event => gestures.click(event.nativeEvent)}
      onDoubleClick={() => gestures.doubleClick()}
      onContextMenu={event => event.preventDefault()}
      onPointerDown={event => {
        if (event.button !== 0 || selectModeOf(session) === 'click') return
        event.currentTarget.setPointerCapture(event.pointerId)
        region(event, startRegion)
      }}
      onPointerMove={event => {
        // A pan may lead across the toolbar, or beyond the map's edge.
        if (gestures.isPan) event.currentTarget.setPointerCapture(event.pointerId)
        if (session.regions.get().gesture) region(event, extendRegion)
      }}
      onPointerUp={event => finishRegion(session, event)}
      onPointerCancel={event => cancelRegion(session, event.pointerId)}
    >
      <MapContent>
        {!imageryOnly && <CanvasOutlines />}
        <SelectedRoof />
        <SelectedNodes />
        <RegionMark />
        <InsertionMark />
        <DrawingMarks />
      </MapContent>
    </svg>
  )
}

/** The editor's keys reach the map only when no field holds the focus. */
function takeFocus(event: MouseEvent) {
  event.preventDefault()
  getSelection()?.removeAllRanges()
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement) || activeElement === document.body) return
  if (!event.currentTarget.contains(activeElement)) activeElement.blur()
}

/** Follows pan and zoom without being drawn again. */
function MapContent({ children }: { children: React.ReactNode }) {
  const { viewport } = useEditorSession().session.editor
  const content = useRef<SVGGElement>(null)
  useLayoutEffect(() => {
    const place = () => {
      const { panX, panY, zoom } = viewport.get()
      content.current?.setAttribute('transform', `translate(${panX} ${panY}) scale(${zoom})`)
    }
    place()
    return viewport.subscribe(place)
  }, [viewport])
  return (
    <g ref={content} className={styles.content}>
      {children}
    </g>
  )
}

/** The playable area, and the surroundings where the course has some. */
function CanvasOutlines() {
  const { editor, view, sizes } = useEditorSession().session
  const { lineWidth } = useStoreValue(sizes)
  const hasSurroundings = view.extent > editor.canvasSize
  return (
    <g className={styles.mark} fill="none">
      {hasSurroundings && (
        <rect
          x={view.origin}
          y={view.origin}
          width={view.extent}
          height={view.extent}
          stroke="#334155"
          strokeWidth={lineWidth / 2}
        />
      )}
      <rect
        width={editor.canvasSize}
        height={editor.canvasSize}
        stroke="#fc4a03"
        strokeOpacity={0.85}
        strokeWidth={lineWidth * 1.25}
      />
    </g>
  )
}

function useSelectMode() {
  const { session } = useEditorSession()
  useStoreValue(session.regions)
  useStoreValue(session.inputs)
  useEditorState(state => state.activeTool)
  return selectModeOf(session)
}

function useCursor() {
  const { drawing } = useEditorSession().session
  const { isTracing } = useStoreValue(drawing).wand
  const mode = useSelectMode()
  return useEditorState(({ dragTarget, activeTool }) => {
    if (dragTarget) return dragTarget.type === 'map' ? 'grabbing' : 'move'
    if (mode !== 'click') return 'crosshair'
    if (activeTool === 'select') return 'default'
    return activeTool === 'magicWand' && isTracing ? 'progress' : 'crosshair'
  })
}

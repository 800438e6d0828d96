/** Selecting shapes by a box or a brush stroke. */
import { isGroundBandSurface } from '../../../course/catalogs/surfaces/draw-targets'
import { clipRingToBox, isInBox, ringBounds } from '../../../course/geometry/canvas-geometry'
import type { AxisBox, Point } from '../../../course/geometry/point'
import { ringArea } from '../../../course/geometry/ring-area'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { RegionOperation, SelectionRegion, SelectMode } from '../editor-inputs'
import { type EditorSession, patch, type RegionGesture } from '../editor-session'
import { selectedIds } from '../reducer/reducer-parts'
import {
  boxRegion,
  combineSelection,
  extendBrushStroke,
  regionContainsPoint,
  regionCovers,
} from '../selection-region'
import { pickShape } from './picking'

export const brushSizeLimits = { min: 2, max: 200, step: 2 }

/** The chosen mode where regions are offered, else plain clicks. */
export function selectModeOf({ inputs, editor, regions }: EditorSession): SelectMode {
  const { regionSelect, imageryOnly } = inputs.get()
  const isOffered = regionSelect && !imageryOnly && editor.getState().activeTool === 'select'
  return isOffered ? regions.get().mode : 'click'
}

type Stroke = Extract<SelectionRegion, { kind: 'brush' }>
type Press = Pick<PointerEvent, 'pointerId' | 'shiftKey'>

export function startRegion(session: EditorSession, point: Point, press: Press) {
  const { brush } = session.regions.get()
  const region: SelectionRegion =
    selectModeOf(session) === 'box'
      ? boxRegion(point, point)
      : { kind: 'brush', stamps: [point], radius: brush / 2 }
  const { pointerId, shiftKey: shiftHeld } = press
  patch(session.regions, { gesture: { region, pointerId, start: point, shiftHeld } })
}

export function extendRegion({ regions }: EditorSession, point: Point, move: Press) {
  const { gesture } = regions.get()
  if (gesture?.pointerId !== move.pointerId) return
  const { region, start } = gesture
  patch(regions, {
    gesture: {
      ...gesture,
      shiftHeld: gesture.shiftHeld || move.shiftKey,
      region:
        region.kind === 'box'
          ? boxRegion(start, point)
          : { ...region, stamps: extendBrushStroke(region.stamps, point, region.radius) },
    },
  })
}

export function finishRegion(session: EditorSession, release: Press) {
  const { gesture, operation } = session.regions.get()
  if (gesture?.pointerId !== release.pointerId) return
  patch(session.regions, { gesture: null })
  const shiftHeld = gesture.shiftHeld || release.shiftKey
  applyRegion(session, gesture.region, operationOf(operation, { shiftHeld }))
}

export function cancelRegion({ regions }: EditorSession, pointerId: number) {
  if (regions.get().gesture?.pointerId === pointerId) patch(regions, { gesture: null })
}

/** Shift turns the chosen operation into the other. */
export function operationOf(
  chosen: RegionOperation,
  { shiftHeld }: Pick<RegionGesture, 'shiftHeld'>,
): RegionOperation {
  if (!shiftHeld) return chosen
  return chosen === 'add' ? 'remove' : 'add'
}

/** Whoever draws round a bunker means that alone, and not the green beside it or the ground beneath. */
function meantShapes(region: SelectionRegion, shapes: readonly LayoutFeature[]) {
  const touched = shapes.filter(shape => regionCovers(region, shape))
  const notGround = touched.filter(({ surface }) => !isGroundBandSurface(surface))
  const enclosed = touched.filter(({ points }) =>
    points.every(([x, y]) => regionContainsPoint(region, x, y)),
  )
  if (enclosed.length === 0) return notGround
  const along =
    region.kind === 'box'
      ? shapesNearlyInBox(region, notGround, enclosed)
      : shapesAlongStroke(region, notGround)
  const meant = new Set([...enclosed, ...along])
  return touched.filter(shape => meant.has(shape))
}

/**
 * Whoever draws along a hole means its fairway, too, though a little of it sticks out, and whoever
 * draws round tees the last of them. A bunker that sticks out of a box round a green is not meant.
 */
function shapesNearlyInBox(
  box: AxisBox,
  shapes: readonly LayoutFeature[],
  enclosed: readonly LayoutFeature[],
) {
  const largest = Math.max(...enclosed.map(({ points }) => ringArea(points)))
  const surfaces = new Set(enclosed.map(({ surface }) => surface))
  return shapes.filter(({ points, renderType, surface }) => {
    if (renderType === 'line') {
      return points.filter(point => isInBox(point, box)).length >= points.length / 2
    }
    const area = ringArea(points)
    const isMeant = surfaces.has(surface) || area > largest * 2
    return isMeant && ringArea(clipRingToBox(points, box)) > area * 0.8
  })
}

/**
 * What clicks along the stroke would take, but for its ends, which reach into the fringe. A stroke
 * that leads round a bunker is too short for the fairway beside it.
 */
function shapesAlongStroke({ stamps, radius }: Stroke, shapes: readonly LayoutFeature[]) {
  const clicked = stamps.slice(2, -2).map(stamp => pickShape(shapes, stamp, radius / 4, 0))
  const length = lengthOf(stamps)
  return clicked.filter(shape => shape && lengthOf(shape.points) * 0.8 <= length)
}

function lengthOf(points: readonly Point[]) {
  const { minX, minY, maxX, maxY } = ringBounds(points)
  return Math.max(maxX - minX, maxY - minY)
}

function applyRegion(session: EditorSession, region: SelectionRegion, operation: RegionOperation) {
  const { editor, inputs } = session
  const taken = inputs.get().onRegionSelect?.(region, operation) ?? 0
  const { selection, layers, lockedFeatureIds } = editor.getState()
  const current = selectedIds(selection)
  if (taken > 0 && operation === 'add') {
    // The host's own items are selected instead.
    if (current.length > 0) editor.dispatch({ type: 'CLEAR_SELECTION' })
    return
  }
  const locked = new Set(layers.filter(layer => layer.locked).map(({ id }) => id))
  const shapes = session
    .shownShapes()
    .filter(shape => !locked.has(shape.layerId) && !lockedFeatureIds.has(shape.id))
  const hits = meantShapes(region, shapes).map(({ id }) => id)
  const featureIds = combineSelection(current, hits, operation)
  if (featureIds.length > 0) editor.dispatch({ type: 'SELECT_FEATURES', featureIds })
  else if (current.length > 0) editor.dispatch({ type: 'CLEAR_SELECTION' })
}

/** Selecting shapes by a box or a brush stroke. */
import { isGroundBandSurface } from '../../../course/catalogs/surfaces/draw-targets'
import { ringCentroid } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/records'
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
  const isInside = ([x, y]: Point) => regionContainsPoint(region, x, y)
  const touched = shapes.filter(shape => regionCovers(region, shape))
  const notGround = touched.filter(({ surface }) => !isGroundBandSurface(surface))
  const enclosed = touched.filter(({ points }) => points.every(isInside))
  if (enclosed.length === 0) return notGround
  // But along a hole its fairway is meant, too, though a little of it sticks out.
  const mostlyInside = notGround.filter(
    ({ points }) =>
      isInside(ringCentroid(points)) && points.filter(isInside).length >= points.length / 2,
  )
  const meant = new Set([...enclosed, ...mostlyInside, ...strokedShapes(region, notGround)])
  return touched.filter(shape => meant.has(shape))
}

/** What clicks along the middle of a stroke would take. Its ends lie beside the bunker that it is for. */
function strokedShapes(region: SelectionRegion, shapes: readonly LayoutFeature[]) {
  if (region.kind === 'box') return []
  const stamps = region.stamps.slice(2, -2)
  return stamps.map(stamp => pickShape(shapes, stamp, region.radius / 4, 0))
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

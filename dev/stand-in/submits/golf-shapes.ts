/** What players change of a course's golf shapes. */
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import { closeRing } from '../../../course/geometry/canvas-geometry'
import type { ShapeRef } from '../../../course/sources/document/prepared-sources'
import type { GolfShape, GolfShapeRing } from '../../../course/sources/golf/golf-shape'
import { slotSurfaceKind } from '../../../course/sources/golf/golf-surface-kinds'
import { datumConverter } from '../../../course/sources/trace/canvas-datum'
import { placeOf } from '../courses/islands-left'
import { outlineOfShape } from '../courses/outline-of-shape'
import type { Course } from '../world/course/course'
import { closedLike, pointListOf, type TracedMap } from './map-rows'

type Edit<Op extends RowEdit['op']> = Extract<RowEdit, { op: Op }>

const shapeRef = (traced: TracedMap, pointsId: string | null): ShapeRef | undefined =>
  traced?.sources.pointLists.find(({ id }) => id === pointsId)?.shape

const refOfUnit = (traced: TracedMap, unitId: string) => {
  const unit = traced?.sources.units.find(({ id }) => id === unitId)
  return unit && shapeRef(traced, pointListOf(unit.value))
}

/** The stored golf shape that a unit of the client's map stands for. */
export const shapeIdOf = (traced: TracedMap, unitId: string) => refOfUnit(traced, unitId)?.shapeId

const ringOf = ({ golf }: Course, ref: ShapeRef | undefined): GolfShapeRing | undefined =>
  ref && golf.find(({ id }) => id === ref.shapeId)?.rings[ref.ring]

/** The opening in a stored shape that a unit of the client's map stands for. */
export function islandOf(course: Course, unitId: string, traced: TracedMap) {
  const ring = ringOf(course, refOfUnit(traced, unitId))
  return ring?.role === 'inner' ? ring : undefined
}

const piecesOf = ({ golf }: Course, shapeId: string) =>
  golf.filter(({ id }) => id?.startsWith(`${shapeId}:`))

/**
 * Ground with many openings is drawn in pieces. Once one of them is edited, each is a shape of its own;
 * this names the one that is meant.
 */
function ownShape(
  course: Course,
  ref: ShapeRef | undefined,
  traced: TracedMap,
): ShapeRef | undefined {
  const shape = course.golf.find(({ id }) => id === ref?.shapeId)
  if (!shape || !traced || ref?.piece === undefined) return ref
  const nameOf = (piece: number) => `${shape.id}:${piece}`
  if (piecesOf(course, shape.id!).length === 0) {
    const datum = shape.measured === 'lidar' ? 'ground' : 'source'
    const { toLonLat } = datumConverter(traced.frame, datum)
    for (const { shape: drawn, points: placed } of traced.sources.pointLists) {
      if (drawn?.shapeId !== shape.id || drawn?.piece === undefined) continue
      const points = closeRing(placed.map(toLonLat))
      course.golf.push({ ...shape, id: nameOf(drawn.piece), rings: [{ role: 'whole', points }] })
    }
    shape.removed = true
  }
  return { shapeId: nameOf(ref.piece), ring: 0 }
}

/** What the client's map calls the outlines that have become shapes of their own, and what it will. */
export function outlinesOfPieces(course: Course, traced: TracedMap): [string, string][] {
  return (traced?.sources.pointLists ?? []).flatMap(({ id, shape }) => {
    const shapeId = `${shape?.shapeId}:${shape?.piece}`
    if (!course.golf.some(one => one.id === shapeId)) return []
    return [[id, outlineOfShape(course.id, shapeId)]]
  })
}

/** Takes back that it became several. */
export function joinPieces(course: Course, shape: GolfShape) {
  const pieces = piecesOf(course, shape.id!)
  if (pieces.length === 0) return
  course.golf = course.golf.filter(one => !pieces.includes(one))
  shape.removed = false
}

/** Whether the edit was one of golf. */
export function applyGolfEdit(
  course: Course,
  edit: Edit<'points' | 'add' | 'unit' | 'remove'>,
  traced: TracedMap,
): boolean {
  if (edit.op === 'points') {
    if (edit.row?.table !== 'golf_shapes') return false
    reshape(course, edit, traced)
    return true
  }
  if (edit.op === 'add') {
    const kind = slotSurfaceKind(edit.slot, edit.value)
    if (kind) addShape(course, edit, kind, traced)
    return kind !== null
  }
  const { shapeId } = ownShape(course, refOfUnit(traced, edit.unitId), traced) ?? {}
  const shape = course.golf.find(({ id }) => id === shapeId)
  if (!shape) return false
  if (edit.op === 'unit') {
    const { hazardType } = (edit.value ?? {}) as Pick<GolfShape, 'hazardType'>
    if (hazardType) shape.hazardType = hazardType
    const slot = traced!.sources.units.find(({ id }) => id === edit.unitId)!.slot
    shape.kind = slotSurfaceKind(slot, edit.value) ?? shape.kind
    return true
  }
  const island = islandOf(course, edit.unitId, traced)
  if (island) island.points = placeOf(island)
  else shape.removed = true
  return true
}

function reshape(course: Course, edit: Edit<'points'>, traced: TracedMap) {
  const { row, points, curve, lonLat, pointsId } = edit
  // Whoever sends no map of their own means the outline of the row.
  const ref = traced ? shapeRef(traced, pointsId) : { shapeId: row!.id!, ring: 0 }
  const ring = ringOf(course, ownShape(course, ref, traced))
  if (!ring || !lonLat) return
  ring.points = closedLike(ring.points, points)
  if (curve) ring.curve = curve
  else delete ring.curve
}

function addShape(course: Course, edit: Edit<'add'>, kind: GolfShape['kind'], traced: TracedMap) {
  const { slot, value, unitId: id, pointLists, lonLat } = edit
  const pointsId = pointListOf(value)
  const list = pointLists.find(one => one.id === pointsId)
  if (!list) {
    // A stored shape becomes one of another kind, and keeps its outline.
    const ref = ownShape(course, shapeRef(traced, pointsId), traced)
    const stored = course.golf.find(shape => shape.id === ref?.shapeId)
    const ring = ringOf(course, ref)
    if (!ring) return
    // The map's name for it tells which tee it is. Somebody may have deleted it meanwhile.
    const { name, removed, ...kept } = stored!
    course.golf.push({ ...kept, id, kind, rings: [{ ...ring, role: 'whole' }] })
    return
  }
  if (!lonLat) return
  const points = slot === 'osmGolf.pathLines' ? list.points : closeRing(list.points)
  const ring: GolfShapeRing = { role: 'whole', points, ...(list.curve && { curve: list.curve }) }
  course.golf.push({ id, kind, origin: 'player', rings: [ring] })
}

/**
 * Lays published changes onto a stored course. Card fields, the look and golf shapes are
 * kept; other changes only stand in the course's history.
 */

import type { Ring } from '../../course/geometry/point'
import { slotSurfaceKind } from '../../course/sources/golf/golf-surface-kinds'
import type { Course } from './world/course/course'

type ListOfPoints = {
  id: string
  points: Ring
  curve?: object
  shape?: { shapeId: string; ring: number }
}

export type PublishedChange = {
  op: string
  table?: string
  rowId?: string
  field?: string
  value?: unknown
  from?: unknown
  slot?: string
  unitId?: string
  pointsId?: string
  points?: Ring
  curve?: object
  pointLists?: ListOfPoints[]
  /** Its positions are degrees, not canvas metres. */
  lonLat?: boolean
  row?: { table: string; id?: string; ref?: string }
}

/** The part of the client's own map that its changes refer to. */
type LiveMap = {
  sources?: { units: { id: string; value: unknown }[]; pointLists: ListOfPoints[] }
} | null

export function applyChanges(course: Course, changes: PublishedChange[], live?: LiveMap) {
  const shapeRefs = new Map(live?.sources?.pointLists.map(({ id, shape }) => [id, shape]))
  for (const change of changes) {
    if (change.op === 'field') {
      course.cardFields.set(`${change.table}:${change.rowId}:${change.field}`, change.value)
    } else if (change.op === 'look') {
      course.look = { ...course.look, [change.field!]: String(change.value ?? '') }
    } else if (change.op === 'points' && change.row?.table === 'golf_shapes' && change.lonLat) {
      reshape(course, change, shapeRefs.get(change.pointsId!)?.ring ?? 0)
    } else if (change.op === 'add' && change.lonLat) {
      addShape(course, change)
    } else if (change.op === 'remove') {
      const unit = live?.sources?.units.find(({ id }) => id === change.unitId)
      const shape = shapeRefs.get(pointListOf(unit?.value) ?? '')
      const stored = course.golf.find(({ id }) => id === shape?.shapeId)
      if (stored) stored.removed = true
    }
  }
}

function reshape({ golf }: Course, { row, points, curve }: PublishedChange, index: number) {
  const ring = golf.find(({ id }) => id === row?.id)?.rings[index]
  if (!ring || !points) return
  const [first, last] = [ring.points[0], ring.points.at(-1)]
  const wasClosed = ring.points.length > 2 && String(first) === String(last)
  const isClosed = String(points[0]) === String(points.at(-1))
  ring.points = wasClosed && !isClosed ? [...points, points[0]!] : points
  if (curve) ring.curve = curve as NonNullable<typeof ring.curve>
  else delete ring.curve
}

function addShape({ golf }: Course, { slot, value, unitId, pointLists }: PublishedChange) {
  const kind = slotSurfaceKind(slot ?? '', value)
  const list = pointLists?.find(({ id }) => id === pointListOf(value))
  if (!kind || !list) return
  const [first] = list.points
  const points = slot === 'osmGolf.pathLines' ? list.points : [...list.points, first!]
  golf.push({ id: unitId, kind, origin: 'player', rings: [{ role: 'whole', points }] })
}

/** A value is the reference to its points, or holds it. */
function pointListOf(value: unknown): string | null {
  const record = value as { $pts?: string; points?: { $pts?: string } } | null | undefined
  return record?.$pts ?? record?.points?.$pts ?? null
}

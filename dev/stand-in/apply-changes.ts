/**
 * Lays published changes onto a stored course. Card fields, tees, the look, golf shapes, what stands on
 * the holes, alignments and reshaped ground are kept; other changes only stand in the course's history.
 */

import { randomUUID } from 'node:crypto'
import type {
  AddTee,
  CanvasChange,
  DraftChange,
  GroundBlockChange,
  LayoutOp,
  LonLat,
} from '../../course/draft/draft-change'
import { layoutElementKey } from '../../course/draft/layout-ops'
import { layoutElementOfKey } from '../../course/draft/layout-words'
import type { LiveEdit, LiveSources } from '../../course/draft/live-rows'
import { makeCanvasProjector } from '../../course/geometry/canvas-projection'
import type { Point } from '../../course/geometry/point'
import type { AimPoint, DropZone, Pin, TeeBox } from '../../course/layout/records'
import { pointsIdOf } from '../../course/sources/document/source-refs'
import { slotSurfaceKind } from '../../course/sources/golf/golf-surface-kinds'
import { landmarksSlot } from '../../course/sources/trace/slot-datum'
import { keepAlignment } from './keep-alignment'
import { hasObject, layRocks, placeObject, plantTrees, takeObjectOff } from './placed-things'
import type { CourseTee } from './world/course/card'
import { type Course, cardField, yardageRowId, yardsOf } from './world/course/course'

/** The part of the client's own map that its changes refer to. */
export type LiveMap = LiveSources | null | undefined

export const isCardTable = (table: string) =>
  ['clubs', 'courses', 'tees', 'holes', 'hole_tees'].includes(table)

export function applyChanges(course: Course, changes: readonly DraftChange[], live?: LiveMap) {
  plantTrees(course, changes)
  layRocks(course, changes)
  for (const change of changes) {
    keepAlignment(course.alignment, change)
    switch (change.op) {
      case 'field':
        course.cardFields.set(`${change.table}:${change.rowId}:${change.field}`, change.value)
        break
      case 'addTee':
        addTee(course, change)
        break
      case 'removeTee': {
        const place = course.tees.findIndex(
          ({ id, name }) => cardField(course, 'tees', id, 'name', name) === change.name,
        )
        if (place >= 0) course.formerTees.push(...course.tees.splice(place, 1))
        break
      }
      case 'look':
        course.look = { ...course.look, [change.field]: String(change.value ?? '') }
        break
      case 'layoutAdd':
      case 'layoutMove':
      case 'layoutRemove':
      case 'layoutRetag':
        placeElement(course, change)
        break
      case 'groundBlock':
        reshapeGround(course, change)
        break
      case 'canvas':
        course.terrain.footprint = movedTo(change)
        break
      case 'surroundings':
        course.terrain.surroundings = change
        break
      case 'points':
        reshape(course, change, live)
        break
      case 'add':
        if (change.slot === landmarksSlot) placeObject(course, change)
        else addShape(course, change, live)
        break
      case 'unit':
        if ((change as LiveEdit).row?.table === 'landmarks') moveObject(course, change, live)
        break
      case 'remove': {
        const island = islandOf(course, change.unitId, live)
        const id = shapeIdOf(live, change.unitId)
        const stored = id && course.golf.find(shape => shape.id === id)
        if (island) island.points = []
        else if (stored) stored.removed = true
        else takeObjectOff(course, objectIdOf(live, change.unitId))
      }
    }
  }
}

export function addTee(course: Course, change: AddTee) {
  const { name, isCombo, colorHex = '#8a8f98', playsFrom = {} } = change
  const tee: CourseTee = {
    id: randomUUID(),
    name,
    colorHex,
    men: null,
    women: null,
    row: 1 + Math.max(-1, ...course.tees.map(({ row }) => row)),
    isCombo,
  }
  for (const hole of course.holes) {
    const { number, id } = hole
    const from = course.tees.find(other => other.name === playsFrom[number])
    const cells = {
      yardage: from ? yardsOf(course, hole, from.name) : change.yardages?.[number],
      par: change.pars?.[number],
      playsFromTeeId: from?.id,
    }
    for (const [field, value] of Object.entries(cells)) {
      if (value) course.cardFields.set(`hole_tees:${yardageRowId(id, tee)}:${field}`, value)
    }
  }
  for (const [field, value] of Object.entries(change.ratings ?? {})) {
    course.cardFields.set(`tees:${tee.id}:${field}`, value)
  }
  course.tees.push(tee)
}

export function movedTo(change: Omit<CanvasChange, 'op'>) {
  const { centerLat: lat, centerLon: lon, innerMeters, outerMeters } = change
  const widthMeters = change.widthMeters ?? innerMeters
  const lengthMeters = change.lengthMeters ?? innerMeters
  return { center: { lat, lon }, innerMeters, outerMeters, widthMeters, lengthMeters }
}

/** The stored golf shape that a unit of the client's map stands for. */
export function shapeIdOf(live: LiveMap, unitId: string): string | undefined {
  const unit = live?.sources.units.find(({ id }) => id === unitId)
  return shapeRef(live, pointListOf(unit?.value))?.shapeId
}

const ringOf = ({ golf }: Course, live: LiveMap, pointsId: string | null) => {
  const { shapeId, ring = 0 } = shapeRef(live, pointsId) ?? {}
  return golf.find(({ id }) => id === shapeId)?.rings[ring]
}

/** The opening in a stored shape that a unit of the client's map stands for. */
export function islandOf(course: Course, unitId: string, live: LiveMap) {
  const unit = live?.sources.units.find(({ id }) => id === unitId)
  const ring = unit && ringOf(course, live, pointListOf(unit.value))
  return ring?.role === 'inner' ? ring : undefined
}

/** A placed object keeps the id that it was placed with. */
export function objectIdOf(live: LiveMap, unitId: string): string {
  const unit = live?.sources.units.find(({ id }) => id === unitId)
  return (unit?.value as { id?: string } | null | undefined)?.id ?? unitId
}

const shapeRef = (live: LiveMap, pointsId: string | null) =>
  live?.sources.pointLists.find(({ id }) => id === pointsId)?.shape

/** A value is the reference to its points, or holds it. */
const pointListOf = (value: unknown) =>
  pointsIdOf(value) ?? pointsIdOf((value as { points?: unknown } | null | undefined)?.points)

type Edit<Op extends LiveEdit['op']> = Extract<LiveEdit, { op: Op }>

const unmovedDegrees = 1e-9

function reshape(course: Course, edit: Edit<'points'>, live: LiveMap) {
  const { row, points, curve, lonLat, pointsId } = edit
  if (row?.table !== 'golf_shapes' || !lonLat) return
  // Whoever sends no map of their own means the outline of the row.
  const ring = live
    ? ringOf(course, live, pointsId)
    : course.golf.find(({ id }) => id === row.id)?.rings[0]
  if (!ring) return
  const [first, last] = [ring.points[0], ring.points.at(-1)]
  const wasClosed = ring.points.length > 2 && String(first) === String(last)
  const isClosed = String(points[0]) === String(points.at(-1))
  const placed = wasClosed && !isClosed ? [...points, points[0]!] : points
  // Shapes share an edge only where their nodes are exactly the same.
  const known = new Map(ring.points.map(point => [placeOf(point), point]))
  ring.points = placed.map(point => known.get(placeOf(point)) ?? point)
  if (curve) ring.curve = curve as NonNullable<typeof ring.curve>
  else delete ring.curve
}

const placeOf = (point: Point) => point.map(degrees => Math.round(degrees / unmovedDegrees)).join()

function addShape(course: Course, edit: Edit<'add'>, live: LiveMap) {
  const { slot, value, unitId, pointLists, lonLat } = edit
  const kind = slotSurfaceKind(slot, value)
  if (!kind || !lonLat) return
  const pointsId = pointListOf(value)
  const list = pointLists.find(({ id }) => id === pointsId)
  if (!list) {
    // A stored shape becomes one of another kind, and keeps its outline.
    const stored = course.golf.find(({ id }) => id === shapeRef(live, pointsId)?.shapeId)
    if (stored) course.golf.push({ ...stored, id: unitId, kind })
    return
  }
  const [first] = list.points
  const points = slot === 'osmGolf.pathLines' ? list.points : [...list.points, first!]
  course.golf.push({ id: unitId, kind, origin: 'player', rings: [{ role: 'whole', points }] })
}

function moveObject(course: Course, { unitId, value }: Edit<'unit'>, live: LiveMap) {
  const id = objectIdOf(live, unitId)
  if (hasObject(course, id)) placeObject(course, { unitId: id, value })
}

function reshapeGround(course: Course, { row, col, terrainId, deltasCm }: GroundBlockChange) {
  const others = course.groundBlocks.filter(block => block.row !== row || block.col !== col)
  const block = { row, col, terrainId, deltasCm }
  course.groundBlocks = deltasCm.length > 0 ? [...others, block] : others
}

type Element = TeeBox | AimPoint | Pin | DropZone

function placeElement(course: Course, change: LayoutOp) {
  const key = layoutElementKey(change) ?? `drop-${course.revision}-${Math.random()}`
  const number = 'holeNumber' in change ? change.holeNumber : layoutElementOfKey(key).hole
  const hole = course.holes.find(one => one.number === number)
  if (!hole) return
  const project = makeCanvasProjector(course.frame, course.frame.canvasSize)
  const at = ({ lon, lat }: LonLat) => {
    const [x, y] = project(lon, lat)
    return { x, y }
  }
  const old = hole.layout
  const all = [...old.teeBoxes, ...old.pins, ...(old.dropZones ?? []), old.aimPoint]
  // A move says enough to put back what somebody has taken off meanwhile.
  const known =
    all.find(one => one?.id === key) ??
    (change.op === 'layoutMove' && { id: key, type: change.kind, label: change.label ?? undefined })
  /** In its place where there was one, at the end otherwise, or taken off. */
  const put = (element: Element | null) => {
    const of = <Type extends Element['type']>(type: Type, elements: readonly Element[]) => {
      const next = elements.flatMap(one => (one.id === key ? (element ?? []) : one))
      if (element && !next.includes(element)) next.push(element)
      return next.filter((one): one is Extract<Element, { type: Type }> => one.type === type)
    }
    hole.layout = {
      ...old,
      teeBoxes: of('teeBox', old.teeBoxes),
      pins: of('pin', old.pins),
      dropZones: of('dropZone', old.dropZones ?? []),
      aimPoint: of('aimPoint', old.aimPoint ? [old.aimPoint] : []).at(-1) ?? null,
    }
  }

  if (change.op === 'layoutAdd') {
    const { kind, label, pinDay, pinPosition, target } = change
    const labels = kind === 'pin' ? { pinDay, pinPosition } : { ...(target && { target }) }
    put({ id: key, type: kind, ...at(change.at), ...(label && { label }), ...labels } as Element)
  } else if (change.op === 'layoutRemove') {
    put(null)
  } else if (known) {
    const retag = change.op === 'layoutMove' ? change.retag : change
    const { pinDay, pinPosition, target } = retag ?? {}
    put({
      ...known,
      ...(change.op === 'layoutMove' && at(change.to)),
      ...(pinDay && { pinDay }),
      ...(pinPosition && { pinPosition }),
      ...(target !== undefined && { target }),
    } as Element)
  }
}

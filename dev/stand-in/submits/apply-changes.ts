/** Lays published changes onto a stored course: every kind that a draft can hold. */

import type {
  CanvasChange,
  DraftChange,
  GroundBlockChange,
  LayoutOp,
} from '../../../course/draft/changes/draft-change'
import { layoutElementOfKey } from '../../../course/draft/words/layout-words'
import {
  makeCanvasProjector,
  makeCanvasUnprojector,
} from '../../../course/geometry/canvas-projection'
import type { Frame } from '../../../course/geometry/frame'
import type { LatLon } from '../../../course/geometry/point'
import { pinKey } from '../../../course/layout/holes/hole-anchors'
import type { AimPoint, DropZone, Pin, TeeBox } from '../../../course/layout/layout-document'
import type { Course } from '../world/course/course'
import { keepAlignment } from '../world/course/keep-alignment'
import {
  addHoles,
  addTee,
  addYardages,
  removeTee,
  renameTee,
  reorderHoles,
  settleTeeNames,
} from './changed-card'
import { elementKeyOf } from './element-keys'
import { applyGolfEdit, outlinesOfPieces } from './golf-shapes'
import { addJoinedShapes, placeImportedAssets } from './imported-changes'
import {
  applyMapEdit,
  changeBridges,
  editedBridges,
  outlineIdOf,
  pointListOf,
  setShapeSetting,
  setWaterField,
  setWaterStretch,
  type TracedMap,
} from './map-rows'
import { keepDrawnInPlace } from './stored-places'

export function applyChanges(course: Course, changes: readonly DraftChange[], traced?: TracedMap) {
  changeBridges(course, changes, traced)
  for (const change of inTurn(changes, traced)) applyChange(course, change, traced)
  settleTeeNames(course)
  namePinsByDay(course)
  followNewOutlines(course, changes, traced)
  moveSurroundings(course, changes)
}

/** In the order in which they are applied. A revert goes the other way round. */
export function inTurn(changes: readonly DraftChange[], traced?: TracedMap): DraftChange[] {
  const ofBridges = new Set<DraftChange>(
    editedBridges(changes, traced).flatMap(({ edits }) => edits),
  )
  const turn = (change: DraftChange) => (ofBridges.has(change) ? 0 : turnOf(change))
  return changes.toSorted((a, b) => turn(a) - turn(b))
}

/**
 * A draft may add a tee in place of one that it removes. It sets the edges of a shore as it has drawn it, and may
 * have split that lake since. Otherwise it names tees, holes and places as they were before.
 */
function turnOf(change: DraftChange): number {
  if (change.op === 'removeTee') return 0
  // A pin may get the day of one that is removed, and has to leave it first when both are put back.
  if (change.op === 'layoutRetag') return 2
  if (['waterStretch', 'remove', 'holeOrder'].includes(change.op)) return 3
  return change.op === 'canvas' || isTeeName(change) ? 4 : 1
}

const isTeeName = (change: DraftChange) =>
  change.op === 'field' && change.table === 'tees' && change.field === 'name'

function applyChange(course: Course, change: DraftChange, traced: TracedMap) {
  keepDrawnInPlace(course, change)
  keepAlignment(course.alignment, change)
  switch (change.op) {
    case 'field':
      if (isTeeName(change)) renameTee(course, change.rowId, String(change.value))
      // A club is shared by its courses, and has its values itself.
      else if (change.table !== 'clubs')
        course.cardFields.set(`${change.table}:${change.rowId}:${change.field}`, change.value)
      break
    case 'addTee':
      addTee(course, change)
      break
    case 'addYardages':
      addYardages(course, change)
      break
    case 'addHoles':
      addHoles(course, change.holes)
      if (change.convertNine) course.isNine = false
      break
    case 'removeTee':
      course.formerTees.push(...removeTee(course.tees, change.name))
      break
    case 'look': {
      const { [change.field]: _, ...others } = course.look
      course.look = change.value ? { ...others, [change.field]: change.value } : others
      break
    }
    case 'holeOrder':
      reorderHoles(course, change.order)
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
      moveMap(course, movedTo(change))
      break
    case 'surroundings':
      course.terrain.surroundings = change
      break
    case 'water':
      setWaterField(course, change)
      break
    case 'waterStretch':
      setWaterStretch(course, change)
      break
    case 'shapeSetting':
      setShapeSetting(course, change)
      break
    case 'ue5Shapes':
      addJoinedShapes(course, change.shapes)
      break
    case 'customAssets':
      placeImportedAssets(course, change)
      break
    case 'points':
    case 'add':
    case 'unit':
    case 'remove':
      if (!applyGolfEdit(course, change, traced)) applyMapEdit(course, change, traced)
  }
}

/** Players set the surroundings for their new footprint, also when both are submitted at once. */
function moveSurroundings({ terrain }: Course, changes: readonly DraftChange[]) {
  const moved = changes.findLast(change => change.op === 'canvas')
  if (!moved || terrain.surroundings?.mode !== 'manual') return
  terrain.surroundings = { ...terrain.surroundings, outerMeters: moved.outerMeters }
}

/** Map and game lie on the footprint, and what stands on the holes is kept by its place there. */
function moveMap(course: Course, footprint: ReturnType<typeof movedTo>) {
  const { frame, terrain } = course
  const { center, innerMeters, outerMeters } = footprint
  const next: Frame = {
    ...frame,
    center: [center.lon, center.lat],
    canvasSize: innerMeters,
    outerCanvasSize: outerMeters,
  }
  const toLonLat = makeCanvasUnprojector(frame, frame.canvasSize)
  const toCanvas = makeCanvasProjector(next, innerMeters)
  const move = <Placed extends { x: number; y: number }>(element: Placed): Placed => {
    const [x, y] = toCanvas(...toLonLat(element.x, element.y))
    return { ...element, x, y }
  }
  for (const hole of course.holes) {
    const { teeBoxes, pins, dropZones, aimPoint, playLine } = hole.layout
    hole.layout = {
      ...hole.layout,
      teeBoxes: teeBoxes.map(move),
      pins: pins.map(move),
      ...(dropZones && { dropZones: dropZones.map(move) }),
      aimPoint: aimPoint && move(aimPoint),
      playLine: playLine?.map(([x, y]) => toCanvas(...toLonLat(x, y))),
    }
  }
  const isElsewhere =
    next.canvasSize !== frame.canvasSize ||
    next.center.some((at, axis) => at !== frame.center[axis])
  if (isElsewhere) terrain.hasFirstGround = false
  course.frame = next
  terrain.footprint = footprint
}

export function movedTo(change: Omit<CanvasChange, 'op'>) {
  const { centerLat: lat, centerLon: lon, innerMeters, outerMeters } = change
  const widthMeters = change.widthMeters ?? innerMeters
  const lengthMeters = change.lengthMeters ?? innerMeters
  return { center: { lat, lon }, innerMeters, outerMeters, widthMeters, lengthMeters }
}

/**
 * A setting names its shape by an outline of the client's map. A new shape gets another name there
 * when the course is read again.
 */
function followNewOutlines(course: Course, changes: readonly DraftChange[], traced: TracedMap) {
  const names = new Map([
    ...outlinesOfPieces(course, traced),
    ...changes.flatMap((change): [string, string][] => {
      const drawn = change.op === 'add' && pointListOf(change.value)
      return drawn ? [[drawn, outlineIdOf(course.id, change)]] : []
    }),
  ])
  moveSettings(course, names)
}

/** From each outline to another one. */
export function moveSettings(course: Course, outlines: ReadonlyMap<string, string>) {
  course.units = course.units.map(unit => {
    if (unit.slot !== 'groundSettings') return unit
    const { shape } = unit.value as { shape?: string }
    const next = shape && outlines.get(shape)
    return next ? { ...unit, value: { ...(unit.value as object), shape: next } } : unit
  })
}

function reshapeGround(course: Course, { row, col, terrainId, deltasCm }: GroundBlockChange) {
  const others = course.groundBlocks.filter(block => block.row !== row || block.col !== col)
  const block = { row, col, terrainId, deltasCm }
  course.groundBlocks = deltasCm.length > 0 ? [...others, block] : others
}

/** Once all changes are in: they call a pin by the day that it had. */
function namePinsByDay({ holes }: Course) {
  for (const hole of holes) {
    const { pins } = hole.layout
    const days = pins.flatMap(({ pinDay }) => pinDay ?? [])
    // Of two for one day, each keeps its name until one gets another.
    if (new Set(days).size < days.length) continue
    const named = pins.map(pin => (pin.pinDay ? { ...pin, id: pinKey(hole.number, pin) } : pin))
    hole.layout = { ...hole.layout, pins: named }
  }
}

type Element = TeeBox | AimPoint | Pin | DropZone

function placeElement(course: Course, change: LayoutOp) {
  const key = elementKeyOf(change)
  if (!key) return
  const number = 'holeNumber' in change ? change.holeNumber : layoutElementOfKey(key).hole
  const hole = course.holes.find(one => one.number === number)
  if (!hole) return
  const project = makeCanvasProjector(course.frame, course.frame.canvasSize)
  const at = ({ lon, lat }: LatLon) => {
    const [x, y] = project(lon, lat)
    return { x, y }
  }
  const old = hole.layout
  const all = [...old.teeBoxes, ...old.pins, ...(old.dropZones ?? []), old.aimPoint]
  // A move has all that is needed to restore an element that somebody removed meanwhile.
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

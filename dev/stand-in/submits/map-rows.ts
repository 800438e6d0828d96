/**
 * Keeps what players change beside the golf, as rows: elements of the map with their tags, and units
 * of the course where the map has no word for something, as for a setting or a picture.
 */

import { randomUUID } from 'node:crypto'
import { roofTagKeys } from '../../../course/catalogs/buildings/roof-tags'
import { isPlainObject, type JsonRecord, parseJson } from '../../../course/catalogs/json-value'
import {
  type OsmElement,
  type OsmMember,
  type OsmTags,
  osmPoints,
  positionsOf,
} from '../../../course/catalogs/osm-element'
import { landcoverKinds } from '../../../course/catalogs/surfaces/landcover-kinds'
import { pathSurfaces, stepsSurfaces } from '../../../course/catalogs/surfaces/surface-classes'
import type {
  DraftChange,
  ShapeSettingChange,
  WaterChange,
  WaterStretchChange,
} from '../../../course/draft/changes/draft-change'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import { closeRing, samePoint } from '../../../course/geometry/canvas-geometry'
import type { Point, Ring } from '../../../course/geometry/point'
import { broughtAlong } from '../../../course/layout/brought-along'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { waterwayWidth } from '../../../course/layout/lines/half-widths'
import { carryNodeValues } from '../../../course/layout/lines/node-widths'
import { curveEntryFits, parseCurveTag } from '../../../course/sources/document/curve-tag'
import type {
  CurveRecord,
  PointList,
  SourceUnit,
  WaterRecord,
} from '../../../course/sources/document/prepared-sources'
import { pointsIdOf } from '../../../course/sources/document/source-refs'
import { cyrb128, pointListKey, stableIdText } from '../../../course/sources/document/stable-ids'
import { slotSurfaceKind } from '../../../course/sources/golf/golf-surface-kinds'
import type { BuildingRecord } from '../../../course/sources/map/building-record'
import { infrastructureClassOf } from '../../../course/sources/map/infrastructure-stage'
import { landcoverOf } from '../../../course/sources/map/landcover-class'
import { elementOsmRef } from '../../../course/sources/map/osm-ref'
import { roadSurfaceOf } from '../../../course/sources/map/roads-stage'
import { readRoofFaces } from '../../../course/sources/map/roof-faces'
import { nearestPlace } from '../../../course/sources/map/water-edges'
import { waterTagKeys } from '../../../course/sources/map/water-tags'
import { alignedFrame, datumConverter } from '../../../course/sources/trace/canvas-datum'
import { projectCurve, rowTables, slotPointOf } from '../../../course/sources/trace/slot-datum'
import type { CourseSources } from '../../../course/sources/trace/sources-from-rows'
import type { ParkingTierRow } from '../../../course/sources/trace/trace-input'
import type { Course, FormerRow, StoredRow } from '../world/course/course'
import { type BridgeEdit, findBridge, overItsBridges, withBridgeEdit } from './road-bridges'

/** The part of the client's own map that its changes refer to. */
export type TracedMap = CourseSources | null | undefined

const tables = [
  'landmarks',
  'buildings',
  'roads',
  'water',
  'landcover',
  'infrastructure',
  'trees',
  'parkingTiers',
  'units',
] as const

type Table = (typeof tables)[number]

const otherTables = new Map<string, Table>([
  ['osmCtx.landcoverRings', 'landcover'],
  ['osmCtx.bridgeAreas', 'infrastructure'],
  ['osmCtx.osmForestRings', 'trees'],
  ['parkingTiers', 'parkingTiers'],
  ['groundSettings', 'units'],
  ['referenceImages', 'units'],
])

const tableOfSlot = (slot: string | undefined) =>
  slot ? (otherTables.get(slot) ?? (rowTables.get(slot)?.table as Table | undefined)) : undefined

function rowsOf({ rows, units }: Course, table: Table): readonly StoredRow[] {
  if (table === 'units') return units
  if (table === 'parkingTiers') return rows.parkingTiers.map(elementOfTier)
  return rows.map?.[table]?.elements ?? []
}

function setRows(course: Course, table: Table, changed: readonly StoredRow[]) {
  // The rows are those of every world that was made.
  const { rows } = course
  if (table === 'units') course.units = changed as SourceUnit[]
  else if (table === 'parkingTiers') {
    course.rows = { ...rows, parkingTiers: (changed as OsmElement[]).map(tierOfElement) }
  } else {
    const elements = changed as OsmElement[]
    course.rows = { ...rows, map: { ...rows.map, [table]: { ...rows.map?.[table], elements } } }
  }
}

const elementOfTier = ({ id, ring, ramp }: ParkingTierRow): OsmElement => ({
  type: 'way',
  id,
  geometry: positionsOf(ring),
  tags: ramp ? { ramp: 'yes' } : {},
})

const tierOfElement = ({ id, geometry, tags }: OsmElement): ParkingTierRow => ({
  id: String(id),
  ring: osmPoints(geometry),
  ...(tags?.ramp && { ramp: true }),
})

/** Clients name a row by its own id, by its element of the map, or by its water or building. */
function isNamed(row: StoredRow, name: string): boolean {
  if (String(row.id) === name) return true
  if (!('type' in row)) return false
  const { tags } = row
  return (
    elementOsmRef(row) === name ||
    tags?.[waterTagKeys.id] === name ||
    tags?.['teskgolf:building']?.includes(`"id":"${name}"`) === true
  )
}

function findStored(course: Course, name: string, among: readonly Table[] = tables) {
  for (const table of among) {
    const rows = rowsOf(course, table)
    const place = rows.findIndex(row => isNamed(row, name))
    if (place >= 0) return { table, place, rows, row: rows[place]! }
  }
  return undefined
}

/** Null takes it away. */
function replaceRow(course: Course, name: string, next: StoredRow | null, table?: Table) {
  const found = findStored(course, name, table && [table])
  if (!found) return
  const { place, rows, row } = found
  course.formerRows.push({ table: found.table, place, row })
  setRows(course, found.table, next ? rows.with(place, next) : rows.toSpliced(place, 1))
}

function changeElement(
  course: Course,
  name: string,
  change: (element: OsmElement) => OsmElement,
  table?: Table,
) {
  const row = findStored(course, name, table && [table])?.row
  if (row && 'type' in row) replaceRow(course, name, change(row), table)
}

/** Whether it is there, with every ring that it had before its last change. */
export function isWhole(course: Course, name: string): boolean {
  const ringsOf = (row: StoredRow) => ('members' in row && row.members?.length) || 0
  const now = findStored(course, name)?.row
  const before = course.formerRows.findLast(({ row }) => isNamed(row, name))?.row
  return now !== undefined && (!before || ringsOf(now) >= ringsOf(before))
}

/** Takes back that it was added. */
export function dropRow(course: Course, name: string) {
  const found = findStored(course, name)
  if (found) setRows(course, found.table, found.rows.toSpliced(found.place, 1))
}

/** As it was before its last change. */
export function putRowBack(course: Course, name: string) {
  const last = course.formerRows.findLastIndex(({ row, bridge }) =>
    bridge ? bridge === name : isNamed(row, name),
  )
  if (last < 0) return
  const [former] = course.formerRows.splice(last, 1) as [FormerRow]
  const table = former.table as Table
  const rows = rowsOf(course, table)
  const now = rows.findIndex(({ id }) => id === former.row.id)
  const next = now < 0 ? rows.toSpliced(former.place, 0, former.row) : rows.with(now, former.row)
  setRows(course, table, next)
}

const recordOf = (value: unknown): JsonRecord => (isPlainObject(value) ? value : {})

/** A value is the reference to its points, or holds it. */
export function pointListOf(value: unknown): string | null {
  const { points, ring } = recordOf(value)
  return pointsIdOf(value) ?? pointsIdOf(points) ?? pointsIdOf(ring)
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

const unitOf = (traced: TracedMap, unitId: string) =>
  traced?.sources.units.find(({ id }) => id === unitId)

/** As the course has it before a change: what has no row is no part of the client's own map. */
export const storedUnit = (course: Course, traced: TracedMap, unitId: string) =>
  unitOf(traced, unitId) ?? course.units.find(({ id }) => id === unitId)

const listOf = (traced: TracedMap, pointsId: string | null) =>
  traced?.sources.pointLists.find(({ id }) => id === pointsId)

const slotOfList = (traced: TracedMap, pointsId: string) =>
  traced?.sources.units.find(({ value }) => pointListOf(value) === pointsId)?.slot

/** A thing is stored under the name that a client's map has for it; one that was drawn, under its unit's. */
export function rowNameOf(traced: TracedMap, unitId: string): string {
  const value = unitOf(traced, unitId)?.value
  const { id, osmRef } = recordOf(value)
  const list = listOf(traced, pointListOf(value))
  return textOf(id) ?? list?.osmSource?.elementRef ?? list?.osmRef ?? textOf(osmRef) ?? unitId
}

/** Outlines and lines are told by their numbers on the map, so a drawn one has a number too. */
export function nameOfAdded({ slot, unitId, value }: Extract<RowEdit, { op: 'add' }>): string {
  const table = tableOfSlot(slot)
  return !table || table === 'units' || slotPointOf(slot, value) ? unitId : `way/${wayOf(unitId)}`
}

/** The outline's id once the course is read with it. */
export function outlineIdOf(courseId: string, edit: Extract<RowEdit, { op: 'add' }>): string {
  const osmRef = nameOfAdded(edit)
  const key = pointListKey({
    points: [],
    ...(slotSurfaceKind(edit.slot, edit.value)
      ? { shape: { shapeId: edit.unitId, ring: 0 } }
      : edit.slot === 'parkingTiers'
        ? { osmRef }
        : { osmSource: { elementRef: osmRef, memberRef: osmRef, memberRole: 'whole' } }),
  })
  return stableIdText(courseId, `pts|${key}`, 0)
}

function wayOf(unitId: string): number {
  const [high, low] = cyrb128(unitId)
  return (high % 2 ** 20) * 2 ** 32 + low + 1
}

const roadsOf = (course: Course) => rowsOf(course, 'roads') as readonly OsmElement[]

export function editedBridges(changes: readonly DraftChange[], traced: TracedMap) {
  return (traced?.sources.units ?? []).flatMap(({ id, slot, value }) => {
    const outline = slot === 'osmCtx.bridges' && listOf(traced, pointListOf(value))
    if (!outline) return []
    const edits = changes.filter((change): change is BridgeEdit =>
      change.op === 'points'
        ? change.pointsId === outline.id
        : (change.op === 'unit' || change.op === 'remove') && change.unitId === id,
    )
    return edits.length > 0 ? [{ outline, edits }] : []
  })
}

/** Clients know a bridge by its outline alone; it is kept in the row of its road. */
export function changeBridges(course: Course, changes: readonly DraftChange[], traced: TracedMap) {
  const before = roadsOf(course)
  for (const { outline, edits } of editedBridges(changes, traced)) {
    const { frame } = traced!
    const found = findBridge(before, outline.points, frame)
    if (!found) continue
    const { place } = found
    let { span } = found
    const isGone = edits.some(({ op }) => op === 'remove')
    for (const edit of edits) {
      const bridge = edit.op === 'points' ? edit.pointsId : edit.unitId
      course.formerRows.push({ table: 'roads', place, row: before[place]!, bridge })
      // The road under a bridge that goes stays where it was.
      if (isGone && edit.op !== 'remove') continue
      const roads = roadsOf(course)
      const edited = withBridgeEdit(roads[place]!, span, edit, frame)
      span = edited.span
      setRows(course, 'roads', roads.with(place, edited.road))
    }
  }
}

export function applyMapEdit(course: Course, edit: RowEdit, traced: TracedMap) {
  switch (edit.op) {
    case 'add':
      addRow(course, edit)
      break
    case 'unit':
      changeUnit(course, edit, traced)
      break
    case 'points':
      reshapeRow(course, edit, traced)
      break
    case 'remove':
      removeRow(course, edit.unitId, traced)
  }
}

function addRow(course: Course, edit: Extract<RowEdit, { op: 'add' }>) {
  const { slot, value, unitId: id, pointLists, lonLat } = edit
  const table = tableOfSlot(slot)
  if (!table) return
  const add = (row: StoredRow) => setRows(course, table, [...rowsOf(course, table), row])
  if (table === 'units') {
    add({ id, slot, value })
    return
  }
  if (!lonLat) return
  const point = slotPointOf(slot, value)
  if (point) {
    const [lon, lat] = point
    add({ type: 'node', id, lon, lat, tags: recordOf(value).tags as OsmTags })
    return
  }
  const list = pointLists.find(one => one.id === pointListOf(value))
  if (!list) return
  const points = rowTables.get(slot)?.geometry === 'line' ? list.points : closeRing(list.points)
  add({
    type: 'way',
    id: wayOf(id),
    geometry: positionsOf(points),
    tags: withCurveTag(
      { ...tagsOf(slot, value), ...shoreTags(list.water, points) },
      [],
      points,
      list.curve,
    ),
  })
}

function changeUnit(
  course: Course,
  { unitId, value, row }: Extract<RowEdit, { op: 'unit' }>,
  traced: TracedMap,
) {
  const own = course.units.find(({ id }) => id === unitId)
  if (own) {
    replaceRow(course, unitId, { ...own, value }, 'units')
    return
  }
  const unit = unitOf(traced, unitId)
  const slot = unit?.slot ?? (row?.table === 'landmarks' ? 'osmCtx.landmarks' : undefined)
  const table = tableOfSlot(slot)
  if (!slot || !table) return
  const shown = recordOf(recordOf(unit?.value).tags)
  const sent = recordOf(recordOf(value).tags)
  const isSame = ([key]: [string, unknown]) => shown[key] === sent[key]
  const change = (element: OsmElement): OsmElement => {
    // What the client has not changed stays, as the bridges of a road.
    const kept = Object.entries(element.tags ?? {}).filter(isSame)
    const changed = Object.entries(sent).filter(one => !isSame(one))
    const point = slotPointOf(slot, value)
    const at = point && { lon: point[0], lat: point[1] }
    // A tower that is mapped by its outline stands in the middle of it.
    const place = at && (element.type === 'way' ? { geometry: [at] } : at)
    const tags = Object.fromEntries([...kept, ...changed]) as OsmTags
    return { ...element, ...place, tags: tagsOf(slot, { ...recordOf(value), tags }, element.tags) }
  }
  changeElement(course, row?.id ?? row?.ref ?? rowNameOf(traced, unitId), change, table)
}

/** Which ring of an element an outline of the client's map is. */
function withRings(element: OsmElement, traced: TracedMap, list: PointList | undefined) {
  const source = list?.osmSource?.memberRef
  const isOne = ({ type, ref }: OsmMember) =>
    `${type}/${ref}` === (source ?? `way/${wayOf(list?.id ?? '')}`)
  const elementRef = list?.osmRef
  if (!elementRef || !element.members || element.members.some(isOne)) {
    return { members: element.members, isOne }
  }
  // Ground with openings is drawn in pieces, and several ways as one ring. Those take the place of
  // every member that is not drawn as it is.
  const { toLonLat } = datumConverter(traced!.frame, 'source')
  const { pointLists } = traced!.sources
  const drawn = pointLists.flatMap(({ osmSource }) =>
    osmSource?.elementRef === elementRef ? osmSource.memberRef : [],
  )
  const rings = pointLists
    .filter(({ osmRef, osmSource }) => !osmSource && osmRef === elementRef)
    .map(({ id, points }): OsmMember => {
      const geometry = positionsOf(closeRing(points.map(toLonLat)))
      const isHole = rowTables.get(slotOfList(traced, id) ?? '')?.geometry === 'hole'
      return { type: 'way', ref: wayOf(id), role: isHole ? 'inner' : 'outer', geometry }
    })
  const others = element.members.filter(({ type, ref }) => drawn.includes(`${type}/${ref}`))
  return { members: [...others, ...rings], isOne }
}

/** For outlines that the client names no row of. */
export function elementOfOutline(traced: TracedMap, pointsId: string): string | undefined {
  const list = listOf(traced, pointsId)
  return list?.osmSource?.elementRef ?? list?.osmRef
}

function reshapeRow(
  course: Course,
  { row, points, curve, lonLat, pointsId }: Extract<RowEdit, { op: 'points' }>,
  traced: TracedMap,
) {
  const list = listOf(traced, pointsId)
  const name = row?.id ?? row?.ref ?? elementOfOutline(traced, pointsId)
  if (!name) return
  // Where a client knows of no row, it sends the course's own metres.
  const frame = alignedFrame(traced?.frame ?? course.frame, course.alignment.shapes)
  const { toLonLat } = datumConverter(frame, 'source')
  const sent = lonLat ? points : points.map(toLonLat)
  const sentCurve = lonLat ? curve : projectCurve(curve, toLonLat)
  const slot = slotOfList(traced, pointsId)
  const change = (element: OsmElement): OsmElement => {
    const { tags = {} } = element
    const { members, isOne } = withRings(element, traced, list)
    const member = members?.find(isOne)
    if (members && !member) return element
    const before = osmPoints((member ?? element).geometry)
    const after = closedLike(before, sent)
    const geometry = positionsOf(after)
    const nodeTags = member ? tags : withRoof(withNodeTags(tags, before, after), before, after)
    const reshaped = {
      ...element,
      ...(member
        ? { members: members!.map(one => (one === member ? { ...one, geometry } : one)) }
        : { geometry }),
      tags: withCurveTag(nodeTags, before, after, sentCurve),
    }
    return overItsBridges(reshaped, element, frame)
  }
  changeElement(course, name, change, tableOfSlot(slot))
}

function removeRow(course: Course, unitId: string, traced: TracedMap) {
  const { slot, value } = unitOf(traced, unitId) ?? {}
  const name = rowNameOf(traced, unitId)
  const table = tableOfSlot(slot)
  const row = findStored(course, name, table && [table])?.row
  if (!row) return
  const list = listOf(traced, pointListOf(value))
  const { members = [], isOne } = 'type' in row ? withRings(row, traced, list) : {}
  const others = members.filter(member => !isOne?.(member))
  // Islands stay when their lake goes: it may have been cut in two.
  const isLeft = ({ role }: OsmMember) => role === 'outer' || table === 'water'
  const isRingAlone = others.length < members.length && others.some(isLeft)
  replaceRow(course, name, isRingAlone ? { ...row, members: others } : null, table)
}

const unmovedDegrees = 1e-9
const placeOf = (point: Point) => point.map(degrees => Math.round(degrees / unmovedDegrees)).join()

/** Shapes share an edge only where their nodes are exactly the same. */
export function closedLike(before: Ring, points: Ring): Ring {
  const wasClosed = before.length > 2 && samePoint(before[0]!, before.at(-1)!)
  const known = new Map(before.map(point => [placeOf(point), point]))
  return (wasClosed ? closeRing(points) : points).map(point => known.get(placeOf(point)) ?? point)
}

const widthsKey = 'teskgolf:widths'

/** What a tag says node by node stays with the nodes. A new one has the shore of the node nearest to it. */
function withNodeTags(tags: OsmTags, before: Ring, after: Ring): OsmTags {
  const isMovedWhole = !after.some(at => before.includes(at))
  const kept = [waterTagKeys.stretches, widthsKey].flatMap(key => {
    const fields = tags[key]?.split(';')
    if (fields?.length !== before.length) return []
    const places = before.map((at, node) => ({ at, field: fields[node]! }))
    const carried =
      key === widthsKey || isMovedWhole
        ? (carryNodeValues(scaled(before), scaled(after), fields) ?? [])
        : after.map(at => nearestPlace(places, at)!.field)
    return [[key, carried.map(field => field ?? '').join(';')]]
  })
  return { ...tags, ...Object.fromEntries(kept) }
}

const roofKey = 'teskgolf:roof_faces'

/** A measured roof has places of its own. */
function withRoof(tags: OsmTags, before: Ring, after: Ring): OsmTags {
  const roof = { points: after, roofFaces: readRoofFaces(tags[roofKey]) }
  const { roofFaces } = broughtAlong({ points: before } as LayoutFeature, roof as LayoutFeature)
  const faces = roofFaces?.map(({ points, heights }) =>
    points.map((point, index) => [...point, heights[index]]),
  )
  return faces ? { ...tags, [roofKey]: JSON.stringify(faces) } : tags
}

/** Nodes are told apart by hundredths. */
const scaled = (ring: Ring) => ring.map(([lon, lat]): Point => [lon * 1e7, lat * 1e7])

const curveKey = 'teskgolf:curve'

function withCurveTag(
  { [curveKey]: text, ...tags }: OsmTags,
  before: Ring,
  after: Ring,
  curve: CurveRecord | null | undefined,
): OsmTags {
  const others = (parseCurveTag(text) ?? []).filter(entry => !curveEntryFits(entry, before))
  const own = curve && { ...curve, at: after[0], n: after.length }
  const entries = [...others, ...(own ? [own] : [])]
  return entries.length > 0 ? { ...tags, [curveKey]: JSON.stringify(entries) } : tags
}

/** The map's words for what a player chose, where its own tags say something else. */
function tagsOf(slot: string, value: unknown, before?: OsmTags): OsmTags {
  const entry = recordOf(value)
  const tags = recordOf(entry.tags) as OsmTags
  const surface = textOf(entry.surface) ?? ''
  switch (slot) {
    case 'osmCtx.houseRings':
      return buildingTags(entry, tags, before)
    case 'osmCtx.roadLines':
      return roadSurfaceOf(tags.highway ?? '', tags) === surface && tags.highway
        ? tags
        : { ...tags, ...roadTags(surface) }
    case 'osmCtx.landcoverRings': {
      if (landcoverOf(tags)?.surface === surface) return tags
      const { landuse, natural, leisure, amenity, surface: _, ...others } = tags
      const kind = landcoverKinds.find(one => one.kind === surface)
      return kind ? { ...others, ...kind.tags } : tags
    }
    case 'osmCtx.infrastructureLines':
      return infrastructureClassOf(tags)?.surface === surface
        ? tags
        : { ...tags, ...(lineTags[surface] ?? { barrier: 'fence' }) }
    case 'osmCtx.waterRings':
    case 'osmCtx.waterwayLines':
      return waterTags(entry, slot === 'osmCtx.waterRings' ? { natural: 'water', ...tags } : tags)
    case 'parkingTiers':
      return entry.ramp ? { ramp: 'yes' } : {}
    default:
      return tags
  }
}

function buildingTags(entry: JsonRecord, { [roofKey]: faces, ...tags }: OsmTags, before?: OsmTags) {
  const { type, mesh, scheme, spacingCm, building, roofFaces } = entry
  const known = recordOf(building) as Partial<BuildingRecord>
  const set = roofTagKeys.filter(key => tags[key] !== undefined && tags[key] !== before?.[key])
  const edited = [...new Set([...(known.edited ?? []), ...set])]
  const record = { id: randomUUID(), ...known, edited, type, mesh, scheme, spacingCm }
  return {
    building: 'yes',
    ...tags,
    ...(roofFaces && faces ? { [roofKey]: faces } : undefined),
    'teskgolf:building': JSON.stringify(record),
  }
}

const highways: OsmTags = {
  motorway: 'motorway',
  boulevard: 'primary',
  street: 'residential',
  service_road: 'service',
  track: 'track',
}

function roadTags(surface: string): OsmTags {
  if (pathSurfaces.includes(surface)) return { highway: 'path', surface }
  if (!stepsSurfaces.includes(surface)) return { highway: highways[surface] ?? 'road' }
  const material = surface.replace(/^steps_?/, '') || 'concrete'
  return { highway: 'steps', material, surface: material }
}

const lineTags: Record<string, OsmTags> = {
  chainlink: { barrier: 'fence', fence_type: 'chain_link' },
  wood: { barrier: 'fence', fence_type: 'wood' },
  picket: { barrier: 'fence', fence_type: 'picket' },
  railing: { barrier: 'fence', fence_type: 'railing' },
  iron: { barrier: 'fence', fence_type: 'metal_bars' },
  guard_rail: { barrier: 'guard_rail' },
  wall: { barrier: 'wall', wall: 'brick' },
  stone_wall: { barrier: 'wall', wall: 'dry_stone' },
  hedge: { barrier: 'hedge' },
  railway: { railway: 'rail' },
  power_line: { power: 'line' },
}

/** Each water is kept under an id of its own, by which its shore can be changed. */
function waterTags({ kind, widthsM }: JsonRecord, tags: OsmTags): OsmTags {
  return {
    [waterTagKeys.id]: randomUUID(),
    [waterTagKeys.hazard]: 'red',
    ...(Array.isArray(widthsM) ? withWidths(tags, widthsM) : tags),
    ...((kind === 'river' || kind === 'stream') && { [waterTagKeys.kind]: kind }),
  }
}

/** The map's own `width` would count more than those of the nodes, so it becomes theirs. */
function withWidths(tags: OsmTags, widthsM: readonly unknown[]): OsmTags {
  const { width: _, [widthsKey]: measured, ...others } = tags
  const mapped = waterwayWidth(tags)
  const fields = measured?.split(';') ?? []
  const widths = widthsM.map((width, node) => width ?? mapped ?? fields[node] ?? '')
  return { ...others, [widthsKey]: widths.join(';') }
}

/** What a water that was copied or split brings along. */
function shoreTags(water: WaterRecord = {}, points: Ring): OsmTags {
  const { hazardType, edgeType, bankType, wallMaterial, kind, stretches = [] } = water
  const fields = points.map(at =>
    (nearestPlace(stretches, at)?.banks ?? [])
      .map(met => met && [met.edge, met.bank].filter(Boolean).join('/'))
      .join('|'),
  )
  const tags = {
    [waterTagKeys.hazard]: hazardType,
    [waterTagKeys.edge]: edgeType,
    [waterTagKeys.bank]: bankType,
    [waterTagKeys.wall]: wallMaterial,
    [waterTagKeys.kind]: kind,
    [waterTagKeys.stretches]: stretches.length > 0 ? fields.join(';') : undefined,
  }
  return Object.fromEntries(Object.entries(tags).filter(([, text]) => text)) as OsmTags
}

const waterFieldKeys = {
  hazardType: waterTagKeys.hazard,
  edgeType: waterTagKeys.edge,
  kind: waterTagKeys.kind,
} as const

const withTag = (course: Course, name: string, key: string, value: string) =>
  changeElement(course, name, one => ({ ...one, tags: { ...one.tags, [key]: value } }))

export const setWaterField = (course: Course, { waterId, field, value }: WaterChange) =>
  withTag(course, waterId, waterFieldKeys[field], value)

export function setWaterStretch(course: Course, change: WaterStretchChange) {
  const { waterId, at, side = 0, edge } = change
  const frame = alignedFrame(course.frame, course.alignment.shapes)
  const { toCanvas } = datumConverter(frame, 'source')
  const row = findStored(course, waterId, ['water'])?.row
  if (!row || !('type' in row)) return
  const geometries = row.members?.map(({ geometry }) => geometry) ?? [row.geometry]
  const points = geometries.flatMap(osmPoints).map(toCanvas)
  const distances = points.map(([x, y]) => Math.hypot(x - at[0], y - at[1]))
  const node = distances.indexOf(Math.min(...distances))
  const known = row.tags?.[waterTagKeys.stretches]?.split(';') ?? []
  const fields = known.length === points.length ? known : points.map(() => '')
  const banks = fields[node]!.split('|')
  const [, bank] = (banks[side] ?? '').split('/')
  while (banks.length < side) banks.push('')
  banks[side] = edge ? edge + (bank ? `/${bank}` : '') : ''
  const text = fields.with(node, banks.join('|')).join(';')
  withTag(course, waterId, waterTagKeys.stretches, text)
}

/** Golf shapes keep their settings in their look. Without a value they have none. */
export function setShapeSetting(course: Course, { row, attribute, value }: ShapeSettingChange) {
  const name = row.id ?? row.ref
  if (!name) return
  const withSetting = (shaping: unknown) => {
    const { [attribute]: _, ...others } = recordOf(shaping)
    return value ? { ...others, [attribute]: value } : others
  }
  const shape = course.golf.find(({ id }) => id === row.id)
  if (shape) {
    const { shaping: known, ...look } = shape.look ?? {}
    const shaping = withSetting(known)
    shape.look = Object.keys(shaping).length > 0 ? { ...look, shaping } : look
  } else if (attribute === 'data-tree-spacing-cm') {
    withTag(course, name, 'teskgolf:tree_spacing_cm', value)
  } else {
    changeElement(course, name, one => {
      const shaping = withSetting(parseJson(one.tags?.['tesk:shaping']))
      return { ...one, tags: { ...one.tags, 'tesk:shaping': JSON.stringify(shaping) } }
    })
  }
}

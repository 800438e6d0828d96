/** Buildings, landmarks and objects that a player placed, moved or changed in the game. */
import { byId } from '../../basics/by-id'
import { buildingMeshes } from '../../catalogs/buildings/building-meshes'
import { buildingMesh, schemesForMesh } from '../../catalogs/buildings/building-models'
import { buildingColourSchemes } from '../../catalogs/buildings/colour-schemes'
import { turnRoof } from '../../catalogs/buildings/roof-tags'
import { isPair, isPlainObject, type JsonRecord } from '../../catalogs/json-value'
import type { OsmTags } from '../../catalogs/osm-element'
import type { DraftChange } from '../../draft/changes/draft-change'
import type { Point } from '../../geometry/point'
import type { PreparedSources, SourceUnit } from '../../sources/document/prepared-sources'
import { pointsIdOf } from '../../sources/document/source-refs'
import { isUuidText } from '../../sources/document/uuid-text'
import {
  customAssetTags,
  libraryObjectTags,
  placementScaleRange,
  placementTags,
} from '../../sources/map/placed-objects'
import {
  landmarksSlot,
  pointSlotDatum,
  projectCurve,
  withCurve,
} from '../../sources/trace/slot-datum'
import { type GameEditContext, mapNotOpen, refuse, type Taken } from './edit-context'
import {
  type GameEdit,
  GameEditError,
  gamePlace,
  gamePlaces,
  neededNumber,
  numberOf,
  placeOf,
  placesOf,
  textOf,
} from './game-edit'

const housesSlot = 'osmCtx.houseRings'

const sameText = (a: unknown, b: string) =>
  typeof a === 'string' && a.length === b.length && a.toLowerCase() === b.toLowerCase()

type House = { id: string; pointsId: string | null; value: JsonRecord }

/** How the game names a building: by its row, else its map element, else the unit that placed it. */
type Subject = Readonly<Record<string, unknown>>

/** Everything that draws the building. */
export function housesOfBuilding(sources: PreparedSources, subject: Subject): House[] {
  const [row, ref, key] = [subject.buildingRow, subject.osmRef, subject.key].map(textOf)
  const lists = byId(sources.pointLists)
  return sources.units.flatMap(({ id, slot, value }) => {
    if (slot !== housesSlot || !isPlainObject(value)) return []
    const pointsId = pointsIdOf(value) ?? pointsIdOf(value.points)
    const isMeant = () => {
      if (row) return isPlainObject(value.building) && sameText(value.building.id, row)
      if (ref) return (lists.get(pointsId ?? '')?.osmRef ?? value.osmRef) === ref
      return !!key && sameText(id, key)
    }
    return isMeant() ? [{ id, pointsId, value }] : []
  })
}

function buildingWords(subject: Subject): string {
  const row = textOf(subject.buildingRow)
  return row
    ? `building ${row}`
    : (textOf(subject.osmRef) ?? `the building placed as ${subject.key}`)
}

/** Throws a `GameEditError` for an edit that can't be taken. */
export function houseModelChanges(sources: PreparedSources, edit: GameEdit): DraftChange[] {
  const [mesh, scheme] = [textOf(edit.mesh), textOf(edit.scheme)]
  const model = buildingMesh(mesh)
  if (mesh && !model) {
    throw new GameEditError('unknown_house_mesh', `No building model is called ${mesh}`)
  }
  if (scheme && !buildingColourSchemes.some(({ name }) => name === scheme)) {
    throw new GameEditError('unknown_house_scheme', `No building colour is called ${scheme}`)
  }
  const houses = housesOfBuilding(sources, edit)
  if (houses.length === 0) {
    throw new GameEditError(
      'house_not_found',
      `The course draws no building from ${buildingWords(edit)}`,
    )
  }
  const changes: DraftChange[] = []
  for (const { id, value } of houses) {
    if (model && value.type && value.type !== model.type) {
      throw new GameEditError(
        'house_mesh_wrong_type',
        `${mesh} is a ${model.type}, and this building is a ${value.type}`,
      )
    }
    if ((value.mesh ?? null) === mesh && (value.scheme ?? null) === scheme) continue
    const styled = Object.entries({ ...value, mesh, scheme }).filter(([, entry]) => entry !== null)
    changes.push({ op: 'unit', unitId: id, value: Object.fromEntries(styled) })
  }
  return changes
}

const mostYawDeg = 3600
const mostAboveGroundM = 100

export function checkPlacement(edit: GameEdit): string | null {
  const { op, key, worldLocation, yawDeg, scale, aboveGroundM } = edit
  if (!isUuidText(key)) return 'That placement has no key'
  // Whatever else a removal says changes nothing.
  if (op === 'remove') return null
  if (!gamePlace(worldLocation)) return 'That placement is nowhere on the course'
  const isAsset = isUuidText(edit.assetId) && /^[\da-f]{64}$/i.test(String(edit.contentHash))
  if (op === 'add' && !textOf(edit.objectType) && !isAsset) {
    return 'That placement names no asset of yours'
  }
  if (Math.abs(numberOf(yawDeg) ?? Number.POSITIVE_INFINITY) > mostYawDeg) {
    return `A turn of ${yawDeg} degrees can't be kept`
  }
  const { min, max } = placementScaleRange
  const size = numberOf(scale) ?? 0
  if (size < min || size > max) return `An asset is ${min}-${max} times its size`
  const isGiven = aboveGroundM !== undefined && aboveGroundM !== null
  if (isGiven && Math.abs(numberOf(aboveGroundM) ?? Number.POSITIVE_INFINITY) > mostAboveGroundM) {
    return 'A placement stands up to 100 m off the ground'
  }
  return null
}

const landmarkUnits = ({ units }: PreparedSources) =>
  units.filter(
    (unit): unit is SourceUnit & { value: JsonRecord } =>
      unit.slot === landmarksSlot && isPlainObject(unit.value),
  )

const tagsOf = ({ tags }: JsonRecord) => (isPlainObject(tags) ? tags : {})

/** The game rounds places: what was only turned or resized there hasn't moved. */
const movedTo = ({ point: from }: JsonRecord, to: Point) =>
  isPair(from) && Math.hypot(to[0] - from[0], to[1] - from[1]) < 0.05 ? from : to

export function placementChanges(edit: GameEdit, context: GameEditContext): Taken {
  const refusal = checkPlacement(edit)
  if (refusal) return refuse(refusal)
  const { sources, frame, projection } = context
  if (!sources || !frame) return mapNotOpen
  const key = edit.key as string
  const unit = landmarkUnits(sources).find(({ value }) => sameText(tagsOf(value).key, key))
  if (edit.op === 'remove') {
    return unit ? [{ op: 'remove', unitId: unit.id }] : refuse(noPlacement)
  }
  const point = gamePlaces(projection, frame).toEditor('ground')(placeOf(edit.worldLocation))
  const placed = {
    key,
    yawDeg: neededNumber(edit.yawDeg),
    scale: neededNumber(edit.scale),
    aboveGroundM: numberOf(edit.aboveGroundM),
  }
  if (edit.op === 'add') {
    if (unit) return refuse('That placement is on the course already')
    const objectType = textOf(edit.objectType)
    const tags = objectType
      ? libraryObjectTags({ ...placed, objectType })
      : customAssetTags({
          ...placed,
          assetId: edit.assetId as string,
          contentHash: edit.contentHash as string,
        })
    const value = { type: objectType ?? 'customAsset', point, tags }
    return [{ op: 'add', unitId: key, slot: landmarksSlot, value, pointLists: [] }]
  }
  if (!unit) return refuse(noPlacement)
  const { aboveGround: _aboveGround, ...tags } = tagsOf(unit.value)
  const value = {
    ...unit.value,
    point: movedTo(unit.value, point),
    tags: { ...tags, ...placementTags(placed) },
  }
  return [{ op: 'unit', unitId: unit.id, value }]
}

const noPlacement = "That placement isn't on the course any more"

/** The id of a placed building's outline follows from its key, so that the game can tell it too. */
export const buildingOutlineId = (key: string) =>
  (
    key.slice(0, 24) +
    key.slice(24).replace(/[\da-f]/gi, digit => (15 - Number.parseInt(digit, 16)).toString(16))
  ).toLowerCase()

export function buildingChanges(edit: GameEdit, context: GameEditContext): Taken {
  const { sources, frame } = context
  if (!sources || !frame) return mapNotOpen
  const toEditor = gamePlaces(context.projection, frame).toEditor('source')
  if (edit.op === 'add') return newBuilding(edit, sources, toEditor)

  const houses = housesOfBuilding(sources, edit)
  if (houses.length === 0) return refuse("That building isn't one of the map's any more")
  if (edit.op === 'remove') return houses.map(({ id }) => ({ op: 'remove', unitId: id }))

  const to = toEditor(placeOf(edit.worldLocation))
  const from = toEditor(placeOf(edit.fromWorldLocation ?? edit.worldLocation))
  const fromYaw = numberOf(edit.fromYawDeg)
  const turnDeg = fromYaw === null ? 0 : neededNumber(edit.yawDeg) - fromYaw
  const turn = (turnDeg * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const move = ([x, y]: Point): Point => {
    const [dx, dy] = [x - from[0], y - from[1]]
    return [to[0] + dx * cos - dy * sin, to[1] + dx * sin + dy * cos]
  }
  const lists = byId(sources.pointLists)
  const outlines = [...new Set(houses.map(({ pointsId }) => pointsId))].flatMap(
    id => lists.get(id ?? '') ?? [],
  )
  if (outlines.length === 0) return refuse('That building has no outline to move')
  const moved = outlines.map(({ id, points, curve }) =>
    withCurve(
      { op: 'points' as const, pointsId: id, points: points.map(move) },
      projectCurve(curve, move),
    ),
  )
  const turned = houses.flatMap(({ id, value }): DraftChange[] => {
    const tags = turnRoof(value.tags as OsmTags | undefined, turnDeg)
    return tags === value.tags ? [] : [{ op: 'unit', unitId: id, value: { ...value, tags } }]
  })
  return [...moved, ...turned]
}

function newBuilding(
  edit: GameEdit,
  sources: PreparedSources,
  toEditor: (place: Point) => Point,
): Taken {
  const model = buildingMeshes.find(({ mesh }) => mesh === edit.mesh)
  if (!model) return refuse(`${edit.mesh || 'That model'} isn't one of the game's buildings`)
  const scheme = textOf(edit.scheme)
  if (scheme && !schemesForMesh(model.mesh).some(({ name }) => name === scheme)) {
    return refuse(`${scheme} isn't a colour that model comes in`)
  }
  const { key, footprint } = edit
  if (!isUuidText(key) || !Array.isArray(footprint) || footprint.length < 3) {
    return refuse('That building has no footprint to draw')
  }
  if (housesOfBuilding(sources, edit).length > 0) {
    return refuse('That building is on the course already')
  }
  const outline = buildingOutlineId(key)
  const value = {
    points: { $pts: outline },
    type: model.type,
    source: 'yes',
    tags: { building: 'yes' },
    mesh: model.mesh,
    ...(scheme && { scheme }),
  }
  const points = placesOf(footprint).map(toEditor)
  return [
    { op: 'add', unitId: key, slot: housesSlot, value, pointLists: [{ id: outline, points }] },
  ]
}

export function landmarkChanges(edit: GameEdit, context: GameEditContext): Taken {
  const { sources, frame } = context
  if (!sources || !frame) return mapNotOpen
  const place = gamePlace(edit.worldLocation)
  const yawDeg = numberOf(edit.yawDeg)
  if (!place || yawDeg === null) return refuse('That landmark is nowhere on the course')
  const unit = findLandmarkUnit(sources, edit)
  if (!unit) return refuse("That landmark isn't one of the map's any more")
  const { id: unitId, slot, value } = unit
  if (edit.op === 'remove') return [{ op: 'remove', unitId }]
  const datum = pointSlotDatum(slot, value) ?? 'source'
  const point = gamePlaces(context.projection, frame).toEditor(datum)(place)
  const tags = { ...tagsOf(value), yaw: String(Math.round(yawDeg * 10) / 10) }
  return [{ op: 'unit', unitId, value: { ...value, point: movedTo(value, point), tags } }]
}

function findLandmarkUnit(sources: PreparedSources, edit: GameEdit) {
  const [row, ref] = [textOf(edit.landmarkRow), textOf(edit.osmRef)]
  const units = landmarkUnits(sources)
  return (
    (row && units.find(({ value }) => sameText(value.id, row))) ||
    (ref && units.find(({ value }) => value.osmRef === ref)) ||
    undefined
  )
}

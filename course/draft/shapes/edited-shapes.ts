/**
 * Turns what a player did to the shapes on the map into edits of the course's sources. A shape is
 * edited through the point list and the units that it was drawn from. One that was grown from
 * others has none: it is refused, or stored as it now is.
 */

import { byId } from '../../basics/by-id'
import { isCartPath } from '../../catalogs/buildings/osm-tags'
import { roofTagsDiffer } from '../../catalogs/buildings/roof-tags'
import { isPlainObject } from '../../catalogs/json-value'
import type { OsmTags } from '../../catalogs/osm-element'
import {
  drawTargetFor,
  golfSlotOfSurface,
  isGroundBandSurface,
  parkingRampTarget,
  parkingTierTarget,
  pathTarget,
  unitGolfSurface,
} from '../../catalogs/surfaces/draw-targets'
import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import { findGroundSetting, isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import { pointsValue, type ShapeTarget } from '../../catalogs/surfaces/layer-kinds'
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import type { LineStretch } from '../../layout/lines/line-stretch'
import { carryNodeValues } from '../../layout/lines/node-widths'
import type { FeatureSource, LayoutDocument, LayoutFeature } from '../../layout/records'
import type {
  CurveRecord,
  PointList,
  PreparedSources,
  SourceEdit,
  SourceUnit,
} from '../../sources/document/document'
import { pointListRefsOf, pointListUsers, pointsIdOf } from '../../sources/document/source-refs'
import { isPlacedObjectTags, libraryObjectOf } from '../../sources/map/placed-objects'
import { sameCanonical } from '../changes/canonical-value'
import { featureGeometry, sameFeatureGeometry } from './feature-geometry'
import { groundSettingsOf } from './ground-settings-of'
import { inheritance } from './inherited'
import { openingEdits } from './openings'
import { isNamedOutline } from './row-edits'
import { setGroundSetting } from './set-ground-setting'
import {
  type AttributeChanges,
  copiedAttributes,
  featureAttributeChanges,
} from './shape-attributes'
import { editedPiece, pieceMessage, wholeStream } from './stream-pieces'

export const grownShapeMessage =
  "That shape is grown from the course's golf until its ground is stored, which the course does as it first opens. Once stored it's a shape of its own to reshape or delete: reopen the course in a little while."

const islandRoles = new Set(['golf-island', 'water-island'])
export const islandMessage =
  "That is an opening in another shape, where the ground under it shows, so it has no type of its own. Draw the ground you'd like there over it."

const rampMessage = 'A car park ramp has four corners. Drag them to reshape it.'

const namelessMessage =
  "The map doesn't say which of its shapes that is, so a change of it would be lost. Draw one of your own there instead."

export type ShapeEditing = {
  /** With the draft's edits. */
  sources: PreparedSources
  layout: LayoutDocument
  newId: () => string
  /** As the course was opened; what comes back to it is stored exactly as it was. */
  base?: { sources: PreparedSources; doc: LayoutDocument }
}

export type ShapeChanges = {
  changes: SourceEdit[]
  /** Why a part of the edit does not go in; the rest does. */
  refusal: string | null
  /** Which unit each shape becomes that was drawn, or is stored as another one from now on. */
  unitOfShape: ReadonlyMap<string, string>
}

type SettingUnit = { id: string; value: GroundSetting }

type StoredKind = 'boundary' | 'parkingTiers'

/** `edited` are all shapes after the edit; those not touched are the same records as before. */
export function editsToDraftChanges(
  editing: ShapeEditing,
  edited: readonly LayoutFeature[],
): ShapeChanges {
  const made = new ShapeEdits(editing, edited).make()
  const { sources, base } = editing
  const openings = openingEdits(base?.sources ?? sources, sources, made.changes)
  return { ...made, changes: [...made.changes, ...openings] }
}

class ShapeEdits {
  readonly #edits: SourceEdit[] = []
  readonly #unitOfShape = new Map<string, string>()
  #refusal: string | null = null
  readonly #units: ReadonlyMap<string, SourceUnit>
  /** Thousands of shapes may be edited at once, and few have settings. */
  readonly #settings: readonly SettingUnit[]
  readonly #opened: ReadonlyMap<string, LayoutFeature> | undefined
  readonly #known: ReadonlyMap<string, LayoutFeature>
  readonly #edited: ReadonlyMap<string, LayoutFeature>
  readonly #storedAsDrawn = new Set<StoredKind>()
  /** Of streams that are drawn in several. */
  readonly #pieces = new Map<string, { unitIds: string[]; pieces: LineStretch[] }>()
  readonly #newBands: SourceEdit[] = []
  readonly #removed = new Set<string>()
  readonly #newSettings: SourceEdit[] = []
  readonly #inherited: ReturnType<typeof inheritance>

  constructor(
    private readonly editing: ShapeEditing,
    edited: readonly LayoutFeature[],
  ) {
    this.#units = byId(editing.sources.units)
    this.#settings = editing.sources.units.flatMap(({ id, slot, value }) =>
      slot === 'groundSettings' && isGroundSetting(value) ? [{ id, value }] : [],
    )
    this.#known = byId(editing.layout.features)
    this.#opened = editing.base && byId(editing.base.doc.features)
    this.#edited = new Map(edited.map(feature => [feature.id, feature]))
    this.#inherited = inheritance(editing.layout, editing.sources, id => this.#edited.has(id))
  }

  make(): ShapeChanges {
    const { sources } = this.editing.layout
    for (const id of this.#known.keys()) if (!this.#edited.has(id)) this.#remove(sources.get(id))
    for (const feature of this.#edited.values()) {
      const before = this.#known.get(feature.id)
      if (!before) this.#add(feature)
      else if (before !== feature) this.#change(before, feature, sources.get(feature.id))
    }
    for (const [pointsId, { unitIds, pieces }] of this.#pieces) {
      const list = this.#listOf(pointsId)
      const stream = list && wholeStream(list, pieces)
      if (stream && 'refusal' in stream) this.#refusal = stream.refusal
      else if (stream) this.#setPoints(pointsId, unitIds, stream.outline)
    }
    if (this.#storedAsDrawn.has('parkingTiers')) this.#storeDerivedShapes('parkingTiers')
    this.#edits.push(...this.#newBands)
    if (this.#storedAsDrawn.has('boundary')) this.#storeDerivedShapes('boundary')
    this.#edits.push(...this.#newSettings)
    return {
      changes: this.#edits.map(edit => this.#asStored(edit)),
      refusal: this.#refusal,
      unitOfShape: this.#unitOfShape,
    }
  }

  #listOf(pointsId: string): PointList | undefined {
    return byId(this.editing.sources.pointLists).get(pointsId)
  }

  #remove(source: FeatureSource | undefined) {
    if (!source?.editable) return
    const { pointsId, unitIds, piece, derived } = source
    if (this.#isNameless(source)) {
      this.#refusal = namelessMessage
    } else if (piece && this.#hasOtherPiece(pointsId)) {
      this.#refusal = pieceMessage
    } else if (derived) {
      this.#editDerived(derived.kind)
    } else {
      this.#removeUnits(unitIds, pointsId)
    }
  }

  /** What was drawn in the draft needs no name: it goes out whole. */
  #isNameless({ pointsId, unitIds }: FeatureSource): boolean {
    const list = pointsId === null ? undefined : this.#listOf(pointsId)
    if (!list || unitIds.some(id => isNamedOutline(list, this.#units.get(id)?.value))) return false
    return this.#storedList(list.id) !== undefined
  }

  #storedList(pointsId: string): PointList | undefined {
    const { base } = this.editing
    return base && byId(base.sources.pointLists).get(pointsId)
  }

  /** The penalty areas along the stream go with it. */
  #hasOtherPiece(pointsId: string | null): boolean {
    return [...this.editing.layout.sources].some(
      ([id, source]) => source.editable && source.pointsId === pointsId && this.#edited.has(id),
    )
  }

  /** With what is set for the shape alone. */
  #removeUnits(unitIds: readonly string[], pointsId: string | null) {
    const settings = pointsId === null ? [] : this.#shapeSettingUnits(pointsId)
    for (const unitId of [...unitIds, ...settings.map(({ id }) => id)]) {
      if (this.#removed.has(unitId)) continue
      this.#removed.add(unitId)
      this.#edits.push({ op: 'remove', unitId })
    }
  }

  #shapeSettingUnits(pointsId: string): SettingUnit[] {
    return this.#settings.filter(({ value }) => value.shape === pointsId)
  }

  /** For shapes without an entry of their own. */
  #editDerived(kind: string) {
    if (kind === 'boundary' || kind === 'parkingTiers') this.#storedAsDrawn.add(kind)
    else this.#refusal = grownShapeMessage
  }

  #change(before: LayoutFeature, after: LayoutFeature, source: FeatureSource | undefined) {
    if (!source?.editable) return
    if (this.#isNameless(source)) {
      this.#refusal = namelessMessage
      return
    }
    if (before.surface !== after.surface) {
      const resurfaced = this.#resurfaceTracedShape(source, before, after)
      if (resurfaced) {
        this.#edits.push(...resurfaced)
        return
      }
      if (islandRoles.has(source.role)) this.#refusal = islandMessage
    }
    if (after.surface === 'out_of_bounds') this.#setBoundaryMode(before, after, source)
    const fields = featureAttributeChanges(source.role, before, after)
    if (fields && this.#setFields(source.unitIds, fields, after) === 'replaced') return
    if (!sameFeatureGeometry(before, after)) this.#reshape(before, after, source)
  }

  /** A shape that becomes another surface moves to the slot of that surface. */
  #resurfaceTracedShape(
    { pointsId, unitIds }: FeatureSource,
    before: LayoutFeature,
    after: LayoutFeature,
  ): SourceEdit[] | null {
    // The pad of a tee goes along with it.
    const units = unitIds
      .map(id => this.#units.get(id))
      .filter(unit => unit?.slot !== 'osmGolf.teePads')
    if (pointsId === null || units.length === 0) return null
    if (!units.every(unit => unit && unitGolfSurface(unit))) return null
    const bands = units.filter(unit => unit?.slot === 'groundBands').length
    if (bands > 0 && bands < units.length) return null
    const { surface } = after
    const isBand = bands > 0
    const golfSlot = golfSlotOfSurface.get(surface)
    const slot: SourceSlot | undefined =
      isGroundBandSurface(surface) && (isBand || !golfSlot) ? 'groundBands' : golfSlot
    if (!slot || units.every(unit => unit?.slot === slot)) return null

    const points = pointsValue(pointsId)
    const value =
      slot === 'groundBands'
        ? { surface, points }
        : slot === 'osmGolf.semiRoughs'
          ? { points }
          : points
    const isReshaped = this.#listOf(pointsId) !== undefined && !sameFeatureGeometry(before, after)
    const settings = before.surface === 'sand' ? this.#shapeSettingUnits(pointsId) : []
    const added = this.#formerUnits(pointsId, surface) ?? [
      { id: this.editing.newId(), slot, value },
    ]
    this.#unitOfShape.set(after.id, added[0]!.id)
    return [
      ...added.map(({ id, slot, value }) => {
        return { op: 'add' as const, unitId: id, slot, value, pointLists: [] }
      }),
      ...(isReshaped ? [{ op: 'points' as const, pointsId, ...featureGeometry(after) }] : []),
      ...unitIds.map(id => ({ op: 'remove' as const, unitId: id })),
      ...settings
        .filter(setting => setting.value.key.startsWith('bunkers.'))
        .map(({ id }) => ({ op: 'remove' as const, unitId: id })),
    ]
  }

  /** As the course has the shape, where it is back at its first kind. */
  #formerUnits(pointsId: string, surface: string): SourceUnit[] | null {
    const units = this.editing.base?.sources.units ?? []
    const users = pointListUsers(units).get(pointsId) ?? []
    const former = users.filter(id => !this.#units.has(id)).map(id => byId(units).get(id)!)
    return former.some(unit => unitGolfSurface(unit) === surface) ? former : null
  }

  #setBoundaryMode(
    before: LayoutFeature,
    after: LayoutFeature,
    { derived, role, pointsId }: FeatureSource,
  ) {
    const isInner = after.outOfBoundsMode === 'inner'
    if (isInner === (before.outOfBoundsMode === 'inner')) return
    if (derived?.kind === 'boundary') {
      this.#storedAsDrawn.add('boundary')
    } else if (role === 'course-boundary' && pointsId !== null) {
      const edits = this.#setting('boundary.mode', isInner ? 'inner' : undefined, pointsId)
      // The map itself says inner, and has to be contradicted.
      const isMapped = !isInner && edits.length === 0
      this.#edits.push(...(isMapped ? this.#setting('boundary.mode', 'outer', pointsId) : edits))
    }
  }

  #setting(key: string, value: GroundSetting['value'] | undefined, shape?: string) {
    return setGroundSetting(this.editing.sources, key, value, this.editing.newId, shape)
  }

  #setFields(
    unitIds: readonly string[],
    fields: AttributeChanges,
    after: LayoutFeature,
  ): 'replaced' | undefined {
    let result: 'replaced' | undefined
    for (const unitId of unitIds) {
      const unit = this.#units.get(unitId)
      if (!unit || !isPlainObject(unit.value)) continue
      const { surface, ...others } = fields
      if (unit.slot === 'osmCtx.roadLines' && surface && isCartPath(after.osmTags)) {
        this.#setPathSurface(unit, surface as string, after)
        if (Object.keys(others).length > 0) this.#mergeIntoUnit(unitId, others)
      } else if (pointsIdOf(unit.value) === null) {
        this.#mergeIntoUnit(unitId, fields)
      } else if (unit.slot === 'osmGolf.pathLines' && typeof fields.surface === 'string') {
        // A cart path is a bare line; only roads say what they are made of.
        this.#edits.push(this.#newShape(pathTarget(fields.surface), after))
        this.#removeUnits([unitId], pointsIdOf(unit.value))
        result = 'replaced'
      }
    }
    return result
  }

  /** Cart paths are built of what the map's tags say, unless a setting says otherwise. */
  #setPathSurface({ value }: SourceUnit, surface: string, { id, pathType }: LayoutFeature) {
    const key = 'paths.surface'
    const [pointsId] = pointListRefsOf(value)
    const { base } = this.editing
    const isAsOpened = this.#opened?.get(id)?.pathType === pathType
    const stored = isAsOpened
      ? findGroundSetting(groundSettingsOf(base!.sources), key, pointsId)?.value
      : surface
    this.#edits.push(...this.#setting(key, stored, pointsId))
  }

  /** One change for each unit, whatever happens to it. */
  #mergeIntoUnit(unitId: string, fields: AttributeChanges) {
    const index = this.#edits.findIndex(edit => edit.op === 'unit' && edit.unitId === unitId)
    const known = this.#edits[index]
    const before = known?.op === 'unit' ? known.value : this.#units.get(unitId)?.value
    const value = Object.fromEntries(
      Object.entries({ ...(before as object), ...fields }).filter(
        ([field, entry]) => entry !== null || !(field in fields),
      ),
    )
    const edit: SourceEdit = { op: 'unit', unitId, value }
    if (known) this.#edits[index] = edit
    else this.#edits.push(edit)
  }

  #reshape(before: LayoutFeature, after: LayoutFeature, source: FeatureSource) {
    const { derived, pointsId, unitIds, piece, pieceNodes } = source
    const { points, curve } = featureGeometry(after)
    if (after.surface === 'parking_ramp' && points.length !== before.points.length) {
      // With any other number it would not be drawn.
      this.#refusal = rampMessage
    } else if (derived) {
      this.#editDerived(derived.kind)
    } else if (pointsId === null) {
      if (unitIds[0] !== undefined) this.#mergeIntoUnit(unitIds[0], { point: points[0] })
    } else if (piece && pieceNodes) {
      const group = this.#pieces.get(pointsId) ?? { unitIds, pieces: [] }
      group.pieces.push(editedPiece(before, after, pieceNodes))
      this.#pieces.set(pointsId, group)
    } else {
      const stored = this.#storedOutline(pointsId, after)
      this.#setPoints(pointsId, unitIds, stored ?? { points, curve })
    }
  }

  /** The outline that the course was opened with, when the shape is back at it. */
  #storedOutline(pointsId: string, after: LayoutFeature) {
    const shape = this.#opened?.get(after.id)
    if (!shape || !sameFeatureGeometry(shape, after)) return undefined
    const list = this.#storedList(pointsId)
    return list && structuredClone({ points: list.points, curve: list.curve })
  }

  #setPoints(
    pointsId: string,
    unitIds: readonly string[],
    { points, curve }: { points: PointList['points']; curve?: CurveRecord },
  ) {
    this.#edits.push({ op: 'points', pointsId, points, ...(curve && { curve }) })
    const before = this.#listOf(pointsId)?.points ?? []
    for (const unitId of unitIds) {
      const { slot, value } = this.#units.get(unitId) ?? {}
      if (slot !== 'osmCtx.waterwayLines' || !isPlainObject(value)) continue
      if (!Array.isArray(value.widthsM)) continue
      const widthsM = carryNodeValues(before, points, value.widthsM) ?? null
      this.#mergeIntoUnit(unitId, { widthsM })
    }
  }

  #add(feature: LayoutFeature) {
    const { surface, renderType, points, osmTags } = feature
    const [point] = points
    if (!point) return
    if (renderType === 'point' && isPlacedObjectTags(osmTags)) {
      const type = libraryObjectOf(osmTags) ?? 'customAsset'
      const value = { type, point: [...point], tags: { ...osmTags } }
      const unitId = this.editing.newId()
      this.#unitOfShape.set(feature.id, unitId)
      this.#edits.push({ op: 'add', unitId, slot: 'osmCtx.landmarks', value, pointLists: [] })
      return
    }
    // The page makes single objects of these.
    if (surface === 'library_object_scatter' || surface === 'library_object_row') return
    const target = drawTargetFor(surface, renderType)
    if (target?.slot !== 'groundBands') {
      if (target) this.#edits.push(this.#newShape(target, feature))
    } else if (points.length >= 3) {
      this.#newBands.push(this.#newShape(target, feature))
    }
  }

  #newShape({ slot, geometry, value }: ShapeTarget, feature: LayoutFeature): SourceEdit {
    const unitId = this.editing.newId()
    const id = this.editing.newId()
    this.#unitOfShape.set(feature.id, unitId)
    const outline = featureGeometry(feature)
    const pointLists = geometry === 'point' ? [] : [{ id, ...outline }]
    const made = value(id, outline.points[0]!)
    for (const [key, set] of this.#inherited.settings(feature)) {
      this.#newSettings.push(...this.#setting(key, set, id))
    }
    return {
      op: 'add',
      unitId,
      slot,
      value: {
        ...(made as object),
        ...copiedAttributes(slot, feature),
        ...this.#inherited.widths(feature),
      },
      pointLists,
    }
  }

  /** From now on these shapes are the player's, and no longer follow the course. */
  #storeDerivedShapes(kind: StoredKind) {
    this.#edits.push(...this.#setting(`${kind}.stored`, true))
    for (const { id } of this.editing.layout.features) {
      const feature = this.#edited.get(id)
      const isOfKind = this.editing.layout.sources.get(id)?.derived?.kind === kind
      if (!isOfKind || !feature || feature.points.length < 3) continue
      const tier = feature.surface === 'parking_ramp' ? parkingRampTarget : parkingTierTarget
      const target = kind === 'boundary' ? drawTargetFor('out_of_bounds')! : tier
      this.#edits.push(this.#newShape(target, feature))
    }
  }

  #asStored(edit: SourceEdit): SourceEdit {
    const stored =
      edit.op === 'unit' && this.editing.base?.sources.units.find(({ id }) => id === edit.unitId)
    if (!stored) return edit
    const { value } = stored
    return sameCanonical(value, keepRoofFaces(value, edit.value)) ? { ...edit, value } : edit
  }
}

/** Roof faces that were dropped for an edit come back when the roof is as it was. */
function keepRoofFaces(stored: unknown, value: unknown): unknown {
  if (!isPlainObject(stored) || !isPlainObject(value)) return value
  if (!stored.roofFaces || value.roofFaces) return value
  const isSameRoof = !roofTagsDiffer(stored.tags as OsmTags, value.tags as OsmTags)
  return isSameRoof ? { ...value, roofFaces: stored.roofFaces } : value
}

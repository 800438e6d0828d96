/** Edits of shapes that have an entry of their own in the sources: they go into its outline and its fields. */
import { byId } from '../../basics/by-id'
import { isCartPath } from '../../catalogs/buildings/osm-tags'
import { isPlainObject } from '../../catalogs/json-value'
import {
  golfSlotOfSurface,
  isGroundBandSurface,
  pathTarget,
  unitGolfSurface,
} from '../../catalogs/surfaces/draw-targets'
import { findGroundSetting } from '../../catalogs/surfaces/ground-settings'
import { pointsValue } from '../../catalogs/surfaces/layer-kinds'
import type { FeatureSource, LayoutFeature } from '../../layout/layout-document'
import { carryNodeValues } from '../../layout/lines/node-widths'
import type {
  PointList,
  PreparedSources,
  SourceUnit,
} from '../../sources/document/prepared-sources'
import { pointListRefsOf, pointListUsers, pointsIdOf } from '../../sources/document/source-refs'
import { featureGeometry, sameFeatureGeometry } from './feature-geometry'
import { groundSettingsOf, groundSettingUnits } from './ground-settings-of'
import { addShapeChanges } from './new-shapes'
import { setGroundSetting } from './set-ground-setting'
import { featureAttributeChanges } from './shape-attributes'
import type { ShapeGesture, ShapeOutcome, TouchedShape } from './shape-gesture'

/**
 * A touched shape without `after` has been taken off. The helpers below take this type, so that
 * they can read `after` without asking again.
 */
type Edited = Required<TouchedShape>

/**
 * The first rule that applies decides. resurfaceTracedShape and pathAsRoad give null where they
 * don't apply; where they do, their answer has to stand alone, because it removes the old units,
 * and field changes to those units would then point at nothing. Otherwise the three lists are
 * joined, and each is empty when its part of the shape is as before.
 */
export function storedShapeChanges(touched: TouchedShape, gesture: ShapeGesture): ShapeOutcome[] {
  const { source, before, after } = touched
  if (!after) return removal(source, gesture)
  const edited = { source, before, after }
  return (
    resurfaceTracedShape(edited, gesture) ??
    pathAsRoad(edited, gesture) ?? [
      ...boundaryMode(edited, gesture),
      ...fieldChanges(edited, gesture),
      ...reshaping(edited, gesture),
    ]
  )
}

/** With what is set for the shape alone. */
export const removal = ({ pointsId, unitIds }: FeatureSource, { sources }: ShapeGesture) =>
  removals([...unitIds, ...settingsOf(pointsId, sources).map(({ id }) => id)])

const removals = (unitIds: readonly string[]) =>
  unitIds.map(unitId => ({ op: 'remove' as const, unitId }))

/**
 * Settings without a shape hold for the whole course. Testing `value.shape` first keeps them out,
 * so removing one shape can't take a course-wide setting along.
 */
const settingsOf = (pointsId: string | null, { units }: PreparedSources) =>
  groundSettingUnits(units).filter(({ value }) => value.shape && value.shape === pointsId)

/** A shape that becomes another surface moves to the slot of that surface. */
function resurfaceTracedShape(
  { source: { pointsId, unitIds }, before, after }: Edited,
  gesture: ShapeGesture,
): ShapeOutcome[] | null {
  const { sources, newId } = gesture
  // The pad of a tee goes along with it.
  const units = unitIds
    .map(id => byId(sources.units).get(id))
    .filter(unit => unit?.slot !== 'osmGolf.teePads')
  const { surface } = after
  // With a tee pad alone, or without an outline in the point lists, there is nothing that could
  // move to another slot.
  if (surface === before.surface || pointsId === null || units.length === 0) return null
  // An id that has no unit in the sources gives undefined here, and that also ends the move.
  if (!units.every(unit => unit && unitGolfSurface(unit))) return null
  const bands = units.filter(unit => unit?.slot === 'groundBands').length
  // Either all of the units are ground bands or none is. One band among two units, for example,
  // gives null, and the shape is left to the ordinary field changes.
  if (bands > 0 && bands < units.length) return null
  const golfSlot = golfSlotOfSurface.get(surface)
  // Some surfaces may fit both a band and a golf slot. A shape that is a band already stays one;
  // any other goes to the golf slot if there is one, and becomes a band only if there is none.
  const isBand = isGroundBandSurface(surface) && (bands > 0 || !golfSlot)
  const slot = isBand ? 'groundBands' : golfSlot
  // When all units are in the target slot already, only a field differs, and fieldChanges sees to
  // that.
  if (!slot || units.every(unit => unit?.slot === slot)) return null

  const points = pointsValue(pointsId)
  // The slots hold different forms: a band names its surface beside the points, a semi-rough wraps
  // the points in an object, and the others hold the bare reference. All refer to the same point
  // list, so the outline isn't copied.
  const value = isBand ? { surface, points } : surface === 'semi_rough' ? { points } : points
  // Former units come back under their old ids, so that withoutDetours can fold the removal and
  // the addition into one edit. `added` is never empty, since formerUnits gives null and not an
  // empty list; the `becomes` entry below relies on that.
  const added = formerUnits(pointsId, surface, gesture) ?? [{ id: newId(), slot, value }]
  const ofBunker = before.surface === 'sand' ? settingsOf(pointsId, sources) : []
  // Settings for bunkers mean nothing on another surface, so they go when sand is left. Other
  // settings of the shape stay, as its points id is still the same.
  const gone = ofBunker.filter(setting => setting.value.key.startsWith('bunkers.'))
  // The move itself leaves the outline alone, so a `points` change is added only if the shape was
  // also redrawn and its list is in the sources.
  const isReshaped = byId(sources.pointLists).has(pointsId) && !sameFeatureGeometry(before, after)
  return [
    { op: 'becomes', shapeId: after.id, unitId: added[0]!.id },
    ...added.map(({ id: unitId, ...unit }) => ({
      op: 'add' as const,
      unitId,
      ...unit,
      pointLists: [],
    })),
    ...(isReshaped ? [{ op: 'points' as const, pointsId, ...featureGeometry(after) }] : []),
    ...removals([...unitIds, ...gone.map(({ id }) => id)]),
  ]
}

/** As the course has the shape, where it is back at its first kind. */
function formerUnits(
  pointsId: string,
  surface: string,
  { sources, base }: ShapeGesture,
): SourceUnit[] | null {
  const units = base?.sources.units ?? []
  const users = pointListUsers(units).get(pointsId) ?? []
  // Units that are still in the sources are passed over, because adding them again would repeat an
  // id.
  const former = users.flatMap(id => (byId(sources.units).has(id) ? [] : byId(units).get(id)!))
  // One unit of the wanted surface is enough, and then the whole group comes back with it.
  return former.some(unit => unitGolfSurface(unit) === surface) ? former : null
}

/** A cart path is a bare line; only roads say what they are made of. */
function pathAsRoad({ source, before, after }: Edited, gesture: ShapeGesture) {
  const { units } = gesture.sources
  const isPath = source.unitIds.some(id => byId(units).get(id)?.slot === 'osmGolf.pathLines')
  const surface = featureAttributeChanges(source.role, before, after)?.surface
  // Without a surface among the changed attributes the path stays a bare line, and the caller goes
  // on to the ordinary changes.
  if (!isPath || typeof surface !== 'string') return null
  return [...addShapeChanges(pathTarget(surface), after, gesture), ...removal(source, gesture)]
}

function boundaryMode(
  { source: { role, pointsId }, before, after }: Edited,
  { sources, newId }: ShapeGesture,
): ShapeOutcome[] {
  const isInner = after.outOfBoundsMode === 'inner'
  // Only 'inner' counts as a mode of its own. A change from undefined to 'outer' is therefore no
  // change.
  if (role !== 'course-boundary' || isInner === (before.outOfBoundsMode === 'inner')) return []
  const set = (mode?: string) => setGroundSetting(sources, 'boundary.mode', mode, newId, pointsId)
  if (isInner) return set('inner')
  // Leaving inner mode first tries to drop the stored setting. An empty result means that there
  // was none to drop.
  const cleared = set()
  // The map itself says inner, and has to be contradicted.
  return cleared.length > 0 ? cleared : set('outer')
}

function fieldChanges({ source, before, after }: Edited, gesture: ShapeGesture): ShapeOutcome[] {
  const fields = featureAttributeChanges(source.role, before, after)
  const units = byId(gesture.sources.units)
  return source.unitIds.flatMap((unitId): ShapeOutcome[] => {
    const { slot, value } = units.get(unitId) ?? {}
    // A value that is itself a reference to points has no fields to set. Its shape changes through
    // the outline or by moving to another slot.
    if (!fields || !isPlainObject(value) || pointsIdOf(value) !== null) return []
    const isPath = slot === 'osmCtx.roadLines' && isCartPath(after.osmTags)
    return isPath
      ? pathSurface(value, fields.surface as string, after, gesture)
      : [{ op: 'fields', unitId, fields }]
  })
}

/** Cart paths are built of what the map's tags say, unless a setting says otherwise. */
function pathSurface(
  value: object,
  surface: string,
  { id, pathType }: LayoutFeature,
  { sources, base, newId }: ShapeGesture,
) {
  const key = 'paths.surface'
  const [pointsId] = pointListRefsOf(value)
  // Once the path type is back at what the course was opened with, the setting of that time is put
  // back. If there was none, `stored` is undefined, which clears the setting instead of writing
  // out what the tags say already.
  const isAsOpened = base && byId(base.doc.features).get(id)?.pathType === pathType
  const stored = isAsOpened
    ? findGroundSetting(groundSettingsOf(base.sources), key, pointsId)?.value
    : surface
  return setGroundSetting(sources, key, stored, newId, pointsId)
}

function reshaping({ source, before, after }: Edited, gesture: ShapeGesture): ShapeOutcome[] {
  const { pointsId, unitIds } = source
  if (sameFeatureGeometry(before, after)) return []
  if (pointsId !== null) {
    // A shape without a points id is a single point held in its unit, so the code after this
    // branch writes only the first point, and only to the first unit.
    return outlineChanges(
      source,
      storedOutline(pointsId, after, gesture) ?? featureGeometry(after),
      gesture,
    )
  }
  const [unitId] = unitIds
  return unitId === undefined ? [] : [{ op: 'fields', unitId, fields: { point: after.points[0] } }]
}

/** The outline that the course was opened with, when the shape is back at it. */
function storedOutline(pointsId: string, after: LayoutFeature, { base }: ShapeGesture) {
  // Giving back the stored list itself, and not the geometry drawn from it, lets samePoints
  // recognise the outline as unchanged.
  const shape = base && byId(base.doc.features).get(after.id)
  if (!shape || !sameFeatureGeometry(shape, after)) return undefined
  return byId(base.sources.pointLists).get(pointsId)
}

/** Streams take along what was set at their nodes. */
export function outlineChanges(
  { pointsId, unitIds }: FeatureSource,
  { points, curve }: Pick<PointList, 'points' | 'curve'>,
  { sources }: ShapeGesture,
): ShapeOutcome[] {
  // `pointsId` has to be set by the caller. The old points are read here because the node values
  // are carried over by comparing old nodes with new ones.
  const before = byId(sources.pointLists).get(pointsId!)?.points ?? []
  return [
    { op: 'points', pointsId: pointsId!, points, ...(curve && { curve }) },
    ...unitIds.flatMap((unitId): ShapeOutcome[] => {
      const { slot, value } = byId(sources.units).get(unitId) ?? {}
      if (slot !== 'osmCtx.waterwayLines' || !isPlainObject(value)) return []
      // A stream without widths per node has nothing to carry, so its unit gets no change.
      if (!Array.isArray(value.widthsM)) return []
      // When no widths can be carried over, null is written, so that the old array doesn't stay
      // behind with a length that no longer fits the nodes.
      const widthsM = carryNodeValues(before, points, value.widthsM) ?? null
      return [{ op: 'fields', unitId, fields: { widthsM } }]
    }),
  ]
}

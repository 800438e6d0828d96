/** Stores shapes that were drawn, copied or split off, with what they take over from those that they were made of. */
import { byId } from '../../basics/by-id'
import { isPlainObject } from '../../catalogs/json-value'
import { drawTargetFor } from '../../catalogs/surfaces/draw-targets'
import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { ShapeTarget } from '../../catalogs/surfaces/layer-kinds'
import type { LayoutFeature } from '../../layout/layout-document'
import { carryNodeValues } from '../../layout/lines/node-widths'
import { withShoreMoved } from '../../sources/document/apply-source-edits'
import { isPlacedObjectTags, libraryObjectOf } from '../../sources/map/placed-objects'
import { withoutRow } from '../../sources/map/water-tags'
import { featureGeometry } from './feature-geometry'
import { ownName, ownSettings } from './own-settings'
import { setGroundSetting } from './set-ground-setting'
import { copiedAttributes } from './shape-attributes'
import type { ShapeGesture, ShapeOutcome } from './shape-gesture'
import { featureSourceKey } from './shape-keys'

/** The page makes single objects of these. */
const objectGroups = new Set(['library_object_scatter', 'library_object_row'])

export function newShapeChanges(shape: LayoutFeature, gesture: ShapeGesture): ShapeOutcome[] {
  const { id: shapeId, surface, renderType, points, osmTags } = shape
  const [point] = points
  if (!point || objectGroups.has(surface)) return []
  if (renderType === 'point' && isPlacedObjectTags(osmTags)) {
    const value = {
      type: libraryObjectOf(osmTags) ?? 'customAsset',
      point: [...point],
      tags: { ...osmTags },
    }
    const unitId = gesture.newId()
    return [
      { op: 'becomes', shapeId, unitId },
      { op: 'add', unitId, slot: 'osmCtx.landmarks', value, pointLists: [] },
    ]
  }
  const target = drawTargetFor(surface, renderType)
  const isTooShort = target?.slot === 'groundBands' && points.length < 3
  return target && !isTooShort ? addShapeChanges(target, shape, gesture) : []
}

export function addShapeChanges(
  { slot, geometry, value }: ShapeTarget,
  shape: LayoutFeature,
  gesture: ShapeGesture,
): ShapeOutcome[] {
  const { sources, newId } = gesture
  const [unitId, id] = [newId(), newId()]
  const outline = featureGeometry(shape)
  const made = value(id, outline.points[0]!) as object
  const isHeir = !!shape.madeOf?.some(from => isHeirOf(shape, from, gesture))
  const own = { ...copiedAttributes(slot, shape, isHeir), ...inheritedWidths(shape, gesture) }
  return [
    { op: 'becomes', shapeId: shape.id, unitId },
    {
      op: 'add',
      unitId,
      slot,
      value: { ...made, ...own },
      pointLists:
        geometry === 'point' ? [] : [{ id, ...outline, ...inheritedWater(shape, gesture) }],
    },
    ...[...inheritedSettings(shape, gesture)].flatMap(([key, set]) =>
      setGroundSetting(sources, key, set, newId, id),
    ),
  ]
}

/** What a player set at the nodes of a stream. */
function inheritedWidths(
  { madeOf: [first = ''] = [] }: LayoutFeature,
  { sources, layout }: ShapeGesture,
) {
  const { pointsId, unitIds } = layout.sources.get(first) ?? {}
  const value = byId(sources.units).get(unitIds?.[0] ?? '')?.value
  const list = byId(sources.pointLists).get(pointsId ?? '')
  if (!list || !isPlainObject(value) || !Array.isArray(value.widthsM)) return {}
  const { points } = byId(layout.features).get(first)!
  const widthsM = carryNodeValues(list.points, points, value.widthsM)
  return widthsM ? { widthsM } : {}
}

/** The shore and the penalty area of the water that it was made of. Of several, each hands on what was set along it. */
function inheritedWater(shape: LayoutFeature, { sources, layout }: ShapeGesture) {
  const lists = byId(sources.pointLists)
  const waters = (shape.madeOf ?? []).flatMap(
    from => lists.get(layout.sources.get(from)?.pointsId ?? '') ?? [],
  )
  const [first] = waters
  if (!first?.water) return undefined
  const stretches = waters.flatMap(
    ({ water, points }) => water?.stretches ?? points.map(at => ({ at, banks: [] })),
  )
  const hasOwn = waters.some(({ water }) => water?.stretches)
  const water = { ...first.water, ...(hasOwn && { stretches }) }
  const before = waters.flatMap(({ points }) => points)
  return { water: withoutRow(withShoreMoved(water, before, shape.points)) }
}

/** The first of those made of a shape that is gone has what only one can have, such as its name. */
const isHeirOf = (shape: LayoutFeature, from: string, { shapes }: ShapeGesture) =>
  !shapes.has(from) && shape === [...shapes.values()].find(one => one.madeOf?.includes(from))

/**
 * What was set for a shape also holds for those made of it. Of several shapes, the first that has any hands them
 * on.
 */
function inheritedSettings(shape: LayoutFeature, gesture: ShapeGesture) {
  const { sources, layout } = gesture
  const { id, madeOf = [id], surface, outOfBoundsMode, osmTags, pathType } = shape
  const alike = madeOf.filter(
    from =>
      featureSourceKey(layout, from) !== undefined &&
      byId(layout.features).get(from)?.surface === surface,
  )
  const settings = alike.map(from => ownSettings(sources, featureSourceKey(layout, from)!))
  const values = new Map<string, GroundSetting['value']>(settings.find(({ size }) => size > 0))
  if (outOfBoundsMode === 'inner') values.set('boundary.mode', 'inner')
  // A drawn path is built of what most are.
  if (alike.length > 0 && osmTags?.surface && pathType) values.set('paths.surface', pathType)
  const named = alike.find(
    from => ownName(layout, sources, from) && (from === id || isHeirOf(shape, from, gesture)),
  )
  if (named) values.set('shape.name', ownName(layout, sources, named)!)
  return values
}

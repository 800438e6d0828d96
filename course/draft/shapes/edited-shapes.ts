/**
 * Turns what a player did to the shapes on the map into edits of the course's sources. Each kind of shape has
 * rules of its own; what they answer for one gesture is put together here.
 */
import { byId } from '../../basics/by-id'
import { roofTagsDiffer } from '../../catalogs/buildings/roof-tags'
import { isPlainObject } from '../../catalogs/json-value'
import type { OsmTags } from '../../catalogs/osm-element'
import { isGroundBandSurface } from '../../catalogs/surfaces/draw-targets'
import type { LayoutFeature } from '../../layout/layout-document'
import type { SourceEdit } from '../../sources/document/prepared-sources'
import { sameCanonical } from '../changes/canonical-value'
import { derivedShapeChanges } from './derived-shapes'
import { newShapeChanges } from './new-shapes'
import { openingEdits } from './openings'
import { isNamedOutline } from './row-edits'
import type { AttributeChanges } from './shape-attributes'
import { refuse, type ShapeEditing, type ShapeOutcome, type TouchedShape } from './shape-gesture'
import { storedShapeChanges } from './stored-shapes'
import { streamPieceChanges } from './stream-pieces'

const islandRoles = new Set(['golf-island', 'water-island'])
export const islandMessage =
  "That is an opening in another shape, where the ground under it shows, so it has no type of its own. Draw the ground you'd like there over it."

const rampMessage = 'A car park ramp has four corners. Drag them to reshape it.'

const namelessMessage =
  "The map doesn't say which of its shapes that is, so a change of it would be lost. Draw one of your own there instead."

export type ShapeChanges = {
  changes: SourceEdit[]
  /** Why a part of the edit does not go in; the rest does. */
  refusal: string | null
  /** Which unit each shape becomes that was drawn, or is stored as another one from now on. */
  unitOfShape: ReadonlyMap<string, string>
}

/** `shapes` are all of them after the edit; those not touched are the same records as before. */
export function editsToDraftChanges(
  editing: ShapeEditing,
  shapes: readonly LayoutFeature[],
): ShapeChanges {
  const { sources, layout, base } = editing
  const gesture = { ...editing, shapes: byId(shapes) }
  const touched = layout.features.flatMap((before): TouchedShape[] => {
    const after = gesture.shapes.get(before.id)
    const source = layout.sources.get(before.id)
    return after !== before && source?.editable ? [{ source, before, after }] : []
  })
  const free = touched.filter(shape => !refusalOf(shape, editing))
  const own = free.filter(({ source }) => !source.piece && !source.derived)
  const known = byId(layout.features)
  const drawn = shapes.filter(({ id }) => !known.has(id))
  const isGround = ({ surface }: LayoutFeature) => Number(isGroundBandSurface(surface))
  const outcomes = [
    ...touched.flatMap(shape => refusalOf(shape, editing) ?? []),
    ...own.flatMap(shape => storedShapeChanges(shape, gesture)),
    ...streamPieceChanges(free, gesture),
    ...derivedShapeChanges(free, gesture),
    ...drawn
      .toSorted((a, b) => isGround(a) - isGround(b))
      .flatMap(shape => newShapeChanges(shape, gesture)),
  ]
  const changes = sourceEdits(outcomes, editing)
  return {
    changes: [...changes, ...openingEdits(base?.sources ?? sources, sources, changes)],
    refusal: outcomes.findLast(outcome => outcome.op === 'refuse')?.reason ?? null,
    unitOfShape: new Map(
      outcomes.flatMap(one => (one.op === 'becomes' ? [[one.shapeId, one.unitId]] : [])),
    ),
  }
}

function refusalOf({ source, before, after }: TouchedShape, editing: ShapeEditing) {
  if (isNameless(source, editing)) return refuse(namelessMessage)
  if (!after) return null
  const isRetyped = after.surface !== before.surface
  if (isRetyped && islandRoles.has(source.role)) return refuse(islandMessage)
  // With any other number it would not be drawn.
  const isRamp = after.surface === 'parking_ramp'
  return isRamp && after.points.length !== before.points.length ? refuse(rampMessage) : null
}

/** What was drawn in the draft needs no name: it goes out whole. */
function isNameless(
  { pointsId, unitIds }: TouchedShape['source'],
  { sources, base }: ShapeEditing,
): boolean {
  const list = byId(sources.pointLists).get(pointsId ?? '')
  if (!list || !base || !byId(base.sources.pointLists).has(list.id)) return false
  return !unitIds.some(id => isNamedOutline(list, byId(sources.units).get(id)?.value))
}

/** Each unit is removed once, and changed once, whatever happens to it. */
function sourceEdits(outcomes: readonly ShapeOutcome[], { sources, base }: ShapeEditing) {
  const edits = new Map<unknown, SourceEdit>()
  const fieldsOf = new Map<string, AttributeChanges>()
  for (const outcome of outcomes) {
    if (outcome.op === 'refuse' || outcome.op === 'becomes') continue
    if (outcome.op === 'fields') {
      const { unitId, fields } = outcome
      fieldsOf.set(unitId, { ...fieldsOf.get(unitId), ...fields })
    } else edits.set(outcome.op === 'remove' ? outcome.unitId : outcome, outcome)
  }
  const changed = [...fieldsOf].map(([unitId, fields]): SourceEdit => {
    const before = byId(sources.units).get(unitId)?.value as object
    const value = Object.fromEntries(
      Object.entries({ ...before, ...fields }).filter(
        ([field, entry]) => entry !== null || !(field in fields),
      ),
    )
    const stored = base && byId(base.sources.units).get(unitId)?.value
    const isStored = stored && sameCanonical(stored, keepRoofFaces(stored, value))
    return { op: 'unit', unitId, value: isStored ? stored : value }
  })
  return [...edits.values(), ...changed]
}

/** Roof faces that were dropped for an edit come back when the roof is as it was. */
function keepRoofFaces(stored: unknown, value: Record<string, unknown>): unknown {
  if (!isPlainObject(stored) || !stored.roofFaces || value.roofFaces) return value
  const isSameRoof = !roofTagsDiffer(stored.tags as OsmTags, value.tags as OsmTags)
  return isSameRoof ? { ...value, roofFaces: stored.roofFaces } : value
}

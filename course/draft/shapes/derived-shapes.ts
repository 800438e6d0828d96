/**
 * Edits of shapes that the course grows from others. Out-of-bounds lines and the tiers of car parks are stored as
 * they are drawn, and then belong to the player; all others can't be edited before they are stored.
 */
import {
  drawTargetFor,
  parkingRampTarget,
  parkingTierTarget,
} from '../../catalogs/surfaces/draw-targets'
import { sameFeatureGeometry } from './feature-geometry'
import { addShapeChanges } from './new-shapes'
import { setGroundSetting } from './set-ground-setting'
import { refuse, type ShapeGesture, type ShapeOutcome, type TouchedShape } from './shape-gesture'

export const grownShapeMessage =
  "That shape is grown from the course's golf until its ground is stored, which the course does as it first opens. Once stored it's a shape of its own to reshape or delete: reopen the course in a little while."

export function derivedShapeChanges(
  touched: readonly TouchedShape[],
  gesture: ShapeGesture,
): ShapeOutcome[] {
  const kinds = touched.flatMap(shape =>
    isEdited(shape) ? (shape.source.derived?.kind ?? []) : [],
  )
  return [...new Set(kinds)].flatMap(kind =>
    kind === 'boundary' || kind === 'parkingTiers'
      ? storeDerivedShapes(kind, gesture)
      : refuse(grownShapeMessage),
  )
}

/** Its visibility alone is nobody's edit. */
const isEdited = ({ before, after }: TouchedShape) =>
  !after ||
  before.surface !== after.surface ||
  before.outOfBoundsMode !== after.outOfBoundsMode ||
  !sameFeatureGeometry(before, after)

function storeDerivedShapes(
  kind: 'boundary' | 'parkingTiers',
  gesture: ShapeGesture,
): ShapeOutcome[] {
  const { sources, layout, shapes, newId } = gesture
  const drawn = layout.features.flatMap(({ id }) => {
    const shape = shapes.get(id)
    const isOfKind = layout.sources.get(id)?.derived?.kind === kind
    return isOfKind && shape && shape.points.length >= 3 ? shape : []
  })
  const targetOf = (surface: string) => {
    if (kind === 'boundary') return drawTargetFor('out_of_bounds')!
    return surface === 'parking_ramp' ? parkingRampTarget : parkingTierTarget
  }
  return [
    ...setGroundSetting(sources, `${kind}.stored`, true, newId),
    ...drawn.flatMap(shape => addShapeChanges(targetOf(shape.surface), shape, gesture)),
  ]
}

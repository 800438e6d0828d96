/** Picks from the edits made on the map those that the step may make. */
import { drawTargetFor } from '../../../course/catalogs/surfaces/draw-targets'
import { editsToDraftChanges, type ShapeChanges } from '../../../course/draft/shapes/edited-shapes'
import { sameFeatureGeometry } from '../../../course/draft/shapes/feature-geometry'
import type { ShapeEditing } from '../../../course/draft/shapes/shape-gesture'
import { buildStepGroups } from '../../../course/draft/steps/step-groups'
import { type GuideStep, stepLayerKinds } from '../../../course/draft/steps/studio-steps'
import { expandLibraryObject, type ObjectBrush } from '../../../course/layout/lay-library-objects'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import { isPlacedObjectTags } from '../../../course/sources/map/placed-objects'
import { toBezierFeature } from '../../editor/bezier/to-bezier-feature'
import { sampledOutline } from '../../editor/canvas/shape-outline'
import type { FeatureEdits } from '../../editor/editor-inputs'
import { stepFeatureIds } from './map-step-document'

export type Editing = Omit<ShapeEditing, 'newId'> & {
  steps: readonly GuideStep[]
  step: GuideStep
  brush: ObjectBrush
  /** Those that the step edits. New ones can be drawn wherever trees are shown. */
  treeAreas: readonly LayoutFeature[]
  /** What the shapes drawn before have become. */
  drawnUnits: ReadonlyMap<string, string>
}

type SortedGesture = ShapeChanges & {
  treeAreas: { drawn: LayoutFeature[]; changed: LayoutFeature[]; removed: string[] }
}

/** A copy, or a part of a shape, is stored as if it had been drawn. */
const isDrawable = ({ surface, renderType, osmTags }: LayoutFeature) =>
  surface === 'trees' || isPlacedObjectTags(osmTags) || !!drawTargetFor(surface, renderType)

export const copyBlockReason = (shapes: readonly LayoutFeature[]) =>
  shapes.every(isDrawable) ? null : 'Only what can be drawn here can be copied, split or merged.'

/** Tells what one gesture means: for the shapes of the course, and for its tree areas. */
export function sortGesture(featureEdits: FeatureEdits, editing: Editing): SortedGesture {
  const { layout, steps, step, brush, treeAreas, drawnUnits, base } = editing
  const edits = withCourseIds(featureEdits, layout, drawnUnits)
  const shapes = editsToDraftChanges(
    { ...editing, newId: () => crypto.randomUUID() },
    shapesAfterEdit(layout, edits, { steps, step }, brush, base?.doc.features),
  )
  return {
    ...shapes,
    refusal: shapes.refusal ?? copyBlockReason(edits.added) ?? lateReason(edits, layout, treeAreas),
    treeAreas: treeAreaEdits(edits, treeAreas),
  }
}

/** A submit, say, gives shapes other names, and one may be read while the player drags a shape. */
function lateReason(
  { changed, removed }: FeatureEdits,
  { features }: LayoutDocument,
  treeAreas: readonly LayoutFeature[],
): string | null {
  const known = new Set([...features, ...treeAreas].map(({ id }) => id))
  const isKnown = [...changed.map(({ id }) => id), ...removed].every(id => known.has(id))
  return isKnown ? null : 'The map was read anew while you edited that shape. Please do it again.'
}

function treeAreaEdits(
  { added, changed, removed }: FeatureEdits,
  areas: readonly LayoutFeature[],
): SortedGesture['treeAreas'] {
  const ids = new Set(areas.map(({ id }) => id))
  const isDrawn = ({ id, surface, renderType = 'polygon', points }: LayoutFeature) =>
    surface === 'trees' && renderType === 'polygon' && points.length >= 3 && !ids.has(id)
  return {
    drawn: added.filter(isDrawn),
    changed: changed.filter(({ id }) => ids.has(id)),
    removed: removed.filter(id => ids.has(id)),
  }
}

/** All shapes as the edit leaves them; `opened` are those that the course was opened with. */
export function shapesAfterEdit(
  layout: LayoutDocument,
  { changed, added, removed }: FeatureEdits,
  { steps, step }: { steps: readonly GuideStep[]; step: GuideStep },
  brush: ObjectBrush,
  opened: readonly LayoutFeature[] = [],
): LayoutFeature[] {
  const own = stepFeatureIds(buildStepGroups(steps, layout), step.id)
  const changes = new Map(changed.map(feature => [feature.id, feature]))
  const before = new Map(
    opened.flatMap(shape => (changes.has(shape.id) ? [[shape.id, shape]] : [])),
  )
  const slots = new Set(stepLayerKinds(step).flatMap(({ draw }) => draw.map(({ slot }) => slot)))
  const seed = Date.now() >>> 0
  const made = added.flatMap(shape => {
    // Objects stand along the curve that was drawn.
    const drawn = { ...shape, points: sampledOutline(shape) }
    return expandLibraryObject(drawn, brush, () => crypto.randomUUID(), seed) ?? asCopy(shape)
  })
  const drawn = made.filter(({ surface, renderType, osmTags }) => {
    const target = drawTargetFor(surface, renderType)
    return isPlacedObjectTags(osmTags) || (!!target && slots.has(target.slot))
  })
  // If the parts can't be stored, the shape that was split or merged stays.
  const gone = new Set(drawn.length < made.length ? [] : removed)
  const kept = layout.features.flatMap(feature => {
    const change = changes.get(feature.id)
    if ((!change && !gone.has(feature.id)) || !own.has(feature.id)) return feature
    return change ? withOwnOutline(change, feature, before.get(feature.id)) : []
  })
  return [...kept, ...drawn]
}

/** The game tells placed objects apart by their keys. A name stays with the first. */
function asCopy(shape: LayoutFeature): LayoutFeature {
  if (!isPlacedObjectTags(shape.osmTags)) return shape
  const { name: _, ...tags } = shape.osmTags!
  return { ...shape, osmTags: { ...tags, key: crypto.randomUUID() } }
}

/**
 * The editor makes curves of every area. One that nobody reshaped, or that is back where it was,
 * keeps the outline that it had.
 */
function withOwnOutline(
  change: LayoutFeature,
  ...known: (LayoutFeature | undefined)[]
): LayoutFeature {
  const own = known.find(shape => shape && sameFeatureGeometry(change, toBezierFeature(shape)))
  if (!own) return change
  const { points, curveEnabled, curveMode, bezierControls, nodeTypes } = own
  return { ...change, points, curveEnabled, curveMode, bezierControls, nodeTypes }
}

/**
 * A drawn shape gets another id as it becomes part of the course. Until the map has been built
 * with it, the editor speaks of it by the old one; `units` tells what it has become.
 */
export function withCourseIds(
  edits: FeatureEdits,
  { sources }: Pick<LayoutDocument, 'sources'>,
  units: ReadonlyMap<string, string>,
): FeatureEdits {
  const courseId = (id: string) => {
    const unit = units.get(id)
    if (unit === undefined) return id
    for (const [found, { unitIds }] of sources) if (unitIds.includes(unit)) return found
    return id
  }
  return {
    ...edits,
    changed: edits.changed.map(shape => {
      const id = courseId(shape.id)
      return id === shape.id ? shape : { ...shape, id }
    }),
    removed: edits.removed.map(courseId),
  }
}

/** What was drawn or copied, or is another kind of shape now. */
export function unitsToSelect(
  { added, changed }: FeatureEdits,
  { sources }: Pick<LayoutDocument, 'sources'>,
  unitOfShape: ReadonlyMap<string, string>,
): string[] {
  const edited = new Set([...added, ...changed].map(({ id }) => id))
  // Others may be stored along with them.
  const made = [...unitOfShape].filter(([id]) => edited.has(id) || !sources.has(id))
  // What can't be copied stays selected itself.
  const uncopied = added.filter(({ id }) => !unitOfShape.has(id))
  return [
    ...made.map(([, unit]) => unit),
    ...uncopied.flatMap(({ madeOf = [] }) => madeOf.flatMap(id => sources.get(id)?.unitIds ?? [])),
  ]
}

/** The shapes that units are drawn as, one each: a pond's penalty area follows from the pond. */
export function shapesOfUnits(
  { sources }: Pick<LayoutDocument, 'sources'>,
  units: ReadonlySet<string>,
): string[] {
  const shapes = new Map<string, string>()
  for (const [id, { unitIds }] of sources) {
    const unit = unitIds.find(one => units.has(one))
    if (unit !== undefined && !shapes.has(unit)) shapes.set(unit, id)
  }
  return [...shapes.values()]
}

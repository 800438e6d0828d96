/** Takes from what was done on the map what the step may change. */
import { drawTargetFor } from '../../../course/catalogs/surfaces/draw-targets'
import type { LayerKind } from '../../../course/catalogs/surfaces/layer-kinds'
import { sameFeatureGeometry } from '../../../course/draft/feature-geometry'
import { expandLibraryObject, type ObjectBrush } from '../../../course/layout/lay-library-objects'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/records'
import { libraryObjectOf } from '../../../course/sources/map/placed-objects'
import { toBezierFeature } from '../../editor/bezier/to-bezier-feature'
import type { FeatureEdits } from '../../editor/editor-inputs'

/**
 * All shapes as the edit leaves them. `own` are those of the step, `kinds` what can be drawn in it,
 * and `opened` the shapes that the course was opened with.
 */
export function shapesAfterEdit(
  { features }: LayoutDocument,
  { changed, added, removed }: FeatureEdits,
  { own, kinds }: { own: ReadonlySet<string>; kinds: readonly LayerKind[] },
  brush: ObjectBrush,
  opened: readonly LayoutFeature[] = [],
): LayoutFeature[] {
  const changes = new Map(changed.map(feature => [feature.id, feature]))
  const before = new Map(
    opened.flatMap(shape => (changes.has(shape.id) ? [[shape.id, shape]] : [])),
  )
  const gone = new Set(removed)
  const slots = new Set(kinds.flatMap(({ draw }) => draw.map(({ slot }) => slot)))
  const seed = Date.now() >>> 0
  const drawn = added
    .flatMap(shape => expandLibraryObject(shape, brush, () => crypto.randomUUID(), seed) ?? shape)
    .filter(({ surface, renderType, osmTags }) => {
      const target = drawTargetFor(surface, renderType)
      return libraryObjectOf(osmTags) !== null || (!!target && slots.has(target.slot))
    })
  const kept = features.flatMap(feature => {
    const change = changes.get(feature.id)
    if ((!change && !gone.has(feature.id)) || !own.has(feature.id)) return feature
    return change ? withOwnOutline(change, feature, before.get(feature.id)) : []
  })
  return [...kept, ...drawn]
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

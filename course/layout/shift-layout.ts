import type { Point } from '../geometry/point'
import type { GroundIds } from '../sources/document/reframe-sources'
import type { EditableLayout, FeatureSource } from './records'

/** Moves everything that came from the map by metres east and north. */
export function shiftLayout(
  layout: EditableLayout,
  { x: east, y: north }: { x: number; y: number },
  ground: GroundIds,
): EditableLayout {
  if (east === 0 && north === 0) return layout
  const shift = ([x, y]: Point): Point => [x + east, y - north]
  const features = layout.features.map(feature => {
    if (staysPut(layout.sources.get(feature.id), ground)) return feature
    const { points, bezierControls } = feature
    return {
      ...feature,
      points: points.map(shift),
      ...(bezierControls && { bezierControls: bezierControls.map(entry => entry.map(shift)) }),
    }
  })
  return { ...layout, features }
}

function staysPut(source: FeatureSource | undefined, { pointLists, units }: GroundIds): boolean {
  if (!source) return false
  const { pointsId, unitIds, derived } = source
  if (pointsId !== null && pointLists.has(pointsId)) return true
  if (unitIds.length > 0 && unitIds.every(id => units.has(id))) return true
  return !!derived && 'of' in derived && pointLists.has(derived.of)
}

import type { Point } from '../geometry/point'
import type { GroundIds } from '../sources/document/reframe-sources'
import { movedRoofFaces, movedWidthSamples } from './brought-along'
import type { FeatureSource, LayoutDocument, LayoutFeature } from './layout-document'

/** Moves everything that came from the map by metres east and north. */
export function shiftLayoutDoc(
  layout: LayoutDocument,
  { x: east, y: north }: { x: number; y: number },
  ground: GroundIds,
): LayoutDocument {
  if (east === 0 && north === 0) return layout
  const shift = ([x, y]: Point): Point => [x + east, y - north]
  const features = layout.features.map(feature =>
    staysPut(layout.sources.get(feature.id), ground) ? feature : shiftFeature(feature, shift),
  )
  return { ...layout, features }
}

/** All that has a place on the canvas, down to the measured roof and the widths of a stream. */
function shiftFeature(feature: LayoutFeature, shift: (point: Point) => Point): LayoutFeature {
  const { points, bezierControls, roofFaces, widthSamples, widthSetSamples } = feature
  return {
    ...feature,
    points: points.map(shift),
    ...(bezierControls && { bezierControls: bezierControls.map(entry => entry.map(shift)) }),
    ...(roofFaces && { roofFaces: movedRoofFaces(roofFaces, shift) }),
    ...(widthSamples && { widthSamples: movedWidthSamples(widthSamples, shift) }),
    ...(widthSetSamples && { widthSetSamples: movedWidthSamples(widthSetSamples, shift) }),
  }
}

function staysPut(source: FeatureSource | undefined, { pointLists, units }: GroundIds): boolean {
  if (!source) return false
  const { pointsId, unitIds, derived } = source
  if (pointsId !== null && pointLists.has(pointsId)) return true
  if (unitIds.length > 0 && unitIds.every(id => units.has(id))) return true
  return !!derived && 'of' in derived && pointLists.has(derived.of)
}

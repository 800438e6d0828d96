/** A drawn area or line of library objects becomes one feature per object. */
import { seededRandom } from '../geometry/seeded-random'
import {
  libraryObjectTags,
  type Placement,
  rowPlacements,
  scatterPlacements,
  snapPlacement,
} from '../sources/map/placed-objects'
import type { LayoutFeature } from './layout-document'

export type ObjectBrush = { objectType: string; spacingM: number; snap: boolean }

/** One feature per object, or null when the feature does not stand for library objects. */
export function expandLibraryObject(
  feature: LayoutFeature,
  { objectType, spacingM, snap }: ObjectBrush,
  makeKey: () => string,
  seed: number,
): LayoutFeature[] | null {
  const placements = placementsOf(feature, spacingM, snap, seed)
  if (!placements) return null
  return placements.map(({ point, yawDeg }, index) => ({
    ...feature,
    id: index === 0 ? feature.id : `${feature.id}:${index}`,
    surface: 'houses',
    renderType: 'point',
    points: [point],
    osmTags: libraryObjectTags({ objectType, key: makeKey(), yawDeg, scale: 1 }),
  }))
}

function placementsOf(
  { surface, renderType, points }: LayoutFeature,
  spacingM: number,
  snap: boolean,
  seed: number,
): Placement[] | null {
  const [first] = points
  if (surface === 'library_object' && renderType === 'point' && first) {
    const placement: Placement = { point: [...first], yawDeg: 0 }
    return [snap ? snapPlacement(placement) : placement]
  }
  if (surface === 'library_object_scatter') {
    return scatterPlacements(points, spacingM, seededRandom(seed), snap)
  }
  return surface === 'library_object_row' ? rowPlacements(points, spacingM, snap) : null
}

import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { convexHull } from '../../geometry/convex-hull'
import { offsetRing } from '../../geometry/offset-ring'
import type { Projector, Ring } from '../../geometry/point'
import type { OsmGolf } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { elementShapes, type VectorCourse, vectorHoles } from '../holes/vector-course'

const marginM = 40

export function backgroundRingsOf(
  course: VectorCourse,
  project: Projector,
  golf: OsmGolf | null | undefined,
  isSynthesized = false,
): Ring[] {
  const drawn = elementShapes(course.Background, project).filter(ring => ring.length >= 3)
  if (drawn.length > 0 || !isSynthesized) return drawn
  const points = [
    ...vectorHoles(course).flatMap(hole =>
      ['Fairway', 'Teebox', 'Bunker', 'Green'].flatMap(key => elementShapes(hole[key], project)),
    ),
    ...elementShapes(course.Water, project),
    ...elementShapes(course.Sand, project),
    ...(golf ? [golf.fairways, golf.greens, golf.tees, golf.bunkers].flat() : []),
  ].flat()
  if (points.length < 3) return []
  const hull = convexHull(points)
  const grown = offsetRing(hull, marginM)
  return [grown && grown.length >= 3 ? grown : hull]
}

export function addBackgroundLayer(build: BuildContext, rings: readonly Ring[]): void {
  if (rings.length === 0) return
  const layer = addLayer(build, 'Course Background')
  for (const points of rings) {
    addFeature(build, layer, number => `CourseBackground_${number}`, {
      surface: 'deep_rough',
      color: surfacePalette.get('deep_rough') ?? '#003000',
      points,
      curveEnabled: false,
      renderType: 'polygon',
    })
  }
}

/** Draws the elements of a vector course: one layer for each kind, and one for each hole. */

import { surfaceWord } from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import {
  vectorElementBands,
  vectorElementKinds,
  vectorElementSurfaces,
} from '../../catalogs/surfaces/vector-elements'
import { catmullRomControls } from '../../geometry/bezier'
import { offsetRing } from '../../geometry/offset-ring'
import type { Projector, Ring } from '../../geometry/point'
import { simplifyRing } from '../../geometry/simplify-line'
import { addFeature, addLayer, type BuildContext, type NewFeature } from '../build-context'
import { type CurveFit, fitTeeCurve } from '../curve-fitting'
import {
  elementShapes,
  type VectorCourse,
  type VectorHole,
  vectorHoles,
} from '../holes/vector-course'
import type { LayoutLayer } from '../layout-document'

/**
 * How far simplifying may move the outline of an element, in the units of the projected points.
 */
const tolerance = 0.5
const kindSets = {
  withoutSurface: new Set<string>(vectorElementKinds.withoutSurface),
  lines: new Set<string>(vectorElementKinds.lines),
  points: new Set<string>(vectorElementKinds.points),
}

/** The number that the hole itself bears, 0 when it has none. */
function ownHoleNumber(hole: VectorHole): number {
  // "7" gives 7; a missing number or a text such as "A" gives NaN and so 0.
  return Number(hole.HoleNumber) || 0
}

/**
 * Puts the perimeters of all holes into one layer ahead of the holes' own layers. Holes without a
 * number are all named with 0, each still getting its own layer.
 */
export function addVectorHoleLayers(
  build: BuildContext,
  course: VectorCourse,
  project: Projector,
): void {
  const holes = vectorHoles(course)
  if (holes.length === 0) return
  const perimeters = addLayer(build, 'Hole Perimeters')
  for (const hole of holes) {
    const prefix = `Hole${ownHoleNumber(hole)}`
    addVectorElement(build, perimeters, 'Perimeter', hole.Perimeter, { project, prefix })
  }
  for (const hole of holes) {
    const number = ownHoleNumber(hole)
    const layer = addLayer(build, `Hole ${number}`)
    // The order is that of drawing: the fairway first and the green last.
    for (const key of ['Fairway', 'Teebox', 'Bunker', 'Green']) {
      addVectorElement(build, layer, key, hole[key], { project, prefix: `Hole${number}` })
    }
  }
}

export function addVectorLayer(
  build: BuildContext,
  layerName: string,
  course: VectorCourse,
  key: string,
  options: { project: Projector; biome?: string },
): void {
  const element = course[key]
  // An element missing from the course makes no layer, but one that is present gets its layer even
  // if nothing in it can be drawn.
  if (element) addVectorElement(build, addLayer(build, layerName), key, element, options)
}

/**
 * The key decides everything: whether the element is drawn, its surface, and whether its shapes
 * are points, lines or areas. Keys without a known surface are skipped silently.
 */
function addVectorElement(
  build: BuildContext,
  layer: LayoutLayer,
  key: string,
  element: unknown,
  { project, prefix, biome }: { project: Projector; prefix?: string; biome?: string },
): void {
  if (kindSets.withoutSurface.has(key)) return
  // Sand on a pine course is shown as pine straw. Bunkers have their own key and are not affected.
  const surface = key === 'Sand' && biome === 'pine' ? 'pine_straw' : vectorElementSurfaces.get(key)
  if (!surface) return
  // The name is built from the surface shown, so a band is named after its own surface and not
  // after the element it surrounds. With the prefix Hole7 a name starts with "Hole7_"; without one
  // it starts with the surface word.
  const add = (shown: string, shape: Omit<NewFeature, 'surface' | 'color'>) =>
    addFeature(
      build,
      layer,
      number => `${prefix ? `${prefix}_` : ''}${surfaceWord(shown)}_${number}`,
      { surface: shown, color: surfacePalette.get(shown) ?? '#888888', ...shape },
    )

  const band = vectorElementBands.get(key)
  for (const points of elementShapes(element, project)) {
    if (kindSets.points.has(key)) {
      for (const point of points) {
        add(surface, { points: [point], curveEnabled: false, renderType: 'point', pointRadius: 3 })
      }
    } else if (kindSets.lines.has(key)) {
      if (points.length < 2) continue
      const line = { strokeWidth: 2, lineCap: 'round' } as const
      add(surface, { points, curveEnabled: false, renderType: 'line', ...line })
    } else if (points.length >= 3) {
      // Tees have a fit of their own and skip both the simplifying and the band.
      if (key === 'Teebox') {
        add(surface, { ...fitTeeCurve(points), renderType: 'polygon' })
        continue
      }
      const ring = simplifyRing(points, tolerance)
      // Simplifying can leave fewer than three points, which no longer make an area.
      if (ring.length < 3) continue
      const grown = band && offsetRing(ring, band.offsetM)
      // Holds only when the element has a band and the offset ring exists with one point for each
      // point of the original. The band is added first, so that the element itself comes after it.
      if (grown?.length === ring.length) {
        add(band!.surface, { ...smoothed(grown), renderType: 'polygon' })
      }
      add(surface, { ...smoothed(ring), renderType: 'polygon' })
    }
  }
}

function smoothed(points: Ring): CurveFit {
  // Up to four points stay straight, so a rectangle keeps its corners; from five on the closed
  // ring is smoothed through its points.
  if (points.length <= 4) return { points, curveEnabled: false }
  const bezierControls = catmullRomControls(points, true)
  return { points, curveEnabled: true, curveMode: 'bezier', bezierControls }
}

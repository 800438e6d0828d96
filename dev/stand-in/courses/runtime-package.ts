/** What the game fetches of a course. The real server's package also holds its terrain and trees. */
import { strToU8, zipSync } from 'fflate'
import { isClosedRing, osmPoints } from '../../../course/catalogs/osm-element'
import { surfacePalette } from '../../../course/catalogs/surfaces/surface-palette'
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../course/geometry/canvas-projection'
import { curveEntryFits, parseCurveTag } from '../../../course/sources/document/curve-tag'
import { type Course, holesPlayed } from '../world/course/course'
import { type CurvedRing, drawnOutline } from './drawn-outline'

export function runtimePackage(title: string, front: Course, back: Course | null): Uint8Array {
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters = null } = front.frame
  const metadata = {
    course: {
      id: front.id,
      title,
      projection: {
        center,
        canvasSizeMeters: canvasSize,
        outerCanvasSizeMeters: outerCanvasSize,
        outputCrs,
        osmShiftMeters,
      },
      holeLayouts: holesPlayed(front, back).map(({ layout }) => layout),
    },
  }
  return zipSync({
    'metadata.json': strToU8(JSON.stringify(metadata)),
    'layout.svg': strToU8(drawing(back ? [front, back] : [front])),
  })
}

/** By the names that the palette has for them, in the order in which they are painted. */
const surfaces = Object.entries({
  deepRough: 'deep_rough',
  rough: 'rough',
  semiRough: 'semi_rough',
  mappedWater: 'lake',
  waterHazard: 'lake',
  fairway: 'fairway',
  fringe: 'fringe',
  green: 'green',
  tee: 'tee',
  bunker: 'sand',
})

/** Two nines lie side by side, however far they are from each other. */
function drawing(courses: Course[]): string {
  const shapes = courses.flatMap(({ frame, golf, rows }, place) => {
    const project = makeCanvasProjector(frame, frame.canvasSize, {
      x: place * frame.canvasSize,
      y: 0,
    })
    const drawn = (kind: string, ring: CurvedRing) => ({
      kind,
      ring: drawnOutline(ring).map(([lon, lat]) => project(lon, lat)),
    })
    const waters = (rows.map?.water?.elements ?? []).flatMap(element => {
      const curves = parseCurveTag(element.tags?.['teskgolf:curve'])
      return (element.members ?? [element])
        .map(part => osmPoints(part?.geometry))
        .filter(isClosedRing)
        .map(points => ({ points, curve: curves?.find(curve => curveEntryFits(curve, points)) }))
    })
    return [
      ...waters.map(ring => drawn('mappedWater', ring)),
      ...golf
        .filter(({ removed }) => !removed)
        .flatMap(({ kind, rings }) => rings.map(ring => drawn(kind, ring))),
    ]
  })
  // Rivers go on beyond the course.
  const { minX, minY, maxX, maxY } = ringBounds(
    shapes.flatMap(({ kind, ring }) => (kind === 'mappedWater' ? [] : ring)),
  )
  const viewBox = [minX, minY, maxX - minX, maxY - minY].map(Math.round).join(' ')
  const paths = surfaces.map(([surface, colour]) => {
    const outlines = shapes
      .filter(({ kind }) => kind === surface)
      .map(
        ({ ring }) => `M${ring.map(point => point.map(at => at.toFixed(1)).join(' ')).join('L')}Z`,
      )
    return `<path fill="${surfacePalette.get(colour)}" d="${outlines.join('')}"/>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${paths.join('')}</svg>`
}

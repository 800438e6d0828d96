/** A course's holes and mapped shapes, as the directory tells them. */
import { makeCanvasUnprojector } from '../../../course/geometry/canvas-projection'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import type { Frame } from '../../../course/geometry/frame'
import type { Ring } from '../../../course/geometry/point'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import { measuredYardages } from '../../../course/layout/holes/measured-yardages'
import type { GolfShape, GolfShapeRing } from '../../../course/sources/golf/golf-shape'
import type {
  DirectoryHoleLayout,
  HoleElement,
  LayoutHole,
} from '../../../server/types/directory-course'
import type { TerrainCanvas } from '../../../server/types/terrain-canvas'
import { type Course, colorOfTee, parOfHole, yardsOf } from '../world/course/course'
import type { StoredHole } from '../world/course/furnish-hole'
import { drawnOutline } from './drawn-outline'

/** Surfaces by the words that the map has for them. */
const mappedWords = new Map<string, { golf: string; closed: boolean }>(
  Object.entries({
    tee: 'tee',
    green: 'green',
    fairway: 'fairway',
    bunker: 'bunker',
    rough: 'rough',
    fringe: 'fringe',
    waterHazard: 'water_hazard',
    outOfBounds: 'out_of_bounds',
  }).map(([kind, golf]) => [kind, { golf, closed: true }]),
)

const mappedShapes = ({ golf }: Course) =>
  golf.filter(({ kind, removed, sourceRef }) => {
    // Ground that was drawn for the course is on no map.
    return mappedWords.has(kind) && !removed && (kind !== 'rough' || sourceRef)
  })

/** Shapes measured on the ground go back to where the map would have them. */
function mapPoints(
  { measured }: GolfShape,
  ring: GolfShapeRing,
  { osmShiftMeters, center }: Frame,
): Ring {
  const points = drawnOutline(ring)
  if (measured !== 'lidar' || !osmShiftMeters) return points
  const east = osmShiftMeters.x / metresPerLonDegree(center[1])
  const north = osmShiftMeters.y / metresPerDegree
  return points.map(([lon, lat]) => [lon - east, lat - north])
}

export function holeLayoutOf(
  course: Course,
  canvas: TerrainCanvas | null = null,
): DirectoryHoleLayout {
  const { frame, holes, tees, golf, isPractice } = course
  const [lon, lat] = frame.center
  return {
    ...(isPractice && { isPracticeFacility: true }),
    center: { lon, lat },
    holes: holes.map(hole => layoutHole(course, hole)),
    // Combinations are played from the boxes of other tees.
    tees: tees.flatMap(({ name, isCombo }) => (isCombo ? [] : name)),
    teeColors: Object.fromEntries(tees.map(tee => [tee.name, colorOfTee(course, tee)])),
    canvas,
    surveyOffset: frame.osmShiftMeters,
    shapes: mappedShapes(course).map(shape => ({
      ...mappedWords.get(shape.kind)!,
      rings: shape.rings.map(ring => mapPoints(shape, ring, frame)),
    })),
    penaltyAreas: golf
      .filter(({ kind, removed }) => kind === 'waterHazard' && !removed)
      .map((shape, index) => ({
        key: shape.id ?? `penalty-${index}`,
        name: `Penalty area ${index + 1}`,
        hazardType: shape.hazardType ?? 'red',
        polygons: [{ outer: mapPoints(shape, shape.rings[0]!, frame), holes: [] }],
      })),
  }
}

/** Of two nines that are played one after the other. */
export function ninesLayoutOf(front: Course, back: Course): DirectoryHoleLayout {
  const [first, second] = [holeLayoutOf(front), holeLayoutOf(back)]
  const behind = second.holes.map(hole => ({
    ...hole,
    holeNumber: hole.holeNumber + first.holes.length,
  }))
  return {
    ...first,
    holes: [...first.holes, ...behind],
    shapes: [...first.shapes, ...second.shapes],
    penaltyAreas: [...first.penaltyAreas, ...second.penaltyAreas],
  }
}

/** Elements stand on the ground, so the map's offset is none of theirs. */
function layoutHole(course: Course, hole: StoredHole): LayoutHole {
  const { frame, tees } = course
  const { number, line, layout } = hole
  const yardages = Object.fromEntries(
    tees.flatMap(({ name }) => {
      const yards = yardsOf(course, hole, name)
      return yards ? [[name, yards]] : []
    }),
  )
  const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
  const at = ({ x, y }: { x: number; y: number }) => {
    const [lon, lat] = unproject(x, y)
    return { lon, lat }
  }
  const { teeBoxes, aimPoint, pins, dropZones = [] } = layout
  const elements: HoleElement[] = [
    ...teeBoxes.map(
      (tee): HoleElement => ({
        key: tee.id,
        kind: 'teeBox',
        label: tee.label ?? null,
        ...at(tee),
        ...(tee.target && { target: tee.target }),
      }),
    ),
    ...(aimPoint ? [{ key: aimPoint.id, kind: 'aimPoint' as const, ...at(aimPoint) }] : []),
    ...pins.map(
      (pin): HoleElement => ({
        key: pin.id,
        kind: 'pin',
        ...at(pin),
        ...(pin.pinDay && { pinDay: pin.pinDay }),
        ...(pin.pinPosition && { pinPosition: pin.pinPosition }),
      }),
    ),
    ...dropZones.map((zone): HoleElement => ({ key: zone.id, kind: 'dropZone', ...at(zone) })),
  ]
  const par = parOfHole(course, hole)
  const [lon, lat] = frame.center
  return {
    holeNumber: number,
    par,
    cardYardages: yardages,
    elements,
    playLine: line,
    yardages: measuredYardages(
      { par, playLine: line, elements },
      localMetreProjection({ lon, lat }),
    ),
  }
}

/** As the map has the course: its outline, its holes and its surfaces. */
export function mappedFeatures(course: Course, holes = course.holes) {
  const { frame, name } = course
  const feature = (geometry: object, properties: Record<string, unknown>) => ({
    type: 'Feature' as const,
    geometry,
    properties,
  })
  const way = `way/${osmWayOf(course)}`
  return [
    ...course.golf
      .filter(({ kind }) => kind === 'outOfBounds')
      .slice(0, 1)
      .map(({ rings }) =>
        feature(
          { type: 'Polygon', coordinates: [rings[0]!.points] },
          { kind: 'course', id: way, name },
        ),
      ),
    ...holes.map(({ line, number, par }) =>
      feature(
        { type: 'LineString', coordinates: line },
        { kind: 'hole', golf: 'hole', ref: String(number), par, memberOf: way },
      ),
    ),
    ...mappedShapes(course).map(shape =>
      feature(
        {
          type: 'Polygon',
          coordinates: shape.rings.map(ring => mapPoints(shape, ring, frame)),
        },
        { kind: 'feature', golf: mappedWords.get(shape.kind)!.golf, memberOf: way },
      ),
    ),
  ]
}

/** Every course of this world is one way on the map. */
export const osmWayOf = ({ id }: Course) => 9000 + Number(id.slice(24, 28))

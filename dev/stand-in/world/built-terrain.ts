/** The shared cache of terrain, and the ground that each course is on. */
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import type { PackedTile } from '../../../server/types/terrain-canvas'
import { groundHeight } from '../../terrain-tools/ground'
import type { Course } from './course/course'

export type TerrainSquare = {
  center: { lat: number; lon: number }
  innerMeters: number
  outerMeters: number
}

export type StoredTile = Omit<PackedTile, 'pack'> & {
  packHash: string
  lowest: number
  highest: number
}

type BuiltSurroundings = { outerMeters: number; horizonMeters: number | null }

export type TerrainBuildRow = {
  id: string
  courseId: string
  datasetKey: string
  square: TerrainSquare
  /** How far the ground round it and the horizon reach. */
  surroundings: BuiltSurroundings
  isComplete: boolean
  record: Record<string, unknown>
}

/** What players' launchers have built, for everybody. */
export type TerrainCache = {
  builds: TerrainBuildRow[]
  /** By survey and place in the grid. */
  tiles: Map<string, StoredTile>
}

export const seededKey = 'seeded'

/** Courses that are ready from the start were built before. */
export const seedTerrain = (courses: Course[]): TerrainCache => ({
  builds: courses
    .filter(course => course.stage !== 'waiting')
    .map(course => ({
      id: `terrain-${course.id}`,
      courseId: course.id,
      datasetKey: seededKey,
      square: ownSquare(course),
      surroundings: surroundingsOf(course),
      isComplete: true,
      record: {
        sourceLabel: 'Teskland Heights 2009',
        datasetKey: seededKey,
        files: {},
        minMax: { inner: rangeOfGround(ownSquare(course)) },
        outputCrs: null,
        hasOverlays: true,
      },
    })),
  tiles: new Map(),
})

function rangeOfGround({ center, innerMeters }: TerrainSquare) {
  const heights = Array.from({ length: 441 }, (_, index) => {
    const [east, north] = [(index % 21) / 20 - 0.5, Math.floor(index / 21) / 20 - 0.5]
    return groundHeight(
      center.lon + (east * innerMeters) / heldMetresPerLonDegree(center.lat),
      center.lat + (north * innerMeters) / metresPerDegree,
    )
  })
  return { minMeters: Math.min(...heights), maxMeters: Math.max(...heights) }
}

export const groundKey = ({ center, innerMeters }: TerrainSquare) =>
  [center.lat.toFixed(6), center.lon.toFixed(6), innerMeters].join()

export const squareKey = (square: TerrainSquare) => `${groundKey(square)},${square.outerMeters}`

/** What the course's map is drawn on. */
export const mapSquare = ({ frame }: Course): TerrainSquare => ({
  center: { lon: frame.center[0], lat: frame.center[1] },
  innerMeters: frame.canvasSize,
  outerMeters: frame.outerCanvasSize,
})

export const ownSquare = (course: Course) => course.terrain.footprint ?? mapSquare(course)

/** Those of a player's choice, or else as the footprint has them. */
export function surroundingsOf(course: Course, square = ownSquare(course)): BuiltSurroundings {
  const chosen = course.terrain.surroundings
  const isOwn = squareKey(square) === squareKey(ownSquare(course))
  return {
    outerMeters: (isOwn && chosen?.outerMeters) || square.outerMeters,
    horizonMeters: chosen?.horizonMeters ?? null,
  }
}

/** What players' launchers measure round a course: ground cover, the water's edges, trees. */
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import {
  type TerrainTileKey,
  terrainTileBounds,
  terrainTileKeyAt,
} from '../../../course/sources/terrain/terrain-grid'
import type { RouteGroup } from '../routing'
import { type Course, findCourse } from '../world/course/course'
import { footprint } from './directory'

const groundLevel = 5

/** The two tiles of ground that a course lies on. */
function groundTiles(course: Course): TerrainTileKey[] {
  const { center } = footprint(course)
  const tile = terrainTileKeyAt(groundLevel, center.lon, center.lat)
  return [tile, { ...tile, x: tile.x + 1 }]
}

function boxRound(course: Course) {
  const { center, outerMeters } = footprint(course)
  const north = outerMeters / 2 / metresPerDegree
  const east = outerMeters / 2 / heldMetresPerLonDegree(center.lat)
  return {
    minLon: center.lon - east,
    minLat: center.lat - north,
    maxLon: center.lon + east,
    maxLat: center.lat + north,
  }
}

const polygon = ({ minLon, minLat, maxLon, maxLat }: ReturnType<typeof boxRound>) => ({
  type: 'FeatureCollection',
  features: [
    {
      type: 'Feature',
      properties: {},
      geometry: {
        type: 'Polygon',
        coordinates: [
          [
            [minLon, minLat],
            [maxLon, minLat],
            [maxLon, maxLat],
            [minLon, maxLat],
            [minLon, minLat],
          ],
        ],
      },
    },
  ],
})

const sameTile = (a: TerrainTileKey, b: TerrainTileKey) =>
  a.level === b.level && a.y === b.y && a.x === b.x

export const measurementRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/ground-tiles': ({ state, params }) => {
      const course = findCourse(state, params.id)
      const built = course.terrain.isMeasured.ground
      const tiles = groundTiles(course).map(tile => ({
        ...tile,
        built,
        input: polygon(terrainTileBounds(tile)),
      }))
      return { tiles, ground: built ? 'grassland' : null }
    },
    'POST /api/directory/ground-tiles/:level/:y/:x': ({ state, params }) => {
      const tile = { level: Number(params.level), y: Number(params.y), x: Number(params.x) }
      for (const course of state.courses) {
        const last = groundTiles(course).at(-1)!
        // A course is measured once the last of its tiles came in.
        if (sameTile(last, tile)) course.terrain.isMeasured.ground = true
      }
    },
    'GET /api/directory/:id/water-edges': ({ state, params }) => {
      const course = findCourse(state, params.id)
      if (course.terrain.isMeasured.water) return { synced: true }
      const input = { course: polygon(boxRound(course)), ref: `${course.id}-${course.revision}` }
      return { synced: false, input }
    },
    'POST /api/directory/:id/water-edges': ({ state, params }) => {
      findCourse(state, params.id).terrain.isMeasured.water = true
    },
    'GET /api/map-layers/courses/:id/trees/store': ({ state, params }) => {
      const course = findCourse(state, params.id)
      if (course.terrain.isMeasured.trees) return { stored: true }
      return { stored: false, extractBox: boxRound(course), window: `${course.revision}` }
    },
    'POST /api/map-layers/courses/:id/trees/store': ({ state, params }) => {
      findCourse(state, params.id).terrain.isMeasured.trees = true
    },
  },
}

/** Trees, tree areas and rocks of a course, as the studio reads them. */
import { longitudeNear } from '../../../course/geometry/date-line'
import type { Ring } from '../../../course/geometry/point'
import type { MapRock, TreeArea, TreeBlock } from '../../../server/types/map-layers'
import type { Call, RouteGroup } from '../routing'
import { findCourse } from '../world/course/course'

/** A block is so many tiles wide and high. */
const blockTiles = 8

function boxTest({ query }: Call) {
  const [west, south, east, north] = ['minLon', 'minLat', 'maxLon', 'maxLat'].map(side =>
    Number(query.get(side)),
  ) as [number, number, number, number]
  return (lon: number, lat: number) => {
    // A box may reach over the date line.
    const beside = longitudeNear(lon, (west + east) / 2)
    return beside >= west && beside <= east && lat >= south && lat <= north
  }
}

export const mapLayerRoutes: RouteGroup = {
  signedIn: {
    'GET /api/map-layers/courses/:id/tree-tiles': ({ state, params, query }): TreeBlock => {
      const { rows } = findCourse(state, params.id)
      const inBlock = (tile: number, block: string) =>
        Math.floor(tile / blockTiles) === Number(query.get(block))
      return {
        tiles: rows.treeTiles.filter(
          ({ tileY, tileX }) => inBlock(tileY, 'blockY') && inBlock(tileX, 'blockX'),
        ),
      }
    },
    'GET /api/map-layers/courses/:id/tree-areas': (call): { areas: TreeArea[] } => {
      const isInBox = boxTest(call)
      const touches = (rings: Ring[]) => rings[0]?.some(([lon, lat]) => isInBox(lon, lat))
      const { treeAreas = [] } = findCourse(call.state, call.params.id)
      return { areas: treeAreas.filter(({ polygons }) => polygons.some(touches)) }
    },
    'GET /api/map-layers/courses/:id/rocks': (call): { rocks: MapRock[] } => {
      const isInBox = boxTest(call)
      const { rocks = [] } = findCourse(call.state, call.params.id)
      return { rocks: rocks.filter(({ lon, lat }) => isInBox(lon, lat)) }
    },
  },
}

import { ringBounds } from '../../course/geometry/canvas-geometry'
import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'
import type { TileKey } from './imagery-tiles'
import { lonLatToMercator, sceneScale } from './map-scene'
import { tileLevelFor, tilesCovering } from './map-tiles'
import { type MapView, turnAbout } from './map-view'
import type { MapSize } from './map-view-keeper'

/** A turn about a scene point, clockwise on screen. */
export type SceneTurn = { deg: number; centre: Point }

/** The tiles under the visible part of the map. */
export function coverOf(
  { panX, panY, zoom }: MapView,
  { width, height }: MapSize,
  origin: LatLon,
  depth: number,
  turn: SceneTurn | null,
): TileKey[] {
  if (width < 2 || height < 2) return []
  const [originX, originY] = lonLatToMercator(origin)
  const corners = [0, width].flatMap(x =>
    [0, height].map((y): Point => {
      const scene: Point = [(x - panX) / zoom, (y - panY) / zoom]
      // A turned map shows ground beyond the corners of the straight one.
      const [sceneX, sceneY] = turn ? turnAbout(scene, turn.centre, -turn.deg) : scene
      return [originX + sceneX / sceneScale, originY + sceneY / sceneScale]
    }),
  )
  return tilesCovering(ringBounds(corners), tileLevelFor(1 / (zoom * sceneScale), depth))
}

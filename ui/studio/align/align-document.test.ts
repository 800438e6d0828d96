import { expect, test } from 'vitest'
import type { Point } from '../../../course/geometry/point'
import { unknownTree } from '../../../course/sources/map/osm-tree'
import { alignedFrame } from '../../../course/sources/trace/canvas-datum'
import { packTree, unpackTree } from '../../../course/sources/trees/placed-tree'
import { withTrees } from '../../../course/sources/trees/tree-tile-row'
import { canopyTreesFromTiles } from '../trees/planting/canopy-trees'
import { plantPlaces } from '../trees/stored/course-plants'
import { alignDocument, shiftBetween } from './align-document'

test('the trees of the canopy map are shown where the course will have them', () => {
  const stored = { x: 3, y: -2 }
  const survey = { x: 5, y: 1 }
  const center: Point = [9, 49]
  const frame = { center, canvasSize: 1000, outerCanvasSize: 1000, osmShiftMeters: stored }
  const { tile, packed } = packTree({
    ...unknownTree,
    lon: 9.001,
    lat: 49.001,
    heightM: 10,
    source: 'canopy',
  })
  const none = { tileY: tile.y, tileX: tile.x, trees: new Uint8Array(), osmIds: [] }
  const trees = canopyTreesFromTiles([withTrees(none, [packed])], frame)
  const look = { visible: true, opacity: 1 }
  const { features } = alignDocument(
    { features: [], layers: [], layouts: [], sources: new Map() },
    { shift: shiftBetween(survey, stored), look },
    { trees, shift: { x: 0, y: 0 }, look },
  )
  const { lon, lat } = unpackTree(tile, packed)
  const [x, y] = plantPlaces(alignedFrame(frame, survey)).toCanvas(lon, lat)
  const [drawn] = features[0]!.points
  expect(Math.hypot(drawn![0] - x, drawn![1] - y)).toBeLessThan(0.01)
})

/** Yards with their fences and furniture, and the models that stand for surveyed houses. */

import { buildingMeshes } from '../../../../course/catalogs/buildings/building-meshes'
import { type OsmElement, osmPoints } from '../../../../course/catalogs/osm-element'
import { openRing, ringCentroid } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import type { Frame } from '../../../../course/geometry/frame'
import type { Point, Ring } from '../../../../course/geometry/point'
import { elementOsmRef } from '../../../../course/sources/map/osm-ref'
import type { StoredScenery } from '../../../../course/sources/map/scenery'
import { lonLatOn } from './small-course'

const yardM = 9
const pieceKinds = ['gardenTable', 'trampoline', 'woodpile', 'car']
const houseMeshes = buildingMeshes.filter(({ type, style }) => type === 'house' && style)

export function yardScenery(buildings: OsmElement[], frame: Frame): StoredScenery {
  const project = makeCanvasProjector(frame, frame.canvasSize, frame.osmShiftMeters)
  const toLonLat = lonLatOn({ ...frame })
  const scenery: StoredScenery = { pieces: [], shapes: [], placements: [] }
  for (const [index, element] of surveyed(buildings).entries()) {
    const { house, row } = element
    const ring = openRing(osmPoints(house.geometry).map(([lon, lat]) => project(lon, lat)))
    const middle = ringCentroid(ring)
    if (ring.length < 3 || middle.some(value => value < -400 || value > frame.canvasSize + 400)) {
      continue
    }
    const ref = `house:${row}`
    const yard = toLonLat(grown(ring, middle, yardM))
    const bearingDeg = bearingOf(ring)
    const [[lon, lat], pivot] = toLonLat([[middle[0] + 9, middle[1] + 9], middle]) as [Point, Point]
    scenery.shapes.push(
      { kind: 'lot', coords: [...yard, yard[0]!], ref, widthM: null, edges: 'hedge;fence;none' },
      { kind: 'fence', coords: yard, ref, style: 'wood', widthM: 0.1, edges: null },
    )
    const kind = pieceKinds[index % pieceKinds.length]!
    scenery.pieces.push({ kind, lon, lat, bearingDeg: (bearingDeg + 90) % 360, ref })
    scenery.placements.push({
      ref: elementOsmRef(house) ?? '',
      buildingRow: row,
      mesh: index % 7 === 0 ? '@built' : houseMeshes[(index * 5) % houseMeshes.length]!.mesh,
      mirrored: index % 2 === 0,
      pivot,
      facingDeg: bearingDeg,
    })
  }
  return scenery
}

function surveyed(buildings: OsmElement[]) {
  return buildings.flatMap(house => {
    const { id, measured } = JSON.parse(house.tags?.['teskgolf:building'] ?? '{}')
    return measured && house.geometry ? [{ house, row: id as string }] : []
  })
}

const grown = (ring: Ring, [x, y]: Point, metres: number): Ring =>
  ring.map(([px, py]) => {
    const length = Math.hypot(px - x, py - y) || 1
    return [px + ((px - x) * metres) / length, py + ((py - y) * metres) / length]
  })

/** Clockwise from north, square to the first wall. */
function bearingOf([[x1, y1], [x2, y2]]: Ring | [Point, Point]): number {
  const turn = (Math.atan2(x2! - x1!, y1! - y2!) * 180) / Math.PI + 90
  return Math.round(((turn % 360) + 360) % 360)
}

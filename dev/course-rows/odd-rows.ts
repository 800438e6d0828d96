/*
 * Adds the same set of malformed rows to each table of a drawing, in a corner 1600 m east and
 * south of its centre. A few shapes are built once and combined with tags that suit the table but
 * hold unusable values. The finished rows go straight into the tables, past the helpers that would
 * give them valid ids and geometry.
 */
import type { OsmElement } from '../../course/catalogs/osm-element'
import type { Point } from '../../course/geometry/point'
import type { MapDrawing, MapTable } from './map-drawing'

/** Whatever mappers and imports leave behind. A course must load in spite of all of it. */
export function drawOddRows(map: MapDrawing) {
  const corner: Point = [1600, 1600]
  const [lon, lat] = map.lonLat(corner)
  const square = [
    { lat, lon },
    { lat, lon: lon + 0.0003 },
    { lat: lat + 0.0003, lon: lon + 0.0003 },
    { lat: lat + 0.0003, lon },
    { lat, lon },
  ]
  // Visiting the corners in this order makes both diagonals edges, so the outline crosses itself.
  const bowTie = [square[0], square[2], square[1], square[3], square[0]]
  // The third point has a latitude of 99, beyond the pole.
  const farAway = [0, 90, 99, 0].map(degrees => ({ lat: degrees, lon: degrees }))
  // The record type demands an entry for each table, so a new table cannot be forgotten here.
  const tagsOfTable: Record<MapTable, Record<string, string>> = {
    roads: { highway: 'residential', 'teskgolf:bridges': '1,2;x', 'teskgolf:deck': '1;-4' },
    water: { natural: 'water', 'teskgolf:hazard': 'green', 'teskgolf:edges': 'wall;;' },
    landcover: { natural: 'heath', 'tesk:plantCover': 'much', 'tesk:shaping': '{' },
    trees: { natural: 'wood', 'teskgolf:tree_spacing_cm': '-3', 'teskgolf:tree_mix': 'oak' },
    infrastructure: { barrier: 'yes', fence_type: '' },
    landmarks: { man_made: 'tower', height: '.' },
    buildings: { building: 'constructor', 'teskgolf:building': '{"id":4}', height: '12,5;x' },
    golf: { golf: 'bunker', ref: 'Bunker?' },
  }
  let id = 900_000_000
  for (const [table, plainTags] of Object.entries(tagsOfTable)) {
    // The computed key makes `__proto__` an ordinary property; written plainly it would be taken
    // as the prototype. The number and the null stand where strings are expected.
    const tags = { ...plainTags, $ref: 'odd', ['__proto__']: 'odd', layer: 2, note: null }
    const inner = { type: 'way', ref: 1, role: 'inner', geometry: square }
    // The second row repeats the id of the first with another shape.
    const rows: unknown[] = [
      { type: 'way', id: ++id, tags, geometry: bowTie },
      { type: 'way', id, tags, geometry: square },
      { type: 'way', id: ++id, tags, geometry: [square[0], null, {}, square[1]] },
      { type: 'way', id: ++id, tags, geometry: farAway },
      { type: 'way', id: ++id, tags, geometry: [] },
      { type: 'way', id: ++id, tags },
      { type: 'way', id: ++id, geometry: square },
      { type: 'way', tags, geometry: square },
      { type: 'node', id: ++id, tags, lat: '49.1', lon: null },
      { type: 'relation', id: ++id, tags, members: [inner, null, { type: 'node', ref: 2 }] },
      { type: 'relation', id: ++id, tags, members: [{ ...inner, role: 'outer' }, inner] },
      { type: 'relation', id: ++id, tags },
      { type: 'area', id: 'x', tags: 'none' },
    ]
    map.tables[table as MapTable].push(...(rows as OsmElement[]))
  }
}

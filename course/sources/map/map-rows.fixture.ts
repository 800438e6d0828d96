/** Map rows for tests. Their longitudes and latitudes are canvas metres, so nothing is projected. */

import type { OsmElement, OsmPosition, OsmTags } from '../../catalogs/osm-element'
import type { Line, Projector } from '../../geometry/point'
import { layerSourcesOf } from './layer-sources'
import { type MapContextOptions, readMapContext } from './read-map-context'

export const plain: Projector = (lon, lat) => [lon, lat]

export const geometry = (line: Line): OsmPosition[] => line.map(([lon, lat]) => ({ lon, lat }))

let lastId = 0

export const way = (tags: OsmTags, line: Line): OsmElement => ({
  type: 'way',
  id: ++lastId,
  tags,
  geometry: geometry(line),
})

export const node = (tags: OsmTags, lon: number, lat: number): OsmElement => ({
  type: 'node',
  id: ++lastId,
  tags,
  lon,
  lat,
})

export const relation = (tags: OsmTags, outers: Line[], inners: Line[] = []): OsmElement => ({
  type: 'relation',
  id: ++lastId,
  tags,
  members: [
    ...outers.map(line => ({ line, role: 'outer' })),
    ...inners.map(line => ({ line, role: 'inner' })),
  ].map(({ line, role }) => ({ type: 'way', ref: ++lastId, role, geometry: geometry(line) })),
})

/** A closed square by its north-west corner. */
export const square = (x: number, y: number, size: number): Line => [
  [x, y],
  [x + size, y],
  [x + size, y + size],
  [x, y + size],
  [x, y],
]

/** A canvas 1000 metres wide, from tables such as `{ roads: [way(…)] }`. */
export function contextOf(
  tables: Record<string, OsmElement[]>,
  options: Partial<MapContextOptions> = {},
) {
  const layers = Object.fromEntries(
    Object.entries(tables).map(([table, elements]) => [table, { elements }]),
  )
  const source = layerSourcesOf({ syncedAt: 1, layers })
  return readMapContext({ canvasSize: 1000, projector: plain, source, ...options })
}

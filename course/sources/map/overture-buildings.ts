/** Buildings of the Overture map in the form of map elements. They never have an `id`. */
import { isPlainObject } from '../../catalogs/json-value'
import type { OsmElement, OsmPosition } from '../../catalogs/osm-element'

export type OvertureFeature = {
  id: string
  theme: string
  class?: string | null
  subtype?: string | null
  geometry: { type: string; coordinates: unknown }
  props?: Record<string, unknown> | null
}

const tagProps = [
  ['name', 'name'],
  ['height', 'height'],
  ['building:levels', 'numFloors'],
  ['roof:shape', 'roofShape'],
  ['min_height', 'minHeight'],
  ['building:min_level', 'minFloor'],
  ['building:levels:underground', 'numFloorsUnderground'],
  ['building:colour', 'facadeColor'],
  ['building:material', 'facadeMaterial'],
  ['roof:material', 'roofMaterial'],
  ['roof:colour', 'roofColor'],
  ['roof:direction', 'roofDirection'],
  ['roof:orientation', 'roofOrientation'],
  ['roof:height', 'roofHeight'],
] as const

export function overtureBuildings(features: readonly OvertureFeature[]): OsmElement[] {
  return features.flatMap(({ id, theme, class: kind, subtype, geometry, props }) => {
    const isArea = geometry?.type === 'Polygon' || geometry?.type === 'MultiPolygon'
    if (theme !== 'building' || !isArea || props?.isUnderground === true) return []
    const tags: Record<string, string> = { building: kind || subtype || 'yes' }
    if (subtype) tags['building:use'] = subtype
    for (const [tag, prop] of tagProps) {
      const value = isPlainObject(props) ? props[prop] : undefined
      if (typeof value === 'string' ? value : Number.isFinite(value)) tags[tag] = String(value)
    }
    return overtureElements(geometry).map(element => ({ ...element, overtureId: id, tags }))
  })
}

function overtureElements({ type, coordinates }: OvertureFeature['geometry']): OsmElement[] {
  const list: unknown[] = Array.isArray(coordinates) ? coordinates : []
  const firstOf = (rings: unknown) => (Array.isArray(rings) ? rings[0] : undefined)
  switch (type) {
    case 'Point':
      return positions([coordinates]).map(position => ({ type: 'node', ...position }))
    case 'LineString':
      return ways([list])
    case 'MultiLineString':
      return ways(list)
    case 'Polygon':
      return ways([firstOf(list)])
    case 'MultiPolygon':
      return ways(list.map(firstOf))
    default:
      return []
  }
}

function ways(lines: unknown[]): OsmElement[] {
  return lines
    .map(line => ({ type: 'way', geometry: positions(line) }))
    .filter(({ geometry }) => geometry.length >= 2)
}

function positions(line: unknown): OsmPosition[] {
  if (!Array.isArray(line)) return []
  return line.flatMap(position => {
    const [lon, lat] = Array.isArray(position) ? position : []
    return Number.isFinite(lon) && Number.isFinite(lat) ? [{ lat, lon }] : []
  })
}

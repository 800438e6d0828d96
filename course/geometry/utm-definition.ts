import type { LatLon } from './point'

/** The PROJ definition of the UTM zone that a place lies in. The date line itself belongs to the last one. */
export function utmDefinition({ lon, lat }: LatLon): string {
  const zone = Math.min(60, Math.floor((lon + 180) / 6) + 1)
  return `+proj=utm +zone=${zone} +${lat >= 0 ? 'north' : 'south'} +datum=WGS84 +units=m +no_defs`
}

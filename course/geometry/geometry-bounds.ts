export type GeoBounds = { minLat: number; minLon: number; maxLat: number; maxLon: number }

/** How many lists stand around the positions of each GeoJSON geometry. */
const positionDepths = new Map([
  ['Point', 0],
  ['LineString', 1],
  ['Polygon', 2],
  ['MultiPolygon', 3],
])

/** The box of something that crosses the date line ends beyond 180 degrees. */
export function geometryBounds(
  geometry: { type: string; coordinates?: unknown } | null | undefined,
): GeoBounds | null {
  const depth = positionDepths.get(geometry?.type ?? '')
  if (depth === undefined) return null
  const bounds = { minLat: Infinity, minLon: Infinity, maxLat: -Infinity, maxLon: -Infinity }
  let firstEastern = Infinity
  let lastWestern = -Infinity
  const widen = (value: unknown, depthLeft: number) => {
    if (!Array.isArray(value)) return
    if (depthLeft > 0) {
      for (const member of value) widen(member, depthLeft - 1)
      return
    }
    const [lon, lat] = value
    if (!Number.isFinite(lon) || !Number.isFinite(lat)) return
    bounds.minLat = Math.min(bounds.minLat, lat)
    bounds.minLon = Math.min(bounds.minLon, lon)
    bounds.maxLat = Math.max(bounds.maxLat, lat)
    bounds.maxLon = Math.max(bounds.maxLon, lon)
    if (lon > 0) firstEastern = Math.min(firstEastern, lon)
    else lastWestern = Math.max(lastWestern, lon)
  }
  widen(geometry?.coordinates, depth)
  const across = lastWestern + 360 - firstEastern
  if (across > 0 && across < bounds.maxLon - bounds.minLon) {
    Object.assign(bounds, { minLon: firstEastern, maxLon: lastWestern + 360 })
  }
  return bounds.minLat <= bounds.maxLat ? bounds : null
}

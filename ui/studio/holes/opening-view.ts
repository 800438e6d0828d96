/** How the map first shows a hole. */
import { invertCanvasFit } from '../../../course/geometry/canvas-fit'
import { longitudeNear } from '../../../course/geometry/date-line'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import type { TerrainCanvas } from '../../../server/types/terrain-canvas'

const mean = (numbers: readonly number[]) =>
  numbers.reduce((sum, number) => sum + number, 0) / numbers.length
const extent = (numbers: readonly number[]) => Math.max(...numbers) - Math.min(...numbers)

/** Where a hole lies; nowhere before the first of its tees and pins is placed. */
export const placesOf = ({ elements, playLine = [] }: LayoutHole): readonly LatLon[] =>
  elements.length > 0 ? elements : playLine.map(([lon, lat]) => ({ lon, lat }))

export function openingView(hole: LayoutHole | undefined, originLat: number) {
  const elements = hole?.elements ?? []
  const places = hole ? placesOf(hole) : []
  const lons = places.map(({ lon }) => longitudeNear(lon, places[0]!.lon))
  const lats = places.map(({ lat }) => lat)
  const centre = places.length > 0 ? { lon: mean(lons), lat: mean(lats) } : null
  if (elements.length < 2) return { centre, radiusM: 300 }
  const reach = Math.max(
    extent(lats) * metresPerDegree,
    extent(lons) * metresPerLonDegree(originLat),
  )
  return { centre, radiusM: Math.max(120, 0.7 * reach) }
}

/** Turns the map so that the canvas's grid lies level; null where it is level or far off. */
export function levelRotation(canvas: TerrainCanvas | null | undefined) {
  if (!canvas) return null
  let toLonLat: ReturnType<typeof invertCanvasFit>
  try {
    toLonLat = invertCanvasFit(canvas.fit)
  } catch {
    return null
  }
  const size = canvas.canvasSizeMeters
  const [start, end, at] = [toLonLat(0, 0), toLonLat(size, 0), toLonLat(size / 2, size / 2)]
  const east = (end.lon - start.lon) * Math.cos((at.lat * Math.PI) / 180)
  const deg = (Math.atan2(start.lat - end.lat, east) * 180) / Math.PI
  const isOff = Math.abs(deg) >= 0.05 && Math.abs(deg) <= 45
  return isOff ? { deg: -deg, at } : null
}

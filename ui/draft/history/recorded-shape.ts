/** Finds what can be drawn in the values that a course's history records, and fits it on a picture. */
import { isPair, isPlace, isPlainObject, isPointArray } from '../../../course/catalogs/json-value'
import type { Point } from '../../../course/geometry/point'

export type RecordedShape = { type: string; coordinates: unknown }

const point = (coordinates: Point): RecordedShape => ({ type: 'Point', coordinates })

/** The record's own longitude and latitude. */
function placeOf(value: unknown): RecordedShape | null {
  if (!isPlainObject(value)) return null
  const place = [value.lon, value.lat]
  return isPlace(place) ? point(place) : null
}

export const recordedEntry = (fields: readonly unknown[], name: string) =>
  fields.filter(isPlainObject).find(entry => (entry.name ?? entry.field) === name)

export function geometryOfValue(value: unknown, field: string): RecordedShape | null {
  if (field === 'position' && isPlace(value)) return point(value)
  if (field === 'playLine' && isPointArray(value)) return { type: 'LineString', coordinates: value }
  if (!isPlainObject(value) || value.deleted === true) return null
  if (value.kind === 'geometry' && value.valueGeometry) {
    return geometryOfValue(value.valueGeometry, field)
  }
  const entry = Array.isArray(value.fields) && recordedEntry(value.fields, 'geometry')
  if (entry) return geometryOfValue(entry, field)
  if (typeof value.type === 'string' && value.coordinates) {
    return { type: value.type, coordinates: value.coordinates }
  }
  for (const member of ['geometry', 'value', 'shape', 'feature']) {
    const found = geometryOfValue(value[member], field)
    if (found) return found
  }
  if (Array.isArray(value.position)) return geometryOfValue(value.position, 'position')
  return placeOf(value.position) ?? placeOf(value)
}

/** Every line, ring or single point of a shape, as a list of points. */
export function pointListsOf(shape: RecordedShape | null): Point[][] {
  const lists: Point[][] = []
  const walk = (value: unknown) => {
    if (!Array.isArray(value)) return
    if (isPair(value) || isPointArray(value)) {
      const points = (isPair(value) ? [value] : value).filter(isPlace)
      if (points.length > 0) lists.push(points)
    } else {
      value.forEach(walk)
    }
  }
  walk(shape?.coordinates)
  return lists
}

export const pictureSize = { width: 300, height: 200 }
/** What shapes may fill of the picture. */
const room = { width: 260, height: 160 }

/** North up, with both sides of a change at the same place and scale. */
export function previewProjection(lists: readonly (readonly Point[])[]) {
  const points = lists.flat()
  if (points.length === 0) return null
  const longitudes = spanOf(points.map(([lon]) => lon))
  const latitudes = spanOf(points.map(([, lat]) => lat))
  const eastScale = Math.max(0.01, Math.cos((latitudes.middle * Math.PI) / 180))
  const scale = Math.min(
    room.width / Math.max(longitudes.length * eastScale, 0.00001),
    room.height / Math.max(latitudes.length, 0.00001),
  )
  return ([lon, lat]: Point): Point => [
    pictureSize.width / 2 + (lon - longitudes.middle) * eastScale * scale,
    pictureSize.height / 2 - (lat - latitudes.middle) * scale,
  ]
}

export type PreviewProjection = NonNullable<ReturnType<typeof previewProjection>>

function spanOf(values: readonly number[]) {
  const least = values.reduce((a, b) => Math.min(a, b))
  const most = values.reduce((a, b) => Math.max(a, b))
  return { middle: (least + most) / 2, length: most - least }
}

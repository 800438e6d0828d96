/** Reads the values that a course's history records before and after a change, and tells them. */

import { capitalise } from '../../../course/basics/word-forms'
import { isPair, isPlainObject, isPointArray } from '../../../course/catalogs/json-value'
import { metresPerLonDegree, roughMetresPerLatDegree } from '../../../course/geometry/degree-length'
import type { LatLon, Point } from '../../../course/geometry/point'

export const unwrapValue = (value: unknown): unknown =>
  isPlainObject(value) && 'value' in value ? value.value : value

/** Of a field whose value says what kind it is. */
export function typedValueOf(value: unknown): unknown {
  const plain = unwrapValue(value)
  if (!isPlainObject(plain) || !('kind' in plain)) return plain
  return plain.valueText ?? plain.valueNumber ?? plain.valueBoolean ?? plain.valueList ?? null
}

export function lonLatValueOf(value: unknown): LatLon | null {
  const plain = unwrapValue(value)
  return isPair(plain) ? { lon: plain[0], lat: plain[1] } : null
}

const shownLength = 40

export function historyValueText(value: unknown): string {
  const plain = unwrapValue(value) ?? null
  if (plain === null) return '(none)'
  if (typeof plain === 'string') {
    return plain.length > shownLength
      ? `${plain.slice(0, shownLength)}…`
      : plain.replaceAll('_', ' ')
  }
  return typeof plain === 'object' ? 'changed' : String(plain)
}

/** For an id, with the name that the server gives it. */
export const historyValueOrNone = (value: unknown, name: string | undefined, fallback: string) =>
  (unwrapValue(value) ?? '') === '' ? '(none)' : (name ?? fallback)

/** "treeSpacingCm" is "Tree spacing cm". */
export const humanizeFieldName = (field: string): string =>
  capitalise(
    field
      .replace(/^v\//, '')
      .replace(/([a-z])([A-Z])/g, '$1 $2')
      .replace(/[_:/]/g, ' ')
      .toLowerCase(),
  )

/**
 * In metres to the east and, as on the canvas, to the south. All are laid flat alike: at their own
 * latitudes, two outlines of one shape would lie apart.
 */
export function outlinesInMetres(...values: unknown[]): (Point[] | null)[] {
  const outlines = values.map(outlineOf)
  const latitude = outlines.find(outline => outline)?.[0]?.[1] ?? 0
  const eastScale = metresPerLonDegree(latitude)
  return outlines.map(
    outline =>
      outline?.map(([lon, lat]) => [lon * eastScale, -lat * roughMetresPerLatDegree]) ?? null,
  )
}

function outlineOf(value: unknown): readonly Point[] | null {
  const plain = unwrapValue(value)
  const shape = isPlainObject(plain) && isPlainObject(plain.geometry) ? plain.geometry : plain
  if (!isPlainObject(shape)) return null
  const { type, coordinates } = shape
  const depth = type === 'Polygon' ? 1 : type === 'MultiPolygon' ? 2 : 0
  let points = coordinates
  for (let level = 0; level < depth; level++) points = Array.isArray(points) ? points[0] : null
  return isPointArray(points) ? points : null
}

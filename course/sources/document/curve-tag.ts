/** Curves and shaping that players saved on map rows, as JSON text in tags. */

import { isPlace, isPlainObject, type JsonRecord, parseJson } from '../../catalogs/json-value'
import type { OsmTags } from '../../catalogs/osm-element'
import type { Point, Ring } from '../../geometry/point'
import type { CurveRecord } from './prepared-sources'

export type CurveTagEntry = CurveRecord & {
  /** Longitude and latitude of the first point of the ring it belongs to. */
  at: Point
  /** The ring's number of points, a closing one not counted. */
  n: number
}

export function parseCurveTag(value: unknown): CurveTagEntry[] | undefined {
  const parsed = typeof value === 'string' ? parseJson(value) : value
  if (!Array.isArray(parsed)) return undefined
  const entries = parsed.flatMap(entry => readEntry(entry) ?? [])
  return entries.length > 0 ? entries : undefined
}

function readEntry(entry: unknown): CurveTagEntry | undefined {
  if (!isPlainObject(entry)) return undefined
  const { at, n, curveEnabled, curveMode, bezierControls, nodeTypes } = entry
  if (!isPlace(at) || typeof curveEnabled !== 'boolean') return undefined
  if (typeof n !== 'number' || !Number.isInteger(n) || n < 2) return undefined
  if (bezierControls !== undefined && !isControlList(bezierControls)) return undefined
  return {
    at: copyPair(at),
    n,
    curveEnabled,
    ...(typeof curveMode === 'string' && { curveMode }),
    ...(bezierControls && { bezierControls: bezierControls.map(pairs => pairs.map(copyPair)) }),
    ...(Array.isArray(nodeTypes) && { nodeTypes }),
  }
}

const positionTolerance = 1e-9

export function curveEntryFits(entry: CurveTagEntry, ring: Ring): boolean {
  const first = ring[0]
  if (!first || !isNear(entry.at, first)) return false
  const closed = ring.length > 3 && isNear(ring.at(-1)!, first)
  return entry.n === ring.length || (closed && entry.n === ring.length - 1)
}

/** The settings of the tag "tesk:shaping", when there are any. */
export function readShapingTag(tags: OsmTags | undefined): JsonRecord | undefined {
  const text = tags?.['tesk:shaping']
  const shaping = typeof text === 'string' ? parseJson(text) : undefined
  return isPlainObject(shaping) && Object.keys(shaping).length > 0 ? shaping : undefined
}

function isControlList(value: unknown): value is Point[][] {
  return Array.isArray(value) && value.every(pairs => Array.isArray(pairs) && pairs.every(isPlace))
}

function copyPair([x, y]: Point): Point {
  return [x, y]
}

function isNear(a: Point, b: Point): boolean {
  return Math.abs(a[0] - b[0]) <= positionTolerance && Math.abs(a[1] - b[1]) <= positionTolerance
}

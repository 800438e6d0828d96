/**
 * Stored rows in the form that the trace relies on. They were written by several programs over
 * the years, and one odd row must not cost a course all others of its kind.
 */

import { isPlace, isPlainObject, type JsonRecord } from '../../catalogs/json-value'
import type { Line } from '../../geometry/point'
import type { CurveRecord } from '../document/prepared-sources'
import type { GolfHole, GolfShape, GolfShapeRing, HoleRouting } from '../golf/golf-shape'
import type { StoredRock } from './source-provider'
import type { ParkingTierRow } from './trace-input'

const recordsOf = (rows: unknown): JsonRecord[] =>
  Array.isArray(rows) ? rows.filter(isPlainObject) : []

const isLine = (line: unknown): line is Line => Array.isArray(line) && line.every(isPlace)

const isText = (value: unknown): value is string => typeof value === 'string'

/** The members of these types; in stored rows a record or a list may stand anywhere. */
const membersOf = (row: JsonRecord, ...types: string[]) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => types.includes(typeof value)))

const textFields = ['id', 'measured', 'origin', 'title', 'side', 'sourceRef', 'name'] as const

export function readableGolfShapes(rows: unknown): GolfShape[] {
  return recordsOf(rows).flatMap(row => {
    const { kind, hazardType, ref, hole, look, ground, rings } = row
    if (!isText(kind)) return []
    const texts = Object.fromEntries(
      textFields.flatMap(field => (isText(row[field]) ? [[field, row[field]]] : [])),
    )
    return [
      {
        ...membersOf(row, 'boolean'),
        ...texts,
        kind,
        ...((hazardType === 'yellow' || hazardType === 'red') && { hazardType }),
        ...(Number.isFinite(ref) && { ref: ref as number }),
        ...(isPlainObject(hole) && { hole: holeOf(hole) }),
        ...(isPlainObject(look) && { look }),
        ...(!!ground && { ground: storable(ground) }),
        rings: recordsOf(rings).flatMap(readableRing),
      },
    ]
  })
}

const holeOf = (hole: JsonRecord) =>
  membersOf(storable(hole) as JsonRecord, 'string', 'number', 'boolean') as GolfHole

function readableRing({ role, points, source, curve, canvas }: JsonRecord): GolfShapeRing[] {
  if (role !== 'whole' && role !== 'outer' && role !== 'inner') return []
  const places = Array.isArray(points) ? points.filter(isPlace) : []
  if (places.length === 0) return []
  const ring = { role, points: places, source: source as GolfShapeRing['source'] } as const
  // What was stored for every node no longer fits when one of them is gone.
  if (places.length !== (points as unknown[]).length) return [ring]
  return [
    {
      ...ring,
      ...(isCurve(curve) && { curve }),
      ...(isCanvasRing(canvas) && { canvas }),
    },
  ]
}

function isCurve(curve: unknown): curve is CurveRecord {
  return isPlainObject(curve) && hasControls(curve)
}

function isCanvasRing(canvas: unknown): canvas is NonNullable<GolfShapeRing['canvas']> {
  return isPlainObject(canvas) && isText(canvas.at) && isLine(canvas.points) && hasControls(canvas)
}

const hasControls = ({ bezierControls: controls }: JsonRecord) =>
  controls === undefined || controls === null || (Array.isArray(controls) && controls.every(isLine))

/** The value as the prepared sources can hold it. */
function storable(value: unknown): unknown {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (Array.isArray(value)) return value.map(storable)
  if (!isPlainObject(value)) return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([key]) => !key.startsWith('$'))
      .map(([key, member]) => [key, storable(member)]),
  )
}

export function readableRoutings(rows: unknown): HoleRouting[] {
  return recordsOf(rows).map(row => {
    const line = Array.isArray(row.line) ? row.line.filter(isPlace) : []
    return { ...holeOf(row), line }
  })
}

export function readableRocks(rows: unknown): StoredRock[] {
  return recordsOf(rows).flatMap(row => {
    const { lon, lat, diameterM, heightM, yawDeg, source, kind, lengthM } = row as StoredRock
    if (![lon, lat, diameterM, heightM, yawDeg].every(Number.isFinite)) return []
    return [
      {
        lon,
        lat,
        diameterM,
        heightM,
        yawDeg,
        source: String(source),
        ...(isText(kind) && kind !== 'boulder' && { kind }),
        ...(lengthM && Number.isFinite(lengthM) && { lengthM }),
      },
    ]
  })
}

export function readableParkingTiers(rows: unknown): ParkingTierRow[] {
  return recordsOf(rows).flatMap(row => {
    const ring = Array.isArray(row.ring) ? row.ring.filter(isPlace) : []
    return ring.length >= 3 ? [{ id: String(row.id), ring, ramp: row.ramp === true }] : []
  })
}

/**
 * What is known about a ring beyond its points: the map element and stored shape it came
 * from, its curve, water, title and look. It hangs on the identity of the point array, so a
 * ring built anew from another has none of it until `copyRingProvenance` or `markRingPiece`
 * carries it over. A ring changed in place keeps it.
 */

import type { OsmElement, OsmMember } from '../../catalogs/osm-element'
import { samePoint } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'
import { elementOsmRef, isOsmRingSource, osmRingSourceFor } from '../map/osm-ref'
import { type CurveTagEntry, curveEntryFits, parseCurveTag } from './curve-tag'
import type { OsmRingSource, PointList, RingLook, WaterRecord } from './prepared-sources'

type RingFacts = Omit<PointList, 'id' | 'points'> & {
  curveTag?: CurveTagEntry
  /** The ring this one was cut or rebuilt from. */
  sourceRing?: Ring
  piece?: true
  pieceNodes?: PieceNodes
  pointListId?: string
}

/** Per point of a piece, the source ring's node it sits on; null for a new one. */
export type PieceNodes = (number | null)[]

/** What a feature of the layout was built from. */
export type TraceRecord = {
  /** The first ring, or the slot entry of a feature without one, such as a landmark. */
  source: object
  traceRole: string
  piece?: true
  pieceNodes?: PieceNodes
}

/** Features of these roles follow from other shapes: their own points cannot be edited. */
export const derivedTraceRoles: ReadonlySet<string> = new Set([
  'fairway-semi-rough',
  'green-collar',
  'auto-water-hazard',
  'water-hazard-outline',
  'water-hazard-cutout',
])

const ringFacts = new WeakMap<object, RingFacts>()
const valueUnitIds = new WeakMap<object, string>()
const traceRecords = new WeakMap<object, TraceRecord>()

function factsOf(ring: Line): RingFacts {
  let facts = ringFacts.get(ring)
  if (!facts) ringFacts.set(ring, (facts = {}))
  return facts
}

type Missing = null | undefined

const fact =
  <Name extends keyof RingFacts>(name: Name) =>
  (ring: Line): RingFacts[Name] =>
    ringFacts.get(ring)?.[name]

/** What is missing changes nothing. */
const factSetter =
  <Name extends keyof RingFacts>(
    name: Name,
    copyOf = (value: NonNullable<RingFacts[Name]>): RingFacts[Name] => value,
  ) =>
  <R extends Line>(ring: R, value: RingFacts[Name] | Missing): R => {
    if (value) factsOf(ring)[name] = copyOf(value)
    return ring
  }

// The map element

export function setRingOsmRef<R extends Line>(ring: R, ref: string | Missing): R {
  if (!ref) return ring
  const facts = factsOf(ring)
  if (facts.osmSource?.elementRef !== ref) delete facts.osmSource
  facts.osmRef = ref
  return ring
}

export const ringOsmRef = fact('osmRef')

export function setOsmRingSource<R extends Line>(ring: R, source: OsmRingSource): R {
  if (!isOsmRingSource(source)) throw new Error('Invalid OSM ring source')
  const facts = factsOf(ring)
  facts.osmRef = source.elementRef
  facts.osmSource = copySource(source)
  return ring
}

/** Stores the source only when the ring can really be the way's own nodes. */
export function setOsmRingSourceChecked<R extends Line>(
  ring: R,
  source: OsmRingSource | Missing,
  geometry: 'polygon' | 'line',
): R {
  const facts = factsOf(ring)
  delete facts.osmSource
  const isPolygon = geometry === 'polygon'
  if (!source || ring.length < (isPolygon ? 4 : 2)) return ring
  if (isPolygon && !samePoint(ring[0]!, ring.at(-1)!)) return ring
  if (facts.osmRef && facts.osmRef !== source.elementRef) return ring
  facts.osmSource = copySource(source)
  return ring
}

export function osmRingSourceOf(ring: Line): OsmRingSource | undefined {
  const source = ringFacts.get(ring)?.osmSource
  return source && copySource(source)
}

function copySource({ elementRef, memberRef, memberRole }: OsmRingSource): OsmRingSource {
  return { elementRef, memberRef, memberRole }
}

/** Takes over the saved curve and the source of a ring just read from a map row. */
export function attachRingOrigin<R extends Line>(
  ring: R,
  element: OsmElement,
  geometry: 'polygon' | 'line',
  member?: OsmMember,
): R {
  readCurveTag(ring, element)
  setOsmRingSourceChecked(ring, osmRingSourceFor(element, member), geometry)
  // An outline that is not one whole way is known by its element alone.
  return osmRingSourceOf(ring) ? ring : setRingOsmRef(ring, elementOsmRef(element))
}

// The stored shape, its title and look

export const setRingShape = factSetter('shape', shape => ({ ...shape }))
export const ringShapeOf = fact('shape')

export function markPredicted<R extends Line>(ring: R): R {
  factsOf(ring).predicted = true
  return ring
}

export function isPredicted(ring: Line): boolean {
  return ringFacts.get(ring)?.predicted === true
}

export const setRingTitle = factSetter('title')
export const ringTitleOf = fact('title')

export function setRingLook<R extends Line>(ring: R, look: RingLook | Missing): R {
  if (look && Object.keys(look).length > 0) factsOf(ring).look = { ...look }
  return ring
}

/** The ring's own look, or that of the ring it was made from. */
export function ringLookOf(ring: Line): RingLook | undefined {
  return ringFacts.get(ring)?.look ?? ringFacts.get(sourceRingOf(ring))?.look
}

// Boundaries

export const setRingBoundary = factSetter('boundary', boundary => ({ ...boundary }))
export const ringBoundaryOf = fact('boundary')

export function ringBoundaryOrigin(ring: Line): string | undefined {
  return ringBoundaryOf(ring)?.origin
}

/** Drawn or edited by a player. */
export function isPlayerBoundary(ring: Line): boolean {
  const boundary = ringBoundaryOf(ring)
  return boundary?.origin === 'player' || boundary?.edited === true
}

export function isInnerBoundary(ring: Line): boolean {
  return ringBoundaryOf(ring)?.inner === true
}

// Water

export const setRingWater = factSetter('water', copyWater)

export function ringWaterOf(ring: Line): WaterRecord | undefined {
  const water = ringFacts.get(ring)?.water
  return water && copyWater(water)
}

// Two rings that held one list of stretches could not be written to the document.
function copyWater(water: WaterRecord): WaterRecord {
  if (!water.stretches) return { ...water }
  const stretches = water.stretches.map(({ at, banks }) => ({
    at: [at[0], at[1]] as Point,
    banks: banks.map(bank => bank && { ...bank }),
  }))
  return { ...water, stretches }
}

export const setRingWaterKind = factSetter('waterKind')
export const ringWaterKindOf = fact('waterKind')

// Curves

export const setRingCurve = factSetter('curve')
export const ringCurveOf = fact('curve')

/** Remembers which saved curve of the map row belongs to this ring in longitude and latitude. */
export function readCurveTag<R extends Line>(ring: R, element: Pick<OsmElement, 'tags'>): R {
  const entries = parseCurveTag(element.tags?.['teskgolf:curve'])
  const entry = entries?.find(candidate => curveEntryFits(candidate, ring))
  if (entry) factsOf(ring).curveTag = entry
  return ring
}

/** Brings the saved curve along when a ring is projected onto the canvas. */
export function projectRingCurve<R extends Line>(
  newRing: R,
  sourceRing: Line,
  project: (x: number, y: number) => Point,
): R {
  const entry = ringFacts.get(sourceRing)?.curveTag
  if (!entry || newRing.length !== sourceRing.length) return newRing
  const { at: _at, n: _n, ...curve } = entry
  if (curve.bezierControls) {
    curve.bezierControls = curve.bezierControls.map(controls =>
      controls.map(([x, y]) => project(x, y)),
    )
    // A control far off the map has no place on the canvas, and its curve could not be stored.
    if (!curve.bezierControls.flat(2).every(Number.isFinite)) return newRing
  }
  return setRingCurve(newRing, curve)
}

// Rings made from rings

/** The first ring this one was made from, or the ring itself. */
export function sourceRingOf(ring: Line): Ring {
  return ringFacts.get(ring)?.sourceRing ?? ring
}

export function markRingPiece<R extends Line>(
  piece: R,
  sourceRing: Line,
  nodes?: PieceNodes | null,
): R {
  const facts = factsOf(piece)
  facts.sourceRing = sourceRingOf(sourceRing)
  facts.piece = true
  if (nodes && nodes.length === piece.length) facts.pieceNodes = [...nodes]
  return piece
}

const carriedOver = [
  'osmRef',
  'osmSource',
  'shape',
  'water',
  'waterKind',
  'predicted',
  'title',
] as const

/**
 * Gives a ring that was clipped, simplified or offset what its original had. The curve comes
 * along only when the points are still the same; the look is found through the source ring.
 */
export function copyRingProvenance<R extends Line>(target: R, source: Line): R {
  if (target === source) return target
  const from = ringFacts.get(source) ?? {}
  const facts = factsOf(target)
  for (const name of carriedOver) setOrDelete(facts, name, from[name])
  facts.sourceRing = sourceRingOf(source)
  if (from.curve && sameRingPoints(target, source)) facts.curve = from.curve
  return target
}

function setOrDelete<K extends keyof RingFacts>(facts: RingFacts, key: K, value: RingFacts[K]) {
  if (value === undefined) delete facts[key]
  else facts[key] = value
}

export function sameRingPoints(a: Line, b: Line): boolean {
  return a.length === b.length && a.every((point, index) => samePoint(point, b[index]!))
}

// Ids of the prepared sources

export function setRingPointListId<R extends Line>(ring: R, id: string): R {
  factsOf(ring).pointListId = id
  return ring
}

export function ringPointListId(ring: Line): string | undefined {
  return ringFacts.get(sourceRingOf(ring))?.pointListId
}

export function setValueUnitId<V extends object>(value: V, id: string): V {
  valueUnitIds.set(value, id)
  return value
}

export function valueUnitId(value: object): string | undefined {
  return valueUnitIds.get(value)
}

// Features of the layout

export function markTracedRing<F extends object>(
  feature: F,
  sourceRing: Line,
  traceRole: string,
): F {
  const facts = ringFacts.get(sourceRing)
  traceRecords.set(feature, {
    source: sourceRingOf(sourceRing),
    traceRole,
    ...(facts?.piece && { piece: true }),
    ...(facts?.pieceNodes && { pieceNodes: [...facts.pieceNodes] }),
  })
  return feature
}

export function markTracedValue<F extends object>(
  feature: F,
  source: object,
  traceRole: string,
): F {
  const first = Array.isArray(source) ? sourceRingOf(source) : source
  traceRecords.set(feature, { source: first, traceRole })
  return feature
}

export function tracedRecordOf(feature: object): TraceRecord | undefined {
  return traceRecords.get(feature)
}

import type { Line, Ring } from '../../geometry/point'
import type { CurveRecord, OsmRingSource, RingLook } from '../document/prepared-sources'

export type GolfShapeKind =
  | 'tee'
  | 'green'
  | 'fairway'
  | 'bunker'
  | 'rough'
  | 'fringe'
  | 'semiRough'
  | 'deepRough'
  | 'desert'
  | 'pineStraw'
  | 'waterHazard'
  | 'path'
  | 'hole'
  | 'pin'
  | 'outOfBounds'

/** One golf surface, line or pin of a course in longitude and latitude. */
export type GolfShape = {
  /** Missing on shapes read from map rows. */
  id?: string
  /** Stored rows may hold kinds this program does not know; those are passed over. */
  kind: GolfShapeKind | (string & {})
  rings: GolfShapeRing[]
  /** "lidar": traced on the ground survey, so the map's offset does not apply. */
  measured?: string | null
  origin?: string | null
  predicted?: boolean
  title?: string | null
  look?: RingLook | null
  side?: string | null
  geometryEdited?: boolean
  edited?: boolean
  removed?: boolean
  sourceRef?: string | null
  hole?: GolfHole | null
  hazardType?: 'yellow' | 'red' | null
  mappedAsWater?: boolean
  area?: boolean
  ref?: number | null
  name?: string | null
  ground?: unknown
}

export type GolfShapeRing = {
  role: 'whole' | 'outer' | 'inner'
  /** Longitude and latitude; a closed ring repeats its first point. */
  points: Ring
  source?: OsmRingSource | null
  curve?: CurveRecord | null
  /** The ring as it was placed on the canvas named by `at`. */
  canvas?: { at: string; points: Ring; bezierControls?: Line[] | null } | null
}

export type GolfHole = {
  id?: string
  number: number
  shortVariant?: boolean
  par?: number
  handicap?: number
  course?: string
  name?: string
}

/** A hole line from the course directory. */
export type HoleRouting = {
  id?: string | null
  number: number
  par?: number | null
  handicap?: number | null
  line: Line
}

/** The directory's hole lines, in the form of stored shapes. */
export function holeShapesFromRoutings(routings: readonly HoleRouting[]): GolfShape[] {
  return routings
    .filter(({ line }) => line.length >= 2)
    .map(({ id, number, par, handicap, line }) => ({
      kind: 'hole',
      rings: [{ role: 'whole', points: line }],
      hole: { ...(id && { id }), number, ...(par && { par }), ...(handicap && { handicap }) },
    }))
}

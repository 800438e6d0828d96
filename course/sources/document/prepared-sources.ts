/**
 * The prepared sources of a course: everything its trace found, with every ring and line
 * written once, and the edits that are stored against the ids in it.
 */
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import type { Line, Point, Ring } from '../../geometry/point'

export type PreparedSources = {
  version: 1
  /** The trace result with its slot lists and point arrays replaced by references. */
  context: Record<string, unknown>
  units: SourceUnit[]
  pointLists: PointList[]
}

export type SourceUnit = {
  id: string
  slot: SourceSlot
  /** Any JSON value; {"$pts": id} stands for a point array, {"$unit": id} for an earlier unit. */
  value: unknown
}

export type PointList = {
  id: string
  points: Ring
  osmRef?: string
  osmSource?: OsmRingSource
  curve?: CurveRecord
  shape?: ShapeRef
  water?: WaterRecord
  waterKind?: WaterKind
  predicted?: true
  title?: string
  look?: RingLook
  boundary?: BoundaryRecord
}

/** The element and the way whose nodes made a ring. */
export type OsmRingSource = {
  elementRef: string
  memberRef: string
  memberRole: 'whole' | 'outer' | 'inner'
}

/** The stored golf shape a ring belongs to, and which of its rings it is. */
export type ShapeRef = {
  shapeId: string
  ring: number
  origin?: string
  /** Traced on the ground survey, so the map's offset does not apply. */
  surveyed?: true
  edited?: true
  /** Counts the pieces when a ring was cut into several. */
  piece?: number
}

export type BoundaryRecord = {
  inner: boolean
  origin: string
  edited?: true
  /** The points were changed after tracing. */
  shaped?: true
}

export type CurveRecord = {
  curveEnabled: boolean
  curveMode?: string
  /** One entry per segment: empty for a straight one, two control points for a cubic one. */
  bezierControls?: Line[]
  nodeTypes?: unknown[]
}

export type RingLook = Record<string, unknown>

export type WaterKind = 'lake' | 'pond' | 'river' | 'stream' | 'sea'
export type PenaltyAreaType = 'yellow' | 'red'
export type WaterEdgeType = 'wall' | 'lined' | 'rocks' | 'reeds' | 'sand' | 'longGrass' | 'turf'
export type WaterBankType = 'mown' | 'fescue' | 'wooded' | 'bare' | 'mixed'

export type WaterRecord = {
  id?: string
  key?: string
  hazardType?: PenaltyAreaType
  edgeType?: WaterEdgeType
  bankType?: WaterBankType
  wallMaterial?: 'masonry'
  kind?: WaterKind
  stretches?: WaterStretch[]
}

/** What the shore looks like from one node of a water ring on. */
export type WaterStretch = {
  at: Point
  banks: ({ edge: WaterEdgeType; bank?: WaterBankType } | null)[]
}

/** A point list brought by an edit; it never carries provenance, and its water has no row yet. */
export type NewPointList = Pick<PointList, 'id' | 'points' | 'curve' | 'water'>

export type SourceEdit =
  | { op: 'points'; pointsId: string; points: Ring; curve?: CurveRecord | null }
  | {
      op: 'unit'
      unitId: string
      value: unknown
      /** What the course had when the edit was made. */
      from?: unknown
    }
  | {
      op: 'add'
      unitId: string
      slot: SourceSlot
      value: unknown
      pointLists: NewPointList[]
      after?: string | null
      /** The units of the course whose place it takes: a part of a shape that was split, say. */
      insteadOf?: readonly string[]
    }
  | { op: 'remove'; unitId: string }
  | {
      op: 'slots'
      editId: string
      slots: { slot: SourceSlot; units: { id: string; value: unknown }[] }[]
      pointLists: NewPointList[]
    }

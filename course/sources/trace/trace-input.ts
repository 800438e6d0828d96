/** What a course is traced from: how its canvas lies, and the rows that are stored for it. */

import type { OsmElement } from '../../catalogs/osm-element'
import type { Frame } from '../../geometry/frame'
import type { Ring } from '../../geometry/point'
import type { GolfShape, HoleRouting } from '../golf/golf-shape'
import type { HoleElementMove } from '../golf/hole-element-move'
import type { TreeTileRow } from '../trees/tree-tile-row'

export type TraceInput = Frame & {
  /** Side of a wider square out to the horizon. */
  horizonCanvasSize?: number
  /** An empty list switches the layer of that name off. */
  partSources?: Record<string, unknown[]>
  /** When set, the holes come from `holeRoutings`. */
  directoryId?: string | null
  holeRoutings?: HoleRouting[]
  minMaxInner?: { sizeMeters: number; minMeters: number; maxMeters: number } | null
  rawHeightmapUrl?: string | null
  /** The rest is read by the layout builder, not by the trace. */
  holes?: CourseHole[]
  holeElementMoves?: HoleElementMove[]
  frozenHoles?: number[]
  nativeGround?: 'parkland' | 'desert'
  cartPathWidthM?: number | null
  terrainTier?: string | null
}

export type CourseHole = { number: number; par?: number | null; handicapIndex?: number | null }

/** The map tables by name, such as "roads" or "buildings". */
export type MapTables = Record<string, { elements: OsmElement[] }>

export type CourseRows = {
  /** The map rows count as read only when this is set. */
  revision?: number | string | null
  map?: MapTables | null
  golf?: GolfShape[] | null
  parkingTiers: ParkingTierRow[]
  rocks: RockRow[]
  treeTiles: TreeTileText[]
  treeStores: unknown[]
}

export type ParkingTierRow = { id: string; ring: Ring; ramp?: boolean }

export type RockRow = {
  lon: number
  lat: number
  diameterM: number
  heightM: number
  yawDeg: number
  /** "generated" when nobody placed it. */
  source: string
  kind: string
  lengthM?: number
}

/** A tree tile with its bytes as base64 text. */
export type TreeTileText = Omit<TreeTileRow, 'trees' | 'affine'> & { trees: string }

/**
 * The records that a course draft is made of: one for each thing a player changed. The studio
 * makes them, the server stores them as JSON, and a submitted draft is a list of them.
 *
 * A change keeps its identity as an object from the gesture that made it to the save that sends
 * it: never copy one without changing it.
 */
import type { TreeMixEntry } from '../../catalogs/trees/tree-mix'
import type { LatLon, Point, Ring } from '../../geometry/point'
import type { SourceEdit } from '../../sources/document/prepared-sources'
import type { LayoutAdd, LayoutMove, LayoutOp, LayoutRemove, LayoutRetag } from './layout-ops'

export type { LayoutAdd, LayoutMove, LayoutOp, LayoutRemove, LayoutRetag, SourceEdit }

export type CardValue = string | number | boolean | null
export type CardField = { table: string; rowId: string; field: string }
export type CardTable = 'clubs' | 'courses' | 'tees' | 'holes' | 'hole_tees'

/** Ready words that the server may send with a change. */
export type ChangeWords = {
  what: string
  from?: string | null
  to?: string | null
  details?: string[]
}

/** By hole number. */
export type ByHole<Value> = { [holeNumber: string]: Value }

export type FieldChange = CardField & {
  op: 'field'
  value: CardValue
  /** What the server held when the edit began. */
  from: CardValue
  words?: ChangeWords
}

export type AddClub = {
  op: 'addClub'
  name: string
  address: string | null
  cityId: string | null
}

export type NewHole = {
  number: number
  par: number | null
  handicap: number | null
  parWomen: number | null
  handicapWomen: number | null
}

export type AddHoles = {
  op: 'addHoles'
  holes: NewHole[]
  /** A course of nine holes becomes one of eighteen. */
  convertNine?: true
}

export type AddTee = {
  op: 'addTee'
  name: string
  isCombo: boolean
  /** The tee that each hole is played from; combination tees only. */
  playsFrom?: ByHole<string>
  yardages?: ByHole<number>
  pars?: ByHole<number>
  colorHex?: string
  ratings?: { [field: string]: number }
  /** The tee as it went in, where this is to take its place. */
  published?: AddTee
}

export type AddYardages = {
  op: 'addYardages'
  teeId: string
  yardages: ByHole<number>
  pars?: ByHole<number>
}

export type RemoveTee = { op: 'removeTee'; name: string }

export type CardChange = FieldChange | AddClub | AddHoles | AddTee | AddYardages | RemoveTee

/** Metres on the canvas. */
export type Offset = { x: number; y: number }

export type SurveyOffset = { op: 'surveyOffset'; offset: Offset; from: Offset | null }
export type CanopyOffset = { op: 'canopyOffset'; offset: Offset; from: Offset | null }
export type OverlayOffset = {
  op: 'overlayOffset'
  overlay: string
  /** The imagery build that was aligned. */
  buildId: string
  offset: Offset
  from: Offset | null
}

export type AlignChange = SurveyOffset | CanopyOffset | OverlayOffset

export type FootprintFields<Value = number> = {
  centerLat: Value
  centerLon: Value
  innerMeters: Value
  outerMeters: Value
  widthMeters: Value
  lengthMeters: Value
}

export type CanvasChange = Omit<FootprintFields, 'widthMeters' | 'lengthMeters'> & {
  op: 'canvas'
  /** Missing in drafts from before footprints had two sides. */
  widthMeters?: number | null
  lengthMeters?: number | null
  from?: FootprintFields<number | null>
  /** The server's own footprint changes may be about one nine of a course. */
  nine?: unknown
}

export type Surroundings = {
  mode: 'auto' | 'manual'
  outerMeters?: number | null
  /** Null for no horizon. */
  horizonMeters?: number | null
}

export type SurroundingsChange = Surroundings & { op: 'surroundings'; from?: Surroundings }

export type TerrainChange = CanvasChange | SurroundingsChange

export type HoleOrder = { op: 'holeOrder'; order: number[] }

export type LookChange = { op: 'look'; field: string; value: string; from: string | null }

export type TreeEdit =
  | {
      op: 'add'
      ref: string
      tree: LatLon & {
        heightM?: number | null
        crownM?: number | null
        group?: string | null
        species?: string | null
      }
    }
  | { op: 'fill'; ref: string; trees: Point[]; species?: (string | null)[] }
  | { op: 'remove'; id: string }
  | ({ op: 'removeTraced'; source: string } & LatLon)
  | ({ op: 'move'; id: string } & LatLon)
  | { op: 'size'; id: string; heightM: number | null; crownM: number | null }
  | {
      op: 'species'
      id: string
      species: string | null
      /** It was the mix's pick, and stays now. */
      fromMix?: true
    }
  | {
      op: 'area'
      ref?: string
      areaId: string | null
      polygons?: Ring[][]
      was?: Ring[][]
      spacingM: number
      mix: TreeMixEntry[] | null
    }
  | { op: 'areaRemove'; areaId: string; was?: Ring[][] }
  | { op: 'areaTitle'; areaId: string; title: string | null }

export type RockEdit =
  | ({
      op: 'add'
      ref: string
      diameterM: number
      heightM: number
      yawDeg?: number
      kind?: string
    } & LatLon)
  | { op: 'remove'; id: string }
  | ({
      op: 'removeLaid'
      sourceRef: string
      diameterM: number
      heightM: number
      yawDeg: number
    } & LatLon)
  | ({ op: 'move'; id: string } & LatLon)
  | { op: 'size'; id: string; diameterM: number; heightM: number }

export type WaterField = 'hazardType' | 'edgeType' | 'kind'

export type TreeChange = { op: 'tree'; edit: TreeEdit }
export type RockChange = { op: 'rock'; edit: RockEdit }
export type WaterChange = {
  op: 'water'
  waterId: string
  field: WaterField
  value: string
  from: string | null
}
export type WaterStretchChange = {
  op: 'waterStretch'
  waterId: string
  /** A node of the water's outline on the canvas. */
  at: Point
  /** The left or right bank; lines only. */
  side?: 0 | 1
  /** Null for the water's own edge. */
  edge: string | null
  from?: string | null
}
/** Ground reshaped in one block of the ground grid. */
export type GroundBlockChange = {
  op: 'groundBlock'
  row: number
  col: number
  terrainId: string
  /** Empty for ground as it was surveyed. */
  deltasCm: number[]
  from: number[] | null
}
/** The server's row of a shape: an id, or the map element it came from. */
export type ShapeRow = { table: string; id?: string; ref?: string }
export type ShapeSettingChange = {
  op: 'shapeSetting'
  row: ShapeRow
  attribute: string
  value: string
  from?: string | null
}

export type LayerChange =
  | TreeChange
  | RockChange
  | WaterChange
  | WaterStretchChange
  | GroundBlockChange
  | ShapeSettingChange

/** Duplicate listings become one course. */
export type MergeListings = {
  op: 'mergeListings'
  courseIds: string[]
  survivorId: string
  nameFrom: string
  cardFrom: string
}

/** Made by the server alone, when a design of the editor project becomes a course. */
export type ImportedChange =
  | { op: 'ue5Shapes'; shapes: unknown[] }
  | { op: 'labelShapes'; shapes: unknown[] }
  | { op: 'customAssets'; placements: unknown[] }

/**
 * Every kind this program knows. A draft from the server can hold others, made by a newer
 * program: they travel as this type too, and are kept as they came. So no `switch` over `op` may
 * do without a way for the rest.
 */
export type DraftChange =
  | CardChange
  | AlignChange
  | TerrainChange
  | LayoutOp
  | HoleOrder
  | LookChange
  | SourceEdit
  | LayerChange
  | MergeListings
  | ImportedChange

/** What one gesture on the map makes. */
export type MapBatchChange = SourceEdit | LayerChange | HoleOrder

export type SlotName = 'terrain' | 'layout'

/** The place in the draft that a change was taken from. */
export type DraftOrigin =
  | { part: 'card'; key?: string }
  | { part: 'slot'; slot: SlotName; key: string }
  | { part: 'align' | 'look' | 'map' | 'layers' | 'merge' }

export type DraftLine = { change: DraftChange; origin: DraftOrigin }

/** How a player settled a clash with somebody else's change. */
export type ConflictResolution =
  | { keep: 'theirs' }
  /** `from` is what the server holds now. */
  | { keep: 'mine'; from: unknown }

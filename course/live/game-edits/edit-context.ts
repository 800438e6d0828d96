import type { DraftChange, ShapeRow } from '../../draft/changes/draft-change'
import type { RockRecord } from '../../draft/plants/rock-edits'
import type { Frame } from '../../geometry/frame'
import type { LatLon, Ring } from '../../geometry/point'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import type { HoleElementKind } from '../../sources/golf/hole-element-move'
import type { CanvasBlock } from '../ground-grid'
import type { LiveProjection } from '../live-payload'

/** A tee, aim point or pin, where the draft has it. */
export type PlacedElement = {
  key: string
  kind: HoleElementKind
  label: string | null
  holeNumber: number
  at: LatLon
}

export type GameRock = Omit<RockRecord, 'id' | 'lengthM' | 'source'> & {
  /** Missing for a rock that was laid with the course. */
  id?: string | null
}

/** Heights by grid cell, and as the game has them. */
export type GroundContext = {
  terrainId: string | null
  /** By `canvasBlockKey`; later edits build on what earlier ones left in it. */
  field: Map<string, CanvasBlock>
  /** The draft's own heights, else the stored ones. */
  blockOf(row: number, col: number): readonly number[] | null
  storedOf(row: number, col: number): readonly number[] | null
}

/** The tees, aim points and pins, and the canvas that the game has them on. */
export type LayoutContext = {
  projection: LiveProjection
  elementOf(key: string): PlacedElement | null
}

/** What a player in the game may refer to, as the draft has it. */
export type GameEditContext = LayoutContext & {
  lookOf(field: string): string | null
  /** Null while the course's map is not open. */
  sources: PreparedSources | null
  frame: Frame | null
  newId(): string
  rowOfShape(shapeId: string): ShapeRow | null
  listOfShape(shapeId: string): string | null
  treeAt(lon: number, lat: number): string | null
  hasTree?(id: string): boolean
  assignedSpeciesOf(treeId: string): string | null
  /** An area of trees, by what the game calls it. */
  areaOf(id: string): { id: string; polygons: Ring[][] } | null
  /** What the draft calls an area that the game draws. */
  areaRefFor(name: string): string
  rockOf(id: string): GameRock | null
  rockAt(lon: number, lat: number): GameRock | null
  settingOf?(row: ShapeRow, attribute: string): string | null
  ground: GroundContext | null
}

/** The changes that an edit becomes, or why it can't be taken. */
export type Taken = DraftChange[] | { refused: string }

export const refuse = (refused: string) => ({ refused })

export const mapNotOpen = refuse("The course's map isn't open yet")

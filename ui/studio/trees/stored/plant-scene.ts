/** What the layer of trees and rocks shows, and whom it asks about taps and drags. */
import type { RockRecord } from '../../../../course/draft/plants/rock-edits'
import type { TreeSet } from './tree-set'

/** A tree or a rock on the canvas, with its diameter. */
export type PlantSpot = { kind: 'tree' | 'rock'; x: number; y: number; d: number }

export type ShownRock = PlantSpot & { rock: RockRecord }

/** What a tap does: it places one, picks what is there, or adds that to what is picked or takes it off. */
export type PlantTap = PlantSpot['kind'] | 'pick' | 'toggle'

export type PlantScene = {
  trees: readonly TreeSet[]
  /** Whether these are only the trees that the player looks for. */
  isSearched: boolean
  rocks: readonly PlantSpot[]
  picked: readonly PlantSpot[]
  onTap(x: number, y: number, reach: number, tap: PlantTap): void
  /** What a press there would pick; null leaves the press to the map. */
  plantAt(x: number, y: number, reach: number): PlantSpot | null
  /** False when the plant stays where it was. */
  onDrag(x: number, y: number, plant: PlantSpot): boolean
}

/** A plant on its way, and where to. */
export type PlantDrag = { plant: PlantSpot; x: number; y: number }

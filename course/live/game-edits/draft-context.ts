/** What the game's edits refer to, read from the draft at the moment they are taken. */
import type { DraftChange } from '../../draft/changes/draft-change'
import { holeAnchorIndex } from '../../layout/holes/hole-anchors'
import { applyHoleElementMoves } from '../../layout/holes/hole-element-moves'
import type { HoleLayout } from '../../layout/layout-document'
import { canvasUnprojectorOf } from '../../sources/trace/canvas-datum'
import { canvasBlockKey, type GridBlock, groundBlockKey } from '../ground-grid'
import { groundBlocksInForce, lastGroundChanges } from '../ground-in-force'
import { addedElementIndex, elementMovesOf } from '../live-layout'
import { canvasGroundBlocks, type LiveProjection } from '../live-payload'
import type { GroundContext, LayoutContext } from './edit-context'

export function layoutContextFor(
  projection: LiveProjection,
  holeLayouts: readonly HoleLayout[],
  layoutChanges: readonly DraftChange[],
): LayoutContext {
  const layouts = applyHoleElementMoves(holeLayouts, elementMovesOf(layoutChanges), projection)
  const anchors = holeAnchorIndex(layouts)
  const toLonLat = canvasUnprojectorOf(projection)
  const elementOf = (elementKey: string) => {
    const anchor = anchors.get(elementKey)
    if (!anchor) return null
    const { id, key, kind, label, holeNumber, x, y } = anchor
    const [lon, lat] = toLonLat(x, y)
    const isAdded = id !== undefined && addedElementIndex(id) !== null
    return { key: isAdded ? id : key, kind, label, holeNumber, at: { lon, lat } }
  }
  return { projection, elementOf }
}

export type StoredGround = { terrainId?: string | null; blocks: readonly GridBlock[] }

/**
 * Keeps the ground as the game has it from run to run, since each conversion blurs it a little. When
 * anyone else has changed the ground meanwhile, it is made anew: the game's next edit beside it
 * would bring the old ground back.
 */
export function groundKeeper() {
  let field: GroundContext['field'] | null = null
  let known = new Map<string, readonly number[]>()

  const cellsOf = (stored: StoredGround, changes: readonly DraftChange[]) =>
    new Map(
      groundBlocksInForce(stored.blocks, changes).map(block => [
        groundBlockKey(block),
        block.deltasCm,
      ]),
    )

  return {
    groundContextFor(
      stored: StoredGround,
      changes: readonly DraftChange[],
      projection: LiveProjection,
    ): GroundContext {
      const cells = cellsOf(stored, changes)
      const isKnown =
        cells.size === known.size && [...cells].every(([key, deltas]) => known.get(key) === deltas)
      if (!field || !isKnown) {
        const blocks = canvasGroundBlocks(stored.blocks, changes, projection)
        field = new Map(blocks.map(block => [canvasBlockKey(block), block]))
        known = cells
      }
      const drafted = lastGroundChanges(changes)
      const storedBlocks = new Map(stored.blocks.map(block => [groundBlockKey(block), block]))
      const storedOf = (row: number, col: number) =>
        storedBlocks.get(groundBlockKey({ row, col }))?.deltasCm ?? null
      return {
        terrainId: stored.terrainId ?? stored.blocks[0]?.terrainId ?? null,
        field,
        storedOf,
        blockOf: (row, col) =>
          drafted.get(groundBlockKey({ row, col }))?.deltasCm ?? storedOf(row, col),
      }
    },
    /** After the game's edits were filed: the draft's ground is what the field holds. */
    filed(stored: StoredGround, changes: readonly DraftChange[]) {
      known = cellsOf(stored, changes)
    },
  }
}

/** The trees and rocks of a draft, as the files that the running game reads. */

import { memoizeLatest } from '../basics/memoize-latest'
import { memoizePerRecord } from '../basics/memoize-per-record'
import { onTurfTest, type TurfTest } from '../catalogs/surfaces/turf-test'
import type { MixShare } from '../catalogs/trees/regional-planting-mixes'
import type { DraftChange } from '../draft/changes/draft-change'
import { applyRockEdits, type RockRecord, rockKey } from '../draft/plants/rock-edits'
import { applyTreeEditsToTiles, type CanopyShift } from '../draft/plants/tree-tile-edits'
import type { AxisBox, Projector } from '../geometry/point'
import type { LayoutFeature } from '../layout/layout-document'
import { placeableRocks } from '../layout/rocks/rock-placement'
import { writeRocksFile } from '../layout/rocks/rocks-file'
import { rocksToCanvas } from '../sources/trace/rocks-to-canvas'
import { writeTreeBundle } from '../sources/trees/tree-bundle'
import { stampMixSpecies } from '../sources/trees/tree-lookups'
import {
  cropTreeTiles,
  type TreeTileRow,
  withTreeTileAffines,
} from '../sources/trees/tree-tile-row'
import { steadyList } from './steady-list'

type Mix = readonly Readonly<MixShare>[]

/** Courses have up to 100,000 trees: a tile is only worked out anew when it has changed. */
const placedTile = memoizePerRecord(
  (
    row: TreeTileRow,
    toCanvas: Projector,
    box: AxisBox | null,
    mix: Mix,
    onTurf: TurfTest | null,
  ) => {
    // The tile gets its affine first, because both the crop and the species stamp work on the
    // placed tile. A null box keeps the whole tile.
    const placed = withTreeTileAffines([row], toCanvas)
    return stampMixSpecies(box ? cropTreeTiles(placed, box) : placed, mix, onTurf)
  },
)

export function liveTreeBundle(
  rows: readonly TreeTileRow[],
  changes: readonly DraftChange[],
  toCanvas: Projector,
  mix: Mix,
  onTurf: TurfTest | null = null,
  shift: CanopyShift | null = null,
  box: AxisBox | null = null,
): Uint8Array<ArrayBuffer> {
  // Goes empty into the edits and from there into the bundle writer, so the edits have to run
  // before anything is written.
  const renames = new Map<string, string>()
  // Without a result from the edits the stored rows are used as they are, so that `placedTile`
  // meets the same records again.
  const edited = applyTreeEditsToTiles(rows, changes, shift, renames) ?? rows
  // Each tile is placed by itself: one that throws adds nothing, and the others still reach the
  // bundle.
  const placed = edited.flatMap(row => {
    try {
      return placedTile(row, toCanvas, box, mix, onTurf)
    } catch {
      // A tile that cannot be read.
      return []
    }
  })
  return writeTreeBundle(placed, renames)
}

export function liveRocksFile(
  rocks: readonly RockRecord[],
  changes: readonly DraftChange[],
  toCanvas: Projector,
  canvasSize: number,
  features: readonly LayoutFeature[],
): string {
  // The id is set on a copy after the edits, so the records passed in keep theirs.
  const named = applyRockEdits(rocks, changes).map(rock => ({ ...rock, id: rockKey(rock) }))
  const placed = rocksToCanvas(named, toCanvas, canvasSize)
  // The rocks are compared with the features only after they have been brought onto the canvas.
  return writeRocksFile(placeableRocks(placed, features), canvasSize)
}

export type Plants = {
  /**
   * Null for trees or rocks gives null for that file, while the other one is still made.
   */
  trees: readonly TreeTileRow[] | null
  rocks: readonly RockRecord[] | null
  mix: Mix
  toCanvas: Projector
  canvasSize: number
  shift: CanopyShift | null
  box: AxisBox
}

/** Gives both files again until something they are made from has changed. */
export function plantsForTheGame() {
  // Trees and rocks each have their own list, so that a change to a tree need not disturb the
  // rocks file, nor a rock the tree bundle.
  const treeChanges = steadyList<DraftChange>()
  const rockChanges = steadyList<DraftChange>()
  const features = steadyList<LayoutFeature>()
  const turfTest = memoizeLatest(onTurfTest)
  const treeFile = memoizeLatest(liveTreeBundle)
  const rocksFile = memoizeLatest(liveRocksFile)
  return (
    { trees, rocks, mix, toCanvas, canvasSize, shift, box }: Plants,
    changes: readonly DraftChange[],
    layout: readonly LayoutFeature[],
  ) => {
    const drawn = features(layout)
    // The filter makes a new array at every call, even when nothing changed. That is why its
    // results go through the steady lists before they reach the memoized writers.
    const ofKind = (op: string) => changes.filter(change => change.op === op)
    // Made from the steady feature list and not from `layout`, since the test is itself an
    // argument of the memoized tree bundle.
    const onTurf = turfTest(drawn, mix)
    return {
      trees:
        trees && treeFile(trees, treeChanges(ofKind('tree')), toCanvas, mix, onTurf, shift, box),
      rocks: rocks && rocksFile(rocks, rockChanges(ofKind('rock')), toCanvas, canvasSize, drawn),
    }
  }
}

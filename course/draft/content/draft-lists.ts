/** The form in which a draft is saved: a list of changes for each gesture, and one for the rest. */

import { memoizePerRecord } from '../../basics/memoize-per-record'
import { isCardChange, isMapBatchChange } from '../changes/change-keys'
import type {
  AlignChange,
  CanopyOffset,
  CardChange,
  DraftChange,
  DraftLine,
  MergeListings,
  OverlayOffset,
  SlotName,
  SurveyOffset,
} from '../changes/draft-change'
import {
  batchesInForce,
  type MapBatch,
  type MapHistory,
  mapHistoryOf,
} from '../changes/map-history'

export type DraftList = readonly DraftChange[]

/** The server takes this many lists, of this many changes each. */
const most = 1000

/** The same parts each time: what is stored is told by identity. */
const partsOf = memoizePerRecord((list: DraftList): DraftList[] =>
  Array.from({ length: Math.ceil(list.length / most) }, (_, index) =>
    list.slice(index * most, (index + 1) * most),
  ),
)

const chunkList = (list: DraftList): DraftList[] =>
  list.length > 0 && list.length <= most ? [list] : partsOf(list)

export function capDraftLists(lists: readonly DraftList[]): DraftList[] {
  const chunks = lists.flatMap(chunkList)
  if (chunks.length <= most) return chunks
  let joined = 0
  for (const [index, chunk] of chunks.entries()) {
    joined += chunk.length
    const rest = chunks.length - index - 1
    if (Math.ceil(joined / most) + rest <= most) {
      return [...chunkList(chunks.slice(0, index + 1).flat()), ...chunks.slice(index + 1)]
    }
  }
  return chunkList(chunks.flat())
}

const livesInMap = ({ change, origin }: DraftLine) =>
  origin.part === 'map' || origin.part === 'layers' || change.op === 'holeOrder'

export function draftLists(map: MapHistory, lines: readonly DraftLine[]): DraftList[] {
  const others = lines.filter(line => !livesInMap(line)).map(({ change }) => change)
  return capDraftLists([...batchesInForce(map), others])
}

/** How many lists from the start hold the very same changes. */
export function commonListPrefix(a: readonly DraftList[], b: readonly DraftList[]): number {
  const differs = (list: DraftList, index: number) => {
    const other = b[index]
    return (
      list !== other &&
      (list.length !== other?.length || list.some((change, at) => change !== other[at]))
    )
  }
  const first = a.findIndex(differs)
  return first < 0 ? a.length : first
}

export type LookEdit = { value: string; from: string | null }
export type LookEdits = ReadonlyMap<string, LookEdit>

export type AlignEdits = {
  survey?: SurveyOffset
  canopy?: CanopyOffset
  /** By the imagery they move. */
  overlays: ReadonlyMap<string, OverlayOffset>
}

export type SplitDraft = {
  map: MapHistory
  card: CardChange[]
  look: LookEdits
  align: AlignEdits
  slots: Record<SlotName, DraftChange[]>
  merge: MergeListings | null
}

export function splitDraftLists(lists: readonly DraftList[]): SplitDraft {
  const batches: MapBatch[] = []
  const card: CardChange[] = []
  const look = new Map<string, LookEdit>()
  const offsets: AlignChange[] = []
  const slots: Record<SlotName, DraftChange[]> = { terrain: [], layout: [] }
  let merge: MergeListings | null = null
  for (const list of lists) {
    // The list itself where it can be: saves tell by identity what the server has.
    batches.push(list.every(isMapBatchChange) ? list : list.filter(isMapBatchChange))
    for (const change of list) {
      if (isMapBatchChange(change)) continue
      if (isCardChange(change)) card.push(change)
      else if (change.op === 'mergeListings') merge = change
      else if (change.op === 'look') {
        look.set(change.field, { value: change.value, from: change.from ?? null })
      } else if (isAlignChange(change)) offsets.push(change)
      else slots[isTerrainChange(change) ? 'terrain' : 'layout'].push(change)
    }
  }
  return { map: mapHistoryOf(batches), card, look, align: alignEditsOf(offsets), slots, merge }
}

const isTerrainChange = ({ op }: DraftChange) => op === 'canvas' || op === 'surroundings'

const isAlignChange = (change: DraftChange): change is AlignChange =>
  ['surveyOffset', 'canopyOffset', 'overlayOffset'].includes(change.op)

function alignEditsOf(changes: AlignChange[]): AlignEdits {
  const survey = changes.findLast(change => change.op === 'surveyOffset')
  const canopy = changes.findLast(change => change.op === 'canopyOffset')
  const overlays = new Map(
    changes.filter(change => change.op === 'overlayOffset').map(change => [change.overlay, change]),
  )
  return { ...(survey && { survey }), ...(canopy && { canopy }), overlays }
}

/**
 * Remembers which draft changes each edit made in the running game became, so that the game can
 * ask for one of them to be taken back.
 */
import { canonicalJson } from '../changes/canonical-json'
import { isLayerOp, isSourceEdit } from '../changes/change-keys'
import type { DraftChange, LayoutMove, MapBatchChange } from '../changes/draft-change'
import { batchesInForce, type MapHistory, mapHistoryOf } from '../changes/map-history'

export type GameEditState = 'draft' | 'filed' | 'discarded' | 'undone'

/** A change in the layout slot, and the one it replaced. */
export type LayoutPair = { before: DraftChange | null; after: DraftChange }

type LookTaken = { field: string; value: string; from: string | null }

export type GameEditsTakenRecord = {
  /** The game's number for the edit. */
  seq: number
  /** Its own also after the game was started anew, which counts from 1 again. */
  id?: string
  /** The user whose draft took it; not known while their login was expired. */
  player?: string | undefined
  state: GameEditState
  layout?: LayoutPair[]
  looks?: LookTaken[]
  ground?: true
  /** The canonical JSON of its other changes to the map. */
  mapOps?: string[]
}

/** What the game is told when an edit could not be taken back, or not all of it. */
export const takeBackMessages = {
  unknown: "Your draft no longer knows that edit, so take it back from the draft's list",
  filed:
    "That edit was submitted already, so it's on the course now: put it back from the course's History",
  discarded: "That edit's draft was thrown away, so there was nothing in it to take back",
  takenBack: 'That edit was taken back from your draft already',
  partly: 'Part of that edit was changed in Greenloft since, so that part stays in your draft',
} as const

/** `madeBy` gives for each change the numbers of the game edits that it came from. */
export function gameEditsTakenRecords(
  gameEdits: readonly { seq: number; kind: string }[],
  changes: readonly DraftChange[],
  madeBy: readonly (readonly number[])[],
  layoutPairs: ReadonlyMap<LayoutMove, LayoutPair>,
): GameEditsTakenRecord[] {
  const records = new Map<number, GameEditsTakenRecord>()
  const recordOf = (seq: number) => {
    const record = records.get(seq) ?? { seq, state: 'draft' }
    records.set(seq, record)
    return record
  }
  for (const { seq, kind } of gameEdits) if (kind !== 'undo') recordOf(seq)
  for (const [index, change] of changes.entries()) {
    for (const seq of madeBy[index] ?? []) {
      const record = recordOf(seq)
      if (change.op === 'layoutMove') {
        const pair = layoutPairs.get(change)
        if (pair) (record.layout ??= []).push(pair)
      } else if (change.op === 'look') {
        const { field, value, from } = change
        ;(record.looks ??= []).push({ field, value, from: from ?? null })
      } else if (change.op === 'groundBlock') record.ground = true
      else if (isSourceEdit(change) || isLayerOp(change)) {
        ;(record.mapOps ??= []).push(canonicalJson(change))
      }
    }
  }
  return [...records.values()]
}

/** The parts of a draft that the game can edit. */
export type GameEditedDraft = {
  layout: readonly DraftChange[]
  /** By field; null where the draft has no value for it. */
  look: ReadonlyMap<string, string | null>
  map: MapHistory | null
}

export type TakenBack = {
  draft: GameEditedDraft
  found: number
  /** Parts that are no longer as the edit left them. */
  missing: number
  layoutChanged: boolean
  looksChanged: string[]
}

export function takeBackGameEdit(
  { layout: pairs = [], looks = [], mapOps = [] }: GameEditsTakenRecord,
  draft: GameEditedDraft,
): TakenBack {
  const layout = [...draft.layout]
  const look = new Map(draft.look)
  const looksChanged: string[] = []
  let found = 0

  for (const { before, after } of pairs.toReversed()) {
    const index = layout.findIndex(change => sameLayoutAfter(change, after))
    if (index < 0) continue
    layout.splice(index, 1, ...(before ? [before] : []))
    found++
  }
  const layoutChanged = found > 0

  for (const { field, value, from } of looks.toReversed()) {
    if ((look.get(field) ?? null) !== value) continue
    look.set(field, from)
    looksChanged.push(field)
    found++
  }

  const onMap = draft.map && takeBackMapOps(draft.map, mapOps)
  found += onMap?.found ?? 0
  return {
    draft: { layout, look, map: onMap?.map ?? null },
    found,
    missing: pairs.length + looks.length + mapOps.length - found,
    layoutChanged,
    looksChanged,
  }
}

function sameLayoutAfter(change: DraftChange, after: DraftChange): boolean {
  if (change.op === 'layoutMove' && after.op === 'layoutMove') {
    const isSamePlace = change.to.lon === after.to.lon && change.to.lat === after.to.lat
    return change.key === after.key && isSamePlace
  }
  return change.op === after.op && canonicalJson(change) === canonicalJson(after)
}

/** Without what the draft has noted in the change since: what it was made from, or drawn in place of. */
const ownText = (change: object) =>
  canonicalJson({ ...change, from: undefined, insteadOf: undefined })

/** Takes out the newest changes with these texts, each text as often as it is given. */
export function takeBackMapOps(
  map: MapHistory,
  texts: readonly string[],
): { map: MapHistory; found: number } {
  const left = new Map<string, number>()
  for (const text of texts.map(text => ownText(JSON.parse(text)))) {
    left.set(text, (left.get(text) ?? 0) + 1)
  }
  const ops = new Set([...left.keys()].map(text => (JSON.parse(text) as { op: string }).op))
  const isPicked = (change: MapBatchChange) => {
    if (!ops.has(change.op)) return false
    const text = ownText(change)
    const count = left.get(text) ?? 0
    if (count > 0) left.set(text, count - 1)
    return count > 0
  }

  let found = 0
  const kept = batchesInForce(map)
    .toReversed()
    .map(batch => {
      if (found === texts.length) return batch
      const rest = batch.toReversed().filter(change => {
        const picked = found < texts.length && isPicked(change)
        if (picked) found++
        return !picked
      })
      return rest.length === batch.length ? batch : rest.reverse()
    })
  return found > 0 ? { map: mapHistoryOf(kept.reverse()), found } : { map, found }
}

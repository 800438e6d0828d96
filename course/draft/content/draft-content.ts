/**
 * Everything a player has changed on one course and not submitted yet, as one record, and the
 * edits of it. An edit that changes nothing gives the same record back.
 */
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { cardDraftsFromChanges } from '../card/card-drafts-from-changes'
import type { CardCells, CardDraft, CardDrafts, StoredCard } from '../card/card-rows'
import { sameJson } from '../changes/canonical-value'
import { cardDraftKey, isNewRef } from '../changes/card-draft-keys'
import { changeKey } from '../changes/change-keys'
import type {
  CanopyOffset,
  CardField,
  DraftChange,
  HoleOrder,
  MergeListings,
  OverlayOffset,
  SlotName,
  SurveyOffset,
} from '../changes/draft-change'
import {
  compactMapHistory,
  emptyMapHistory,
  holeOrderInForce,
  type MapHistory,
} from '../changes/map-history'
import { shiftMapEdits } from '../shapes/shift-map-edits'
import type { AlignEdits, LookEdit, LookEdits, SplitDraft } from './draft-lists'

type Changes = readonly DraftChange[]

export type DraftContent = CardCells & {
  look: LookEdits
  align: AlignEdits
  map: MapHistory
  merge: MergeListings | null
  slots: Readonly<Record<SlotName, Changes>>
  /** The server's values that the player chose to overwrite, by `resolutionKey`. */
  overruled: ReadonlyMap<string, { from: unknown }>
}

export const emptyDraft: DraftContent = {
  editedCells: new Map(),
  addedRows: [],
  removedTees: [],
  look: new Map(),
  align: { overlays: new Map() },
  map: emptyMapHistory,
  merge: null,
  slots: { terrain: [], layout: [] },
  overruled: new Map(),
}

export function draftFromLists(
  { card: cardChanges, ...parts }: SplitDraft,
  card: StoredCard | null,
  courseId: string,
  shown?: DraftContent,
): DraftContent {
  return withHoleOrder({
    ...emptyDraft,
    ...parts,
    ...cardDraftsFromChanges(cardChanges, card, courseId, shown),
    map: compactMapHistory(parts.map),
  })
}

export type CardCell = CardField & Omit<CardDraft, 'from' | keyof CardField>

export function withCardCell(
  editedCells: CardDrafts,
  cell: CardCell,
  from?: CardDraft['from'],
): CardDrafts {
  const key = cardDraftKey(cell)
  const value = cell.value === '' ? null : cell.value
  // Edited while the card had nothing there: another window may have submitted that since.
  const wasEmpty = editedCells.has(key) && (editedCells.get(key)!.from ?? '') === ''
  const isStored = (value ?? '') === (from ?? '')
  const isKept = wasEmpty || isNewRef(cell.rowId)
  if (isStored && (value === null || !isKept)) return withoutKeys(editedCells, [key])
  const draft: CardDraft = { ...cell, value, ...(from !== undefined && { from }) }
  return sameJson(editedCells.get(key), draft) ? editedCells : new Map(editedCells).set(key, draft)
}

export function withoutKeys<Value>(
  map: ReadonlyMap<string, Value>,
  keys: readonly string[],
): ReadonlyMap<string, Value> {
  if (!keys.some(key => map.has(key))) return map
  return new Map([...map].filter(([key]) => !keys.includes(key)))
}

/** Only the named member changes, and only when its value does. */
export function withPart<Name extends keyof DraftContent>(
  content: DraftContent,
  name: Name,
  value: DraftContent[Name],
): DraftContent {
  return content[name] === value ? content : { ...content, [name]: value }
}

export function withTeeRemoved(content: DraftContent, name: string, removed: boolean) {
  const { removedTees } = content
  if (removedTees.includes(name) === removed) return content
  const others = removedTees.filter(other => other !== name)
  return withPart(content, 'removedTees', removed ? [...others, name] : others)
}

/** A field stays compared with what it held before its first change. */
export function withLook(
  content: DraftContent,
  changes: Iterable<readonly [field: string, edit: LookEdit]>,
): DraftContent {
  const look = new Map(content.look)
  for (const [field, { value, from: given }] of changes) {
    const stored = look.get(field)
    const from = stored ? stored.from : given
    if (value === from) look.delete(field)
    else look.set(field, { value, from })
  }
  return sameJson([...look], [...content.look]) ? content : withPart(content, 'look', look)
}

/** `sources` are those that the map's edits apply to. */
export function withSurveyOffset(
  content: DraftContent,
  change: SurveyOffset | null,
  sources: PreparedSources | null,
) {
  const { survey, ...others } = content.align
  if (sameJson(survey, change)) return content
  const aligned = withPart(content, 'align', { ...others, ...(change && { survey: change }) })
  if (!sources) return aligned
  const before = survey?.offset ?? change?.from ?? notShifted
  const after = change?.offset ?? survey?.from ?? notShifted
  const shift = { x: after.x - before.x, y: after.y - before.y }
  return withPart(aligned, 'map', shiftMapEdits(content.map, sources, shift))
}

const notShifted = { x: 0, y: 0 }

export function withCanopyOffset(content: DraftContent, change: CanopyOffset | null) {
  const { canopy, ...others } = content.align
  return sameJson(canopy, change)
    ? content
    : withPart(content, 'align', { ...others, ...(change && { canopy: change }) })
}

export function withOverlayOffset(
  content: DraftContent,
  overlay: string,
  change: OverlayOffset | null,
) {
  const { align } = content
  if (sameJson(align.overlays.get(overlay), change)) return content
  const overlays = change
    ? new Map(align.overlays).set(overlay, change)
    : withoutKeys(align.overlays, [overlay])
  return withPart(content, 'align', { ...align, overlays })
}

export function withMap(content: DraftContent, map: MapHistory): DraftContent {
  return map === content.map ? content : withHoleOrder({ ...content, map: compactMapHistory(map) })
}

export function withSlot(content: DraftContent, name: SlotName, changes: Changes): DraftContent {
  const next = withHoleOrder(putSlot(content, name, changes))
  return sameJson(next.slots[name], content.slots[name]) ? content : next
}

const putSlot = (content: DraftContent, name: SlotName, changes: Changes): DraftContent => ({
  ...content,
  slots: { ...content.slots, [name]: changes },
})

export function withoutSlotChange(content: DraftContent, name: SlotName, key: string) {
  const changes = content.slots[name]
  const others = changes.filter(change => changeKey(change) !== key)
  return others.length === changes.length ? content : withHoleOrder(putSlot(content, name, others))
}

export const isHoleOrder = (change: DraftChange): change is HoleOrder => change.op === 'holeOrder'

/** The hole order given on the map is also listed with the layout, as its last change. */
function withHoleOrder(content: DraftContent): DraftContent {
  const order = holeOrderInForce(content.map)
  const changes = content.slots.layout
  if (sameJson(changes.find(isHoleOrder)?.order, order)) return content
  const others = changes.filter(change => !isHoleOrder(change))
  const listed: Changes = order ? [...others, { op: 'holeOrder', order: [...order] }] : others
  return putSlot(content, 'layout', listed)
}

/** Keeps its identity while the order stays. */
export const draftedHoleOrder = ({ slots }: DraftContent): readonly number[] | null =>
  slots.layout.find(isHoleOrder)?.order ?? null

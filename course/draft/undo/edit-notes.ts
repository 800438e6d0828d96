/**
 * Undo for the whole draft. Each edit is noted once: the part that it changed, the press it was made
 * with, and how the part was before. A step of the studio undoes the latest edit of its own parts, and
 * leaves those of other steps.
 */
import { isPlainObject } from '../../catalogs/json-value'
import { areBuiltOn } from '../changes/built-on'
import { sameJson } from '../changes/canonical-value'
import { changeKey } from '../changes/change-keys'
import type { DraftChange } from '../changes/draft-change'
import { withoutSuccessor } from '../changes/layout-ops'
import { batchesInForce, type MapBatch, type MapHistory } from '../changes/map-history'
import {
  type DraftContent,
  isHoleOrder,
  withMap,
  withPart,
  withSlot,
} from '../content/draft-content'
import { isMadeByProgram } from '../merge/edits-since-submit'
import { isMadeElsewhere } from '../merge/made-elsewhere'
import { canonicalTextOf } from '../merge/merge-drafts'

export const cardParts = ['editedCells', 'addedRows', 'removedTees', 'merge'] as const
export const mapParts = ['map', 'holeOrder'] as const
export const layoutParts = ['layout', 'holeOrder'] as const

/** Text fields and sliders: all that one press changes there is undone together. */
const typedParts = [...cardParts, 'look'] as const

/** New orders of the holes are edits of the map, which the step of the layout undoes as well. */
export type EditedPart = (typeof typedParts)[number] | 'terrain' | 'layout' | 'map' | 'holeOrder'

type MapPart = (typeof mapParts)[number]

type EditNote = {
  part: EditedPart
  /** Notes with the same number are undone together; later steps have higher numbers. */
  step: number
  press?: number
  /**
   * The part as it was before the edit or, once that is undone, after it. For edits of the map it is
   * the batch itself, as its place in the history changes when earlier batches leave the draft.
   */
  state: unknown
}

export type EditNotes = {
  /** Of all edits and undos so far. */
  count: number
  past: readonly EditNote[]
  undone: readonly (EditNote & { undoneAt: number })[]
}

export type NotedDraft = { content: DraftContent; notes: EditNotes }

export const noNotes: EditNotes = { count: 0, past: [], undone: [] }

const isTyped = (part: EditedPart) => typedParts.some(typed => typed === part)
const isOfMap = (part: EditedPart): part is MapPart => part === 'map' || part === 'holeOrder'

function stateOf(content: DraftContent, part: Exclude<EditedPart, MapPart>): unknown {
  switch (part) {
    case 'terrain':
      return content.slots.terrain
    case 'layout':
      return content.slots.layout.filter(change => !isHoleOrder(change))
    default:
      return content[part]
  }
}

function withState(content: DraftContent, { part, state }: EditNote): DraftContent {
  switch (part) {
    case 'terrain':
    case 'layout':
      return withSlot(content, part, state as DraftContent['slots'][typeof part])
    case 'map':
    case 'holeOrder':
      return withMap(content, withBatchTurned(content.map, state as MapBatch))
    default:
      return withPart(content, part, state as DraftContent[typeof part])
  }
}

/** An undone batch is the next to be redone, wherever it was. */
function withBatchTurned({ batches, cursor }: MapHistory, batch: MapBatch): MapHistory {
  const place = batches.indexOf(batch)
  if (place >= cursor) return { batches, cursor: cursor + 1 }
  const others = batches.toSpliced(place, 1)
  return { batches: others.toSpliced(cursor - 1, 0, batch), cursor: cursor - 1 }
}

/** The note that reverses an undo or redo. */
const turned = (note: EditNote, now: DraftContent): EditNote =>
  isOfMap(note.part) ? note : { ...note, state: stateOf(now, note.part) }

function editedParts(before: DraftContent, after: DraftContent): EditedPart[] {
  const slots = (['terrain', 'layout'] as const).filter(
    name =>
      before.slots[name] !== after.slots[name] &&
      !sameJson(stateOf(before, name), stateOf(after, name)),
  )
  const typed = typedParts.filter(part => before[part] !== after[part])
  return [...typed, ...slots, ...(before.map === after.map ? [] : mapParts)]
}

export function noteEdit(
  notes: EditNotes,
  press: number,
  before: DraftContent,
  after: DraftContent,
): EditNotes {
  const edited = editedParts(before, after)
  const last = notes.past.findLast(({ part }) => isTyped(part))
  const latest = notes.past.filter(({ step }) => step === last?.step)
  const isSamePress = last?.press === press
  const isNoted = (part: EditedPart) => latest.some(note => note.part === part)
  const isPutBack =
    edited.length > 0 &&
    edited.every(isNoted) &&
    latest.every(({ part, state }) => !isOfMap(part) && saysSame(state, stateOf(after, part)))
  if (isPutBack && edited.includes('look')) {
    // A slider that ends where it began changed nothing. Picking the old look again is an edit.
    if (isSamePress) return { ...notes, past: notes.past.filter(note => !latest.includes(note)) }
  } else if (isPutBack) {
    // Text fields have their own undo, and some restore a value by themselves.
    return withUndone(notes, latest, before)
  }

  let { count } = notes
  const added: EditNote[] = []
  const typedStep = isSamePress ? last.step : ++count
  for (const part of edited) {
    if (isOfMap(part)) continue
    const state = stateOf(before, part)
    if (!isTyped(part)) added.push({ part, step: ++count, state })
    else if (!isSamePress || !isNoted(part)) added.push({ part, press, step: typedStep, state })
  }
  for (const state of addedBatches(before.map, after.map)) {
    added.push({ part: state.every(isHoleOrder) ? 'holeOrder' : 'map', step: ++count, state })
  }
  return {
    count,
    past: withoutOldTerrain([...withoutGoneBatches(notes.past, after.map), ...added]),
    undone: notes.undone.filter(({ part }) => !edited.includes(part)),
  }
}

function addedBatches(before: MapHistory, after: MapHistory): readonly MapBatch[] {
  if (before === after) return []
  const earlier = new Set(batchesInForce(before))
  const inForce = batchesInForce(after)
  return inForce.slice(inForce.findLastIndex(batch => earlier.has(batch)) + 1)
}

function withoutGoneBatches(past: readonly EditNote[], map: MapHistory): readonly EditNote[] {
  const inForce = new Set<unknown>(batchesInForce(map))
  return past.filter(({ part, state }) => !isOfMap(part) || inForce.has(state))
}

const says = (state: unknown) => (state instanceof Map ? Object.fromEntries(state) : state)
const saysSame = (a: unknown, b: unknown) => sameJson(says(a), says(b))

const undoableTerrainSteps = 100

function withoutOldTerrain(past: readonly EditNote[]): readonly EditNote[] {
  const terrain = past.filter(({ part }) => part === 'terrain')
  const old = terrain.slice(0, -undoableTerrainSteps)
  return old.length > 0 ? past.filter(note => !old.includes(note)) : past
}

/**
 * For edits by the running game or from the list of changes: undo leaves them as they are, and is about
 * what came before them. After those of the layout it has no notes to go by.
 */
export function noteEditElsewhere(
  notes: EditNotes,
  press: number,
  before: DraftContent,
  after: DraftContent,
): EditNotes {
  const edited: EditedPart[] = editedParts(before, after).filter(part => !isOfMap(part))
  const { count, past, undone } = noteEdit(notes, press, { ...after, map: before.map }, after)
  const joined = past.map(note =>
    isOfMap(note.part) ? note : withEditElsewhere(note, before, after),
  )
  const others = {
    count,
    past: withoutVain(joined, after),
    undone: undone.filter(({ part }) => !edited.includes(part)),
  }
  return edited.includes('layout') ? withoutNotes(others, ['layout']) : others
}

/** Without steps that would change nothing. */
function withoutVain(past: readonly EditNote[], now: DraftContent): readonly EditNote[] {
  return past.filter(({ part, state }, index) => {
    if (isOfMap(part)) return true
    const next = past.slice(index + 1).find(note => note.part === part)
    return !saysSame(state, next ? next.state : stateOf(now, part))
  })
}

export function withoutNotes(notes: EditNotes, parts: readonly EditedPart[]): EditNotes {
  const isOther = ({ part }: EditNote) => !parts.includes(part)
  return { ...notes, past: notes.past.filter(isOther), undone: notes.undone.filter(isOther) }
}

/** Puts edits made elsewhere into the noted states, so that undo does not remove them. */
export function notesAfterJoin(
  notes: EditNotes,
  before: DraftContent,
  after: DraftContent,
): EditNotes {
  const nameOf = (batch: MapBatch) => batch.map(change => canonicalTextOf(change)).join()
  const batches = new Map(batchesInForce(after.map).map(batch => [nameOf(batch), batch]))
  const joined = <Note extends EditNote>(note: Note): Note | never[] => {
    if (!isOfMap(note.part)) return withEditElsewhere(note, before, after)
    const batch = batches.get(nameOf(note.state as MapBatch))
    return batch ? { ...note, state: batch } : []
  }
  return { ...notes, past: notes.past.flatMap(joined), undone: notes.undone.flatMap(joined) }
}

/**
 * After surroundings were submitted alone. A footprint is taken back as a whole: each place that it had in
 * the draft before came with the surroundings of that time.
 */
export function notesAfterSurroundings(...join: Parameters<typeof notesAfterJoin>): EditNotes {
  const { count, past, undone } = notesAfterJoin(...join)
  const isOther = ({ part }: EditNote) => part !== 'terrain'
  const fitting = past.filter(note => isOther(note) || sameJson(note.state, []))
  return { count, past: withoutVain(fitting, join[2]), undone: undone.filter(isOther) }
}

const withEditElsewhere = <Note extends EditNote>(
  note: Note,
  before: DraftContent,
  after: DraftContent,
): Note => {
  const part = note.part as Exclude<EditedPart, MapPart>
  return { ...note, state: withDifference(note.state, stateOf(before, part), stateOf(after, part)) }
}

/** After the whole draft was told in other words, undo goes back to states in these words. */
export function notesReworded(
  notes: EditNotes,
  before: DraftContent,
  reword: (content: DraftContent) => DraftContent,
): EditNotes {
  const reworded = <Note extends EditNote>(note: Note): Note => {
    const { part } = note
    return isOfMap(part) ? note : { ...note, state: stateOf(reword(withState(before, note)), part) }
  }
  return { ...notes, past: notes.past.map(reworded), undone: notes.undone.map(reworded) }
}

/** `reword` has been applied to each gesture of the map. */
export function notesOfMapReworded(
  notes: EditNotes,
  reword: (batch: MapBatch) => MapBatch,
): EditNotes {
  const reworded = <Note extends EditNote>(note: Note): Note =>
    isOfMap(note.part) ? { ...note, state: reword(note.state as MapBatch) } : note
  return { ...notes, past: notes.past.map(reworded), undone: notes.undone.map(reworded) }
}

/** Lists of names and changes, and maps of cells. */
type Entries = Map<string, unknown>

function entriesOf(state: unknown): Entries {
  if (state instanceof Map) return new Map(state)
  const list: (string | DraftChange)[] = Array.isArray(state) ? state : []
  return new Map(list.map(one => [typeof one === 'string' ? one : changeKey(one), one]))
}

/** A cell that was saved may say in other words what it was made from. */
const saysSameOf = (a: unknown, b: unknown) =>
  isPlainObject(a) && isPlainObject(b) && 'value' in a ? sameJson(a.value, b.value) : sameJson(a, b)

function withDifference(state: unknown, before: unknown, after: unknown): unknown {
  const [was, is, next] = [entriesOf(before), entriesOf(after), entriesOf(state)]
  for (const [key, one] of is) if (!saysSameOf(was.get(key), one)) next.set(key, one)
  for (const key of was.keys()) if (!is.has(key)) next.delete(key)
  if (state instanceof Map) return next
  return Array.isArray(state) ? [...next.values()] : state
}

// Undo and redo

/** Of the map's edits only one can be undone, and one redone. */
const isAtHand = ({ part, state }: EditNote, { map }: DraftContent, way: 'undo' | 'redo') =>
  !isOfMap(part) || state === (way === 'undo' ? batchToUndo(map) : map.batches[map.cursor])

const isLeftAlone = (change: DraftChange) => isMadeByProgram(change) || isMadeElsewhere(change)

/** The player's latest batch; none if later edits made elsewhere build on it. */
export function batchToUndo(map: MapHistory): MapBatch | undefined {
  const batches = batchesInForce(map)
  const place = batches.findLastIndex(batch => !batch.some(isLeftAlone))
  const batch = batches[place]
  const since = batches.slice(place + 1).flat()
  return batch && areBuiltOn(batch, since) ? undefined : batch
}

/** The notes of what `parts` would undo; none when there is nothing. */
export function stepToUndo(
  { content, notes }: NotedDraft,
  parts: readonly EditedPart[],
): readonly EditNote[] {
  const isOwn = ({ part }: EditNote) => parts.includes(part)
  const last = notes.past.findLast(note => isOwn(note) && isAtHand(note, content, 'undo'))
  return last
    ? notes.past.filter(note => isOwn(note) && note.step === last.step)
    : stepBeforeNotes({ content, notes }, parts)
}

/** A draft that was just loaded has no notes, but its edits of the map and the layout can be undone. */
function stepBeforeNotes({ content, notes }: NotedDraft, parts: readonly EditedPart[]): EditNote[] {
  const step = -notes.count
  const batch = batchToUndo(content.map)
  if (parts.includes('map') && batch) return [{ part: 'map', step, state: batch }]
  const layout = stateOf(content, 'layout') as readonly DraftChange[]
  const last = layout.at(-1)
  if (!parts.includes('layout') || !last || isLeftAlone(last)) return []
  return [{ part: 'layout', step, state: withoutSuccessor(layout, last).slice(0, -1) }]
}

export function stepToRedo(
  { content, notes }: NotedDraft,
  parts: readonly EditedPart[],
): readonly EditNote[] {
  const isOwn = ({ part }: EditNote) => parts.includes(part)
  const next = notes.undone.findLast(note => isOwn(note) && isAtHand(note, content, 'redo'))
  const isOver = next && notes.past.some(note => isOwn(note) && note.step > next.undoneAt)
  if (next && !isOver) {
    return notes.undone.filter(note => isOwn(note) && note.undoneAt === next.undoneAt)
  }
  const { batches, cursor } = content.map
  const canRedoMap = parts.includes('map') && cursor < batches.length
  return canRedoMap ? [{ part: 'map', step: -notes.count, state: batches[cursor] }] : []
}

function withUndone(notes: EditNotes, step: readonly EditNote[], now: DraftContent): EditNotes {
  const count = notes.count + 1
  return {
    count,
    past: notes.past.filter(note => !step.includes(note)),
    undone: [...notes.undone, ...step.map(note => ({ ...turned(note, now), undoneAt: count }))],
  }
}

export function undoStep(draft: NotedDraft, parts: readonly EditedPart[]): NotedDraft {
  const { content, notes } = draft
  const step = stepToUndo(draft, parts)
  return step.length > 0
    ? { content: step.reduce(withState, content), notes: withUndone(notes, step, content) }
    : draft
}

export function redoStep(draft: NotedDraft, parts: readonly EditedPart[]): NotedDraft {
  const { content, notes } = draft
  const step = stepToRedo(draft, parts)
  if (step.length === 0) return draft
  return {
    content: step.reduce(withState, content),
    notes: {
      count: notes.count + 1,
      past: [...notes.past, ...step.map(note => turned(note, content))],
      undone: notes.undone.filter(note => !step.includes(note)),
    },
  }
}

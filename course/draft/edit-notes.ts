/**
 * Undo for the whole draft. Each edit is noted once: the part that it changed, the press it was made
 * with, and how the part was before. A step of the studio undoes the latest edit of its own parts, and
 * leaves those of other steps.
 */
import { sameJson } from './canonical-value'
import { type DraftContent, isHoleOrder, withMap, withPart, withSlot } from './draft-content'

export const cardParts = ['drafts', 'addedRows', 'removedTees', 'merge'] as const
export const mapParts = ['map', 'holeOrder'] as const

/** What is typed or pulled along: all that one press changes there is undone together. */
const typedParts = [...cardParts, 'look'] as const

/** New orders of the holes are edits of the map, which the step of the layout undoes as well. */
export type EditedPart = (typeof typedParts)[number] | 'terrain' | 'layout' | 'map' | 'holeOrder'

type EditNote = {
  part: EditedPart
  /** Those with one number are undone together; later ones have higher numbers. */
  step: number
  press?: number
  /** How the part was before the edit or, once that is undone, after it. */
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
const isOfMap = (part: EditedPart) => part === 'map' || part === 'holeOrder'

function stateOf(content: DraftContent, part: EditedPart): unknown {
  switch (part) {
    case 'terrain':
      return content.slots.terrain
    case 'layout':
      return content.slots.layout.filter(change => !isHoleOrder(change))
    case 'map':
    case 'holeOrder':
      return content.map.cursor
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
      return withMap(content, { ...content.map, cursor: state as number })
    default:
      return withPart(content, part, state as DraftContent[typeof part])
  }
}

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
  const isNoted = (part: EditedPart) => latest.some(note => note.part === part)
  // A text field has an undo of its own, and some put a value back by hand.
  const isPutBack = () => latest.every(({ part, state }) => saysSame(state, stateOf(after, part)))
  if (edited.length > 0 && edited.every(isNoted) && isPutBack()) {
    return withUndone(notes, latest, before)
  }

  let { count } = notes
  const added: EditNote[] = []
  const isSamePress = last?.press === press
  const typedStep = isSamePress ? last.step : ++count
  for (const part of edited) {
    const state = stateOf(before, part)
    if (isTyped(part)) {
      if (!isSamePress || !isNoted(part)) added.push({ part, press, step: typedStep, state })
    } else if (!isOfMap(part)) added.push({ part, step: ++count, state })
  }
  const { batches, cursor } = after.map
  for (let state = before.map.cursor; state < cursor; state++) {
    const part = batches[state]!.some(isHoleOrder) ? 'holeOrder' : 'map'
    added.push({ part, step: ++count, state })
  }
  const isThere = (note: EditNote) => !isOfMap(note.part) || (note.state as number) < cursor
  return {
    count,
    past: withoutOldTerrain([...notes.past.filter(isThere), ...added]),
    undone: notes.undone.filter(({ part }) => !edited.includes(part)),
  }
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
 * What the running game or the list of changes does to the slots is no step of their own pages. Going
 * back to a layout of before would undo it; the terrain's edits are whole states of the terrain.
 */
export function noteEditElsewhere(
  notes: EditNotes,
  press: number,
  before: DraftContent,
  after: DraftContent,
): EditNotes {
  const others = noteEdit(notes, press, { ...before, slots: after.slots }, after)
  return editedParts(before, after).includes('layout') ? withoutNotes(others, ['layout']) : others
}

export function withoutNotes(notes: EditNotes, parts: readonly EditedPart[]): EditNotes {
  const isOther = ({ part }: EditNote) => !parts.includes(part)
  return { ...notes, past: notes.past.filter(isOther), undone: notes.undone.filter(isOther) }
}

// Undo and redo

/** Of the map's edits only the one beside the cursor can be undone or redone. */
const isAtHand = (note: EditNote, { map }: DraftContent, way: 1 | -1) =>
  !isOfMap(note.part) || note.state === map.cursor + way

/** The notes of what `parts` would undo; none when there is nothing. */
export function stepToUndo(
  { content, notes }: NotedDraft,
  parts: readonly EditedPart[],
): readonly EditNote[] {
  const isOwn = ({ part }: EditNote) => parts.includes(part)
  const last = notes.past.findLast(note => isOwn(note) && isAtHand(note, content, -1))
  return last
    ? notes.past.filter(note => isOwn(note) && note.step === last.step)
    : stepBeforeNotes({ content, notes }, parts)
}

/** The map and the layout are lists of edits, which a draft that was loaded still has. */
function stepBeforeNotes({ content, notes }: NotedDraft, parts: readonly EditedPart[]): EditNote[] {
  const step = -notes.count
  const { cursor } = content.map
  if (parts.includes('map') && cursor > 0) return [{ part: 'map', step, state: cursor - 1 }]
  const layout = stateOf(content, 'layout') as readonly unknown[]
  if (!parts.includes('layout') || layout.length === 0) return []
  return [{ part: 'layout', step, state: layout.slice(0, -1) }]
}

export function stepToRedo(
  { content, notes }: NotedDraft,
  parts: readonly EditedPart[],
): readonly EditNote[] {
  const isOwn = ({ part }: EditNote) => parts.includes(part)
  const next = notes.undone.findLast(note => isOwn(note) && isAtHand(note, content, 1))
  const isOver = next && notes.past.some(note => isOwn(note) && note.step > next.undoneAt)
  if (next && !isOver) {
    return notes.undone.filter(note => isOwn(note) && note.undoneAt === next.undoneAt)
  }
  const { batches, cursor } = content.map
  const canRedoMap = parts.includes('map') && cursor < batches.length
  return canRedoMap ? [{ part: 'map', step: -notes.count, state: cursor + 1 }] : []
}

function withUndone(notes: EditNotes, step: readonly EditNote[], now: DraftContent): EditNotes {
  const count = notes.count + 1
  const turned = step.map(note => ({ ...note, state: stateOf(now, note.part), undoneAt: count }))
  return {
    count,
    past: notes.past.filter(note => !step.includes(note)),
    undone: [...notes.undone, ...turned],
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
  const turned = step.map(note => ({ ...note, state: stateOf(content, note.part) }))
  return {
    content: step.reduce(withState, content),
    notes: {
      count: notes.count + 1,
      past: [...notes.past, ...turned],
      undone: notes.undone.filter(note => !step.includes(note)),
    },
  }
}

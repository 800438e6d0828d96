/** The draft of the open course as pages see it: what it holds, and what can be done with it. */

import type { ProposalOptions } from '../../course/draft/card/new-course-proposal'
import {
  cardDraftKey,
  isMissingRow,
  isNewRef,
  newClubRowId,
} from '../../course/draft/changes/card-draft-keys'
import type {
  CanopyOffset,
  CanvasChange,
  ConflictResolution,
  DraftChange,
  DraftLine,
  MergeListings,
  OverlayOffset,
  SlotName,
  SurveyOffset,
} from '../../course/draft/changes/draft-change'
import { type MapHistory, pushMapBatch } from '../../course/draft/changes/map-history'
import {
  type CardCell,
  type DraftContent,
  draftedHoleOrder,
  withCanopyOffset,
  withCardCell,
  withLook,
  withMap,
  withOverlayOffset,
  withoutKeys,
  withoutSlotChange,
  withPart,
  withSlot,
  withSurveyOffset,
  withTeeRemoved,
} from '../../course/draft/content/draft-content'
import { resolutionKey } from '../../course/draft/content/draft-lines'
import type { LookEdit } from '../../course/draft/content/draft-lists'
import { canonicalTextOf } from '../../course/draft/merge/merge-drafts'
import { withMadeFrom } from '../../course/draft/shapes/made-from'
import { type EditedPart, stepToRedo, stepToUndo } from '../../course/draft/undo/edit-notes'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { askToSignInAgain } from '../frame/password-needed'
import type { DraftReading } from './draft-reader'
import {
  type Conflict,
  type DraftState,
  type MapContext,
  type Objection,
  type Refused,
  submittedSince,
} from './draft-state'
import type { DraftStore } from './draft-store'
import { sayJustSubmitted } from './say-just-submitted'
import type { createDraftSubmitter, SubmitReply } from './submit-draft'
import { rememberValueNames } from './value-names'

export type CourseDraftOperations = {
  /** `from` is what the server holds in the cell. */
  setDraft(cell: CardCell, from?: CardCell['value']): void
  /** Takes back cells by their keys. */
  drop(...keys: readonly string[]): void
  setAddedRows(rowIds: readonly string[]): void
  setTeeRemoved(name: string, removed: boolean): void
  setLook(changes: Iterable<readonly [field: string, edit: LookEdit]>): void
  dropLook(field: string): void
  setSurveyOffset(change: SurveyOffset | null): void
  setCanopyOffset(change: CanopyOffset | null): void
  setOverlayOffset(overlay: string, change: OverlayOffset | null): void
  /** Pass a function where edits follow one another: a value would undo the one before. */
  setMap(map: MapHistory | ((map: MapHistory) => MapHistory)): void
  setMapContext(context: MapContext | null): void
  /** Tells that this footprint of the draft has terrain; null when it has none. */
  setBuiltFootprint(footprint: CanvasChange | null): void
  setHoleOrder(order: readonly number[]): void
  setMerge(change: MergeListings | null): void
  setSlot(name: SlotName, changes: readonly DraftChange[]): void
  /** For changes that the slot's own page does not make. */
  putSlot(name: SlotName, changes: readonly DraftChange[]): void
  takeBack(name: SlotName, key: string): void
  /** Takes any changes out of the draft, in one go. */
  takeOut(without: (content: DraftContent) => DraftContent): void
  /** Takes back the latest edit of these parts of the draft. */
  undo(parts: readonly EditedPart[]): void
  redo(parts: readonly EditedPart[]): void
  /** Makes the draft part of the course; fails with a message for the player. */
  submit(note: string): Promise<SubmitReply>
  submitNow(changes: readonly DraftChange[], note: string): Promise<SubmitReply>
  /** To be called when the course has got a new version by other means: it is read anew. */
  rereadCourse(): Promise<void>
  resolve(line: DraftLine, resolution: ConflictResolution): void
  clearRefused(): void
  discard(): Promise<void>
  /** Takes in what the player has done elsewhere: back from another machine, no window gets the focus. */
  comeBack(): void
  retrySave(): void
  proposeNewCourse(options?: ProposalOptions): Promise<{ courseId: string | null }>
}

export type CourseDraft = CourseDraftOperations &
  Pick<
    DraftContent,
    'editedCells' | 'addedRows' | 'removedTees' | 'look' | 'align' | 'map' | 'merge'
  > &
  DraftReading & {
    courseId: string
    /** Until then the draft takes no edits. */
    loaded: boolean
    /** While true, nothing may put further edits into the draft. */
    submitting: boolean
    /** Why the latest save, or the loading, failed. */
    saveError: string | null
    /** The sources that the map's edits apply to, while a map is open. */
    mapSources: PreparedSources | null
    /** Null for the usual order. */
    mapHoleOrder: readonly number[] | null
    slot(name: SlotName): readonly DraftChange[]
    /** The part that an undo of these would change; null when there is nothing to undo. */
    undoes(parts: readonly EditedPart[]): EditedPart | null
    redoes(parts: readonly EditedPart[]): EditedPart | null
    /** Submitted, while pages may still show the course without it. */
    unreadSubmits: DraftState['unreadSubmits']
    /** Part of the course by the time that the player took it back. */
    submittedDespiteUndo: readonly DraftChange[]
    conflicts: readonly (Conflict & { line: DraftLine })[]
    refused: readonly (Refused & { line: DraftLine })[]
  }

export function courseDraftOperations(
  store: DraftStore,
  submits: ReturnType<typeof createDraftSubmitter>,
): CourseDraftOperations {
  const { edit, editElsewhere, patch } = store
  /** What was submitted since the card was read, say. Without a time: what the map may still lack. */
  const unread = (readAt = 0) => submittedSince(store.state().unreadSubmits, readAt)

  /** What a page says was there before may be older than what the player has submitted since. */
  const latest = <Edit>(find: (content: DraftContent) => Edit | undefined, readAt?: number) =>
    unread(readAt)
      .map(find)
      .findLast(edit => edit !== undefined)

  /**
   * For edits that name shapes, holes or new rows, or are made from where something lies: pages learn what a submit
   * has made of these by reading the course. Its dialog stays open that long, unless the read is slow or the submit
   * was made elsewhere.
   */
  const editOnceRead = (change: (content: DraftContent) => DraftContent, readAt?: number) =>
    unread(readAt).length > 0 ? sayJustSubmitted() : edit(change)

  return {
    setDraft: (cell, from) => {
      if (cell.label) rememberValueNames(cell, from)
      const { cardReadAt } = store.state()
      const published = latest(({ editedCells }) => editedCells.get(cardDraftKey(cell)), cardReadAt)
      const before = published ? published.value : from
      const change = (content: DraftContent) =>
        withPart(content, 'editedCells', withCardCell(content.editedCells, cell, before))
      const isOfNewRow = isNewRef(cell.rowId) || [cell.rowId, cell.value].includes(newClubRowId)
      if (isOfNewRow) editOnceRead(change)
      // The map may take minutes longer than the card.
      else if (isMissingRow(cell.rowId)) editOnceRead(change, cardReadAt)
      else edit(change)
    },
    drop: (...keys) =>
      edit(content => withPart(content, 'editedCells', withoutKeys(content.editedCells, keys))),
    setAddedRows: rowIds => editOnceRead(content => withPart(content, 'addedRows', rowIds)),
    setTeeRemoved: (name, removed) =>
      editOnceRead(content => withTeeRemoved(content, name, removed)),
    setLook(changes) {
      const known = [...changes].map(([field, change]) => {
        const published = latest(({ look }) => look.get(field))
        return [field, published ? { ...change, from: published.value } : change] as const
      })
      edit(content => withLook(content, known))
    },
    dropLook: field =>
      edit(content => withPart(content, 'look', withoutKeys(content.look, [field]))),
    setSurveyOffset: change =>
      editOnceRead(content =>
        withSurveyOffset(content, change, store.state().mapContext?.sources ?? null),
      ),
    setCanopyOffset: change => editOnceRead(content => withCanopyOffset(content, change)),
    setOverlayOffset: (overlay, change) =>
      editOnceRead(content => withOverlayOffset(content, overlay, change)),
    setMap: map =>
      editOnceRead(content => {
        const next = typeof map === 'function' ? map(content.map) : map
        const { mapContext } = store.state()
        return withMap(
          content,
          mapContext ? withMadeFrom(next, content.map, mapContext.sources) : next,
        )
      }),
    setMapContext: mapContext => patch({ mapContext }),
    setBuiltFootprint: builtFootprint => patch({ builtFootprint }),
    setHoleOrder: order =>
      editOnceRead(content =>
        withMap(content, pushMapBatch(content.map, [{ op: 'holeOrder', order: [...order] }])),
      ),
    setMerge: change => edit(content => withPart(content, 'merge', change)),
    setSlot: (name, changes) =>
      (name === 'layout' ? editOnceRead : edit)(content => withSlot(content, name, changes)),
    putSlot: (name, changes) => editElsewhere(content => withSlot(content, name, changes)),
    takeBack: (name, key) => editElsewhere(content => withoutSlotChange(content, name, key)),
    takeOut: editElsewhere,
    undo: store.undo,
    redo: store.redo,
    ...submits,
    resolve: store.resolve,
    clearRefused: store.clearRefused,
    comeBack: store.comeBack,
    retrySave() {
      askToSignInAgain()
      store.retrySave()
    },
  }
}

/** One for each state of the store; what takes time to work out waits until it is asked for. */
export function readCourseDraft(store: DraftStore, operations: CourseDraftOperations): CourseDraft {
  const state = store.state()
  const { content } = state
  const reading = store.view()
  return {
    ...operations,
    courseId: store.courseId,
    editedCells: content.editedCells,
    addedRows: content.addedRows,
    removedTees: content.removedTees,
    look: content.look,
    align: content.align,
    map: content.map,
    merge: content.merge,
    rowLabels: reading.rowLabels,
    lines: reading.lines,
    unnamed: reading.unnamed,
    get count() {
      return reading.count
    },
    get shapeChanges() {
      return reading.shapeChanges
    },
    get blockers() {
      return reading.blockers
    },
    loaded: state.isLoaded,
    submitting: state.isSubmitting,
    saveError: state.saveError,
    mapSources: state.mapContext?.sources ?? null,
    mapHoleOrder: draftedHoleOrder(content),
    slot: name => content.slots[name],
    undoes: parts => stepToUndo(state, parts)[0]?.part ?? null,
    redoes: parts => stepToRedo(state, parts)[0]?.part ?? null,
    unreadSubmits: state.unreadSubmits,
    submittedDespiteUndo: state.submittedDespiteUndo,
    conflicts: linesOf(state.conflicts, reading.lines),
    refused: linesOf(state.refused, reading.lines),
  }
}

/** Of a shape's many edits one is sent, which the draft's own lines don't have. */
const markOf = ({ change, origin }: DraftLine) =>
  origin.part === 'map' ? resolutionKey(change) : canonicalTextOf(change)

/** What the player has undone or corrected since is settled. */
function linesOf<Said extends object>(
  objections: readonly Objection<Said>[],
  lines: readonly DraftLine[],
): (Said & { line: DraftLine })[] {
  if (objections.length === 0) return []
  const now = new Set(lines.map(markOf))
  return objections.flatMap(objection =>
    objection.lines
      .filter(line => now.has(markOf(line)))
      .map(line => ({ ...objection.said, line })),
  )
}

/**
 * Holds one player's draft of one course outside React: takes every edit, and shows what the server's
 * answers make of it. `draft-sync.ts` speaks with the server.
 *
 * A store whose page was left lives on until its last edit is saved, so that a course that is left
 * and opened again, or another player signing in, loses nothing.
 */

import { memoizeLatest } from '../../course/basics/memoize-latest'
import { memoizePerRecord } from '../../course/basics/memoize-per-record'
import type { StoredCard } from '../../course/draft/card/card-rows'
import { draftsOnCard, keepCellsOfGoneHoles } from '../../course/draft/card/drafts-on-card'
import { isNewCourseId } from '../../course/draft/changes/card-draft-keys'
import type { ConflictResolution, DraftLine } from '../../course/draft/changes/draft-change'
import type { MapBatch } from '../../course/draft/changes/map-history'
import {
  type DraftContent,
  draftFromLists,
  emptyDraft,
  withMap,
} from '../../course/draft/content/draft-content'
import { mapEditsOf } from '../../course/draft/content/draft-lines'
import { draftLists, splitDraftLists } from '../../course/draft/content/draft-lists'
import { unnamedTeesOf, withUnnamedTees } from '../../course/draft/content/unnamed-tees'
import { inWordsOfCard } from '../../course/draft/merge/in-words-of-card'
import { noteMadeElsewhere } from '../../course/draft/merge/made-elsewhere'
import type { DraftLists } from '../../course/draft/merge/merge-drafts'
import { withMineOverTheirs } from '../../course/draft/merge/mine-over-theirs'
import { followShapesOfOthers } from '../../course/draft/merge/shapes-of-others'
import { followTeeRenamesByOthers } from '../../course/draft/merge/tee-renames-by-others'
import {
  type EditedPart,
  type NotedDraft,
  noNotes,
  noteEdit,
  noteEditElsewhere,
  notesAfterJoin,
  notesAfterSurroundings,
  notesOfMapReworded,
  notesReworded,
  redoStep,
  undoStep,
} from '../../course/draft/undo/edit-notes'
import { withGestures, withoutLines } from '../../course/draft/undo/take-back'
import { applySourceEdits } from '../../course/sources/document/apply-source-edits'
import { fittingSourceEdits } from '../../course/sources/document/fit-source-edits'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { createDraftReader, type DraftReading } from './draft-reader'
import {
  type DraftState,
  emptyDraftState,
  type MapContext,
  type SubmitAttempt,
  type UnreadEdits,
} from './draft-state'
import { markGameEditsTaken } from './game-edits-log'
import type { DraftJournal } from './sync/draft-journal'
import {
  type CourseOnPage,
  createDraftLoader,
  type FoundDraft,
  openedDraft,
} from './sync/draft-loader'
import type { DraftNews } from './sync/draft-memory'
import type { DraftClient, DraftToSave } from './sync/draft-saver'
import { createDraftSync, type NewSubmit } from './sync/draft-sync'
import { withValueNames } from './value-names'

type Change = (content: DraftContent) => DraftContent

/** What one can do with a draft. */
export type DraftStore = {
  courseId: string
  /** The draft of a course that is being added is on its page alone. */
  isStored: boolean
  state(): DraftState
  /** What pages show of it. */
  view(): DraftReading
  /** All changes, as they are saved. */
  lists(): DraftLists
  subscribe(listener: () => void): () => void
  until(isSo: () => boolean): Promise<void>
  /** For what pages know of the course, such as its map. Edits and submits have verbs of their own. */
  patch(fields: Partial<DraftState>): void

  // The page around it

  open(): void
  close(): void
  comeBack(): void
  /** The page may end any moment now. */
  endPage(): void
  /** Whether edits are on this page alone, neither at the server nor on the disk. */
  wouldLose(): boolean
  /** Whether nothing would be lost without this store. */
  isSettled(): boolean

  // The course

  setCard(card: StoredCard, readAt?: number): void
  /** The card could not be read. `again` reads it once more. */
  failCard(error: Error, again: () => unknown): void
  /** Reads something of the course for a page, which sees it once the draft knows what went in. */
  readCourse<Answer>(read: () => Promise<Answer>): Promise<Answer>
  /** Resolves when the page has read the course again, and its map shows that. */
  rereadCourse(revision: string): Promise<void>

  // Edits

  edit(change: Change): void
  /** For edits by the running game or from the list of changes. */
  editElsewhere(change: Change): void
  undo(parts: readonly EditedPart[]): void
  redo(parts: readonly EditedPart[]): void
  /** What is typed or pulled from now on is another step to undo. */
  nextPress(): void
  /** What was submitted already stays on the course, and in its history. */
  empty(): void

  // Saving

  saveSoon(): void
  saveNow(): void
  /** Does not let the latest edits wait for others to follow. */
  saveWaiting(): void
  whenSaved(): Promise<void>
  /** Tries again at once what has failed, be it a save or the loading. */
  retrySave(): void
  /** Why the draft could not be saved or its course not be added; null once that is over. */
  setFailure(why: string | null): void

  // Submitting

  /** Windows take turns at the server. */
  inTurn<Reply>(submit: () => Promise<Reply>): Promise<Reply>
  /** Resolves when server and draft agree. `isEarlierOut` says that an earlier submit never went in. */
  whenCaughtUp(): Promise<{ isEarlierOut: boolean }>
  /** Nothing may put further edits into the draft until `endSubmit`. Earlier objections are settled. */
  beginSubmit(): void
  endSubmit(): void
  /** Notes what is about to be sent, for the first time or again. Resolves once it may leave. */
  submitting(submit: NewSubmit | SubmitAttempt): Promise<SubmitAttempt>
  /** It is part of the course. The answer to a `repeated` one is as old as the first try. */
  settleSubmit(submit: SubmitAttempt, revision: string, how: 'new' | 'repeated'): void
  /** Of unknown outcome, until it is settled. */
  pendingSubmit(): SubmitAttempt | null
  /** It did not go in, or no longer matters. */
  forgetSubmit(): Promise<void>

  // Objections

  /** They take the place of all earlier ones. */
  showObjections(objections: Partial<Pick<DraftState, 'conflicts' | 'refused'>>): void
  clearConflicts(): void
  clearRefused(): void
  /** Settles every line of the changes that clashed because of this one. */
  resolve(line: DraftLine, resolution: ConflictResolution): void
}

/** The map with the submitted edits in it, as later edits are compared with that. */
function withPublishedEdits(
  map: MapContext | null,
  unread: readonly UnreadEdits[],
): MapContext | null {
  const edits = unread.flatMap(({ content }) => mapEditsOf(content.map).flat())
  if (!map || edits.length === 0) return map
  const fitting = fittingSourceEdits(map.sources, edits).edits
  return { ...map, sources: applySourceEdits(map.sources, fitting) }
}

export function createDraftStore(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  course: CourseOnPage = { readAgain: async () => {}, readUpTo: async () => false },
): DraftStore {
  const isStored = courseId !== '' && !isNewCourseId(courseId)
  let state: DraftState = { ...emptyDraftState, isLoaded: !isStored }
  /** The revision that the page shows, once it is newer than the one that the edits were made on. */
  let shownRevision: string | null = null

  const listeners = new Set<() => void>()
  const reader = createDraftReader()
  /** As the map's page has read the course. */
  let readMap: MapContext | null = null
  /** The last that the draft was fitted to. */
  let fittedTo: PreparedSources | null = null
  const publishedMap = memoizeLatest(withPublishedEdits)

  function patch(fields: Partial<DraftState>) {
    const { content, baseRevision } = state
    if (fields.mapContext !== undefined) readMap = fields.mapContext
    // New content clears what can be undone, unless it comes with notes.
    state = { ...state, ...(fields.content && { notes: noNotes }), ...fields }
    fitToMap()
    state.mapContext = publishedMap(readMap, state.unreadSubmits)
    if (state.content !== content || state.baseRevision !== baseRevision) void sync.keep()
    for (const listener of listeners) listener()
  }

  /** While nobody knows whether a submit went in, what has come of the draft may be the player's own. */
  function fitToMap() {
    const [before, now] = [fittedTo, readMap?.sources ?? null]
    if (!now || before === now || state.isSubmitting || sync.pendingSubmit()) return
    fittedTo = now
    const { content, notes } = state
    if (!before || content.map.batches.length === 0) return
    const followed = memoizePerRecord(followShapesOfOthers(before, now))
    const batches = content.map.batches.map(followed)
    if (batches.every((batch, index) => batch === content.map.batches[index])) return
    const followedLine = (line: DraftLine) =>
      followed([line.change] as MapBatch).map((change): DraftLine => ({ ...line, change }))
    state = {
      ...state,
      conflicts: state.conflicts.map(({ said, lines }) => ({
        said,
        lines: lines.flatMap(followedLine),
      })),
      content: withMap(content, { ...content.map, batches }),
      notes: notesOfMapReworded(notes, followed),
    }
    sync.saveSoon()
  }

  const setFailure = (saveError: string | null) => patch({ saveError })

  function subscribe(listener: () => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  function until(isSo: () => boolean): Promise<void> {
    if (isSo()) return Promise.resolve()
    return new Promise(resolve => {
      const stop = subscribe(() => {
        if (!isSo()) return
        stop()
        resolve()
      })
    })
  }

  const lists = (): DraftLists => draftLists(state.content.map, reader(state).lines)
  const mine = (): DraftToSave | null => {
    const { isLoaded, baseRevision } = state
    return isStored && isLoaded && baseRevision !== null ? { baseRevision, lists: lists() } : null
  }

  const reworded = (given: DraftLists) => inWordsOfCard(given, state.card, courseId)

  const sync = createDraftSync(courseId, client, journal, {
    mine,
    reworded,
    unnamed: () => unnamedTeesOf(state.content),
    isSubmitting: () => state.isSubmitting,
    whenSubmitted: () => until(() => !state.isSubmitting),
    applyNews,
    rereadCourse,
    failure: () => state.saveError,
    setFailure: saveError => state.saveError === saveError || setFailure(saveError),
  })

  /** Undone edits count too, as they can be redone. */
  const hasEdits = () =>
    state.notes.undone.length > 0 || state.content.map.batches.length > 0 || lists().length > 0

  // Edits

  /** The press that edits belong to just now. */
  let press = 0

  const noted =
    (change: Change, note: typeof noteEdit) =>
    ({ content, notes }: NotedDraft): NotedDraft => {
      const next = change(content)
      return { content: next, notes: next === content ? notes : note(notes, press, content, next) }
    }

  /** A draft that is not loaded yet takes no edits: they would be lost to what arrives. */
  function applyEdit(change: (draft: NotedDraft) => NotedDraft) {
    if (!state.isLoaded) return
    startFromShown()
    const { content, notes } = change(state)
    const isEdited = content !== state.content
    if (notes !== state.notes) patch({ content, notes })
    if (isEdited) sync.saveSoon()
  }

  // The course's revision

  /** The draft is based on the revision that the page shows when the first edit is made. */
  function startFromShown() {
    if (shownRevision === null || hasEdits()) return
    const baseRevision = shownRevision
    shownRevision = null
    // The player's own submits may have gone further.
    if (!(Number(baseRevision) < Number(state.baseRevision))) patch({ baseRevision })
  }

  /** The page has read the course anew since it had this revision. */
  function showRevision(revision: string) {
    // A later one may have been read sooner.
    if (Number(revision) < Number(shownRevision)) return
    shownRevision = revision
    startFromShown()
  }

  async function rereadCourse(revision: string): Promise<void> {
    const askedAt = Date.now()
    await course.readAgain(revision)
    showRevision(revision)
    await until(() => (state.mapContext?.readAt ?? askedAt) >= askedAt)
    patch({ unreadSubmits: state.unreadSubmits.filter(({ since }) => since > askedAt) })
  }

  // What the server says

  const loader = createDraftLoader(courseId, client, journal, course, {
    revision: sync.revision,
    courseWasRead: sync.courseWasRead,
    isLoaded: () => state.isLoaded,
    begin,
    setFailure,
  })

  function begin(found: FoundDraft): boolean {
    const { lists, revision, baseRevision, known, published, submittedDespiteUndo } = openedDraft(
      found,
      reworded,
    )
    const split = splitDraftLists(lists)
    if (split.card.length > 0 && !state.card) return false
    submitsFound(published, lists)
    const { kept, askedAt } = found
    const read = draftFromLists(split, state.card, courseId)
    const named = { ...read, editedCells: withValueNames(read.editedCells) }
    const content = kept.reduce((all, { unnamed }) => withUnnamedTees(all, unnamed), named)
    sync.begin(known, askedAt, kept.length > 0)
    shownRevision = revision
    patch({ content, baseRevision, isLoaded: true, saveError: null, submittedDespiteUndo })
    sync.recogniseStored()
    if (kept.length > 0) sync.saveSoon()
    return true
  }

  /** A submit that is awaited tells the player itself how it went. */
  let isAwaited = false

  function submitsFound(published: DraftNews['published'], rest: DraftLists) {
    for (const { gameEdits } of published) {
      // The game can't take back what is part of the course.
      if (gameEdits || rest.length === 0) markGameEditsTaken(courseId, 'filed', gameEdits)
    }
    if (published.length > 0 && !isAwaited) course.onSubmitFound?.()
  }

  /** Undo would bring back what was submitted, save for surroundings: no other edit builds on them. */
  function notesSince(published: DraftNews['published'], content: DraftContent) {
    const change = [state.notes, state.content, content] as const
    if (published.length === 0) return notesAfterJoin(...change)
    const submitted = published.flatMap(({ lists }) => lists.flat())
    const isOther = submitted.length === 0 || submitted.some(({ op }) => op !== 'surroundings')
    return isOther ? noNotes : notesAfterSurroundings(...change)
  }

  /** Submitted edits stay visible until pages have read the course again. */
  function applyNews({ published, mine: rest, submittedDespiteUndo }: DraftNews) {
    const contentOf = (given: DraftLists) =>
      draftFromLists(splitDraftLists(given), state.card, courseId, state.content)
    const read = withUnnamedTees(contentOf(rest.lists), unnamedTeesOf(state.content))
    const isEmptied = published.length > 0 && rest.lists.length === 0
    // After a submit, the edits that are left may only be worded differently.
    if (published.length === 0) noteMadeElsewhere(lists(), rest.lists)
    submitsFound(published, rest.lists)
    const { overruled } = isEmptied ? emptyDraft : state.content
    const content = { ...read, editedCells: withValueNames(read.editedCells), overruled }
    patch({
      content,
      notes: notesSince(published, content),
      baseRevision: rest.baseRevision,
      ...(published.length > 0 && {
        unreadSubmits: [
          ...state.unreadSubmits,
          ...published.map(({ lists }) => ({ content: contentOf(lists), since: Date.now() })),
        ],
        submittedDespiteUndo: [...state.submittedDespiteUndo, ...submittedDespiteUndo],
      }),
      ...(isEmptied && { conflicts: [], refused: [] }),
    })
  }

  return {
    courseId,
    isStored,
    state: () => state,
    view: () => reader(state),
    lists,
    subscribe,
    until,
    patch,

    open: loader.open,
    close() {
      loader.close()
      sync.close()
    },
    comeBack: sync.comeBack,
    endPage: sync.endPage,
    wouldLose: sync.wouldLose,
    isSettled: () =>
      !state.isSubmitting && (isStored ? !state.isLoaded || sync.isAtRest() : !state.saveError),

    setCard(card, cardReadAt = Date.now()) {
      if (card === state.card) return patch({ cardReadAt })
      const reword = (content: DraftContent) => {
        const renamed = followTeeRenamesByOthers(content, state.card, card)
        return draftsOnCard(keepCellsOfGoneHoles(renamed, state.card, card), card)
      }
      const content = reword(state.content)
      const isMoved = content !== state.content
      const notes = isMoved ? notesReworded(state.notes, state.content, reword) : state.notes
      patch({ card, cardReadAt, content, notes })
      // Saved now: once submitted elsewhere, it would be hard to recognise in its old wording.
      if (isMoved) sync.saveSoon()
      loader.onCardLoaded()
    },
    failCard: loader.failCard,
    readCourse: read => (isStored ? loader.readCourse(read) : read()),
    rereadCourse,

    edit: change => applyEdit(noted(change, noteEdit)),
    editElsewhere: change => applyEdit(noted(change, noteEditElsewhere)),
    undo(parts) {
      press++
      applyEdit(draft => undoStep(draft, parts))
    },
    redo(parts) {
      press++
      applyEdit(draft => redoStep(draft, parts))
    },
    nextPress: () => void press++,
    empty() {
      patch({ content: emptyDraft, conflicts: [], refused: [] })
      sync.forgetDraft()
    },

    saveSoon: sync.saveSoon,
    saveNow: sync.saveNow,
    saveWaiting: sync.saveWaiting,
    whenSaved: sync.whenSaved,
    retrySave() {
      if (state.isLoaded) sync.saveNow(true)
      else loader.retry()
    },
    setFailure,

    inTurn(submit) {
      isAwaited = true
      return sync.inTurn(submit).finally(() => {
        isAwaited = false
      })
    },
    whenCaughtUp: sync.whenCaughtUp,
    beginSubmit: () =>
      patch({ isSubmitting: true, conflicts: [], refused: [], submittedDespiteUndo: [] }),
    endSubmit: () => patch({ isSubmitting: false }),
    submitting: sync.submitting,
    settleSubmit: sync.settleSubmit,
    pendingSubmit: sync.pendingSubmit,
    forgetSubmit: sync.forgetSubmit,

    showObjections: objections => patch({ conflicts: [], refused: [], ...objections }),
    clearConflicts: () => patch({ conflicts: [] }),
    clearRefused: () => patch({ refused: [] }),
    resolve(line, resolution) {
      const settled = state.conflicts.filter(({ lines }) => lines.includes(line))
      if (settled.length === 0) return
      const lines = new Set(settled.flatMap(conflict => conflict.lines))
      const sources = state.mapContext?.sources ?? null
      const content =
        resolution.keep === 'theirs'
          ? withoutLines(state.content, withGestures([...lines], reader(state).lines), sources)
          : [...lines].reduce(
              (rest, { change }) => withMineOverTheirs(rest, change, resolution.from, sources),
              state.content,
            )
      patch({
        content,
        notes: noteEditElsewhere(state.notes, press, state.content, content),
        conflicts: state.conflicts.filter(conflict => !settled.includes(conflict)),
      })
      sync.saveSoon()
    },
  }
}

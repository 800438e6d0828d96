/** What a page knows of a course's draft. */

import { countNoun } from '../../course/basics/word-forms'
import type { StoredCard } from '../../course/draft/card/card-rows'
import type { CanvasChange, DraftChange, DraftLine } from '../../course/draft/changes/draft-change'
import { type DraftContent, emptyDraft } from '../../course/draft/content/draft-content'
import type { SentSubmit } from '../../course/draft/merge/reconcile-draft'
import { type EditNotes, noNotes } from '../../course/draft/undo/edit-notes'
import type { HoleLayout } from '../../course/layout/layout-document'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import type { CourseSources } from '../../course/sources/trace/sources-from-rows'
import type { ChangesetRecord } from '../../server/types/directory-course'

/** What the map editor knows of the course. */
export type MapContext = {
  sources: PreparedSources
  /** The server's own trace, where there is one. */
  trace?: CourseSources
  /** What stands on the holes. */
  layouts?: readonly HoleLayout[]
  /** The look that the course shows now, by field. */
  lookShown?: Readonly<Record<string, string>>
  /** When the page read the course that its map shows: it takes a while to build. */
  readAt?: number
}

/** What the server said of one submitted change, and the lines that the change was made from. */
export type Objection<Said> = { said: Said; lines: readonly DraftLine[] }
export type Conflict = { index: number; current: unknown }
export type Refused = { index: number; reason: string }

/** A submit as it was sent: the same changes sent again carry the same id, and are taken once. */
export type SubmitAttempt = SentSubmit & {
  /** What was sent, without what the server knows anyway. */
  text: string
  changeset: ChangesetRecord
}

/** Edits that are part of the course, while pages may still show it without them. */
export type UnreadEdits = {
  content: DraftContent
  /** Whatever was read of the course later has them. */
  since: number
}

/** A page that got an older answer at the very moment of the submit has not read it. */
export const submittedSince = (unread: readonly UnreadEdits[], readAt: number) =>
  unread.filter(({ since }) => since >= readAt).map(({ content }) => content)

export const submittedDespiteUndoText = (count: number) =>
  `${countNoun(count, 'change')} that you had taken back went in with an earlier submit. History shows what it changed, and can revert it.`

export type DraftState = {
  content: DraftContent
  /** What can be undone in it, and redone. */
  notes: EditNotes
  /** The revision of the course that the edits were made on. */
  baseRevision: string | null
  isLoaded: boolean
  mapContext: MapContext | null
  /** The draft's footprint, once it is known to have terrain. */
  builtFootprint: CanvasChange | null
  card: StoredCard | null
  /** When the page read it. */
  cardReadAt: number
  /** Names of pictures, by the ids of their assets. */
  assetNames: ReadonlyMap<string, string>
  conflicts: readonly Objection<Conflict>[]
  refused: readonly Objection<Refused>[]
  isSubmitting: boolean
  /** Submitted and not read yet, the oldest first; only a read that succeeds ends it. */
  unreadSubmits: readonly UnreadEdits[]
  /** Taken back by the player, but part of the course before that. */
  submittedDespiteUndo: readonly DraftChange[]
  saveError: string | null
}

export const emptyDraftState: DraftState = {
  content: emptyDraft,
  notes: noNotes,
  baseRevision: null,
  isLoaded: false,
  mapContext: null,
  builtFootprint: null,
  card: null,
  cardReadAt: 0,
  assetNames: new Map(),
  conflicts: [],
  refused: [],
  isSubmitting: false,
  unreadSubmits: [],
  submittedDespiteUndo: [],
  saveError: null,
}

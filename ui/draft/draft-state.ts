/** What a page knows of a course's draft. */
import type { DraftedCard } from '../../course/draft/card-rows'
import type { DraftLine } from '../../course/draft/draft-change'
import { type DraftContent, emptyDraft } from '../../course/draft/draft-content'
import type { DraftList } from '../../course/draft/draft-lists'
import type { LiveSources } from '../../course/draft/live-rows'
import type { PreparedSources } from '../../course/sources/document/document'
import type { ChangesetRecord } from '../../server/types/directory-course'

/** What the map editor knows of the course. */
export type MapContext = {
  sources: PreparedSources
  /** The server's own trace, where there is one. */
  live?: LiveSources
  /** The look that the course shows now, by field. */
  lookShown?: Readonly<Record<string, string>>
}

/** What the server said of one submitted change, and the lines that the change was made from. */
export type Objection<Said> = { said: Said; lines: readonly DraftLine[] }
export type Conflict = { index: number; current: unknown }
export type Refused = { index: number; reason: string }

/** A submit that the server has not answered. */
export type Publish = {
  /** The same changes sent again carry the same id, so that the server takes them once. */
  id: string
  /** What was sent, without what the server knows anyway. */
  text: string
  changeset: ChangesetRecord
  /** The draft that it was made from. */
  lists: readonly DraftList[]
}

export type DraftState = {
  content: DraftContent
  /** The revision of the course that the edits were made on. */
  baseRevision: string | null
  isLoaded: boolean
  mapContext: MapContext | null
  card: DraftedCard | null
  /** Names of pictures, by the ids of their assets. */
  assetNames: ReadonlyMap<string, string>
  conflicts: readonly Objection<Conflict>[]
  refused: readonly Objection<Refused>[]
  isSubmitting: boolean
  /** While there is one, nobody knows whether it went in. */
  publish: Publish | null
  saveError: string | null
  /** Counts the times that the draft was emptied. */
  generation: number
  /** Counts the changes of a slot that its own page did not make. */
  changedElsewhere: number
}

export const emptyDraftState: DraftState = {
  content: emptyDraft,
  baseRevision: null,
  isLoaded: false,
  mapContext: null,
  card: null,
  assetNames: new Map(),
  conflicts: [],
  refused: [],
  isSubmitting: false,
  publish: null,
  saveError: null,
  generation: 0,
  changedElsewhere: 0,
}

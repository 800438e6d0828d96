/** What everybody who syncs a draft works with. */

import type { DraftLists } from '../../../course/draft/exchange/merge-drafts'
import type { reconcileReads } from '../../../course/draft/exchange/reconcile-reads'
import type { DraftJournal } from './draft-journal'
import type { KeptDraft } from './draft-records'
import type { DraftClient, DraftToSave } from './draft-saver'

export type SyncedDraft = {
  courseId: string
  client: DraftClient
  journal: DraftJournal
  page: DraftAtPage
}

/** The draft as its page has it. */
export type DraftAtPage = {
  /** Null while there is none to save. */
  mine(): DraftToSave | null
  unnamed(): KeptDraft['unnamed']
  /** The same edits, as the page says them with the card that it has. */
  reworded(lists: DraftLists): DraftLists
  isSubmitting(): boolean
  /** Resolves when it isn't, or no longer. */
  whenSubmitted(): Promise<void>
  applyNews(news: DraftNews): void
  /** The course has a new version. Resolves when the page has read it. */
  courseChanged(revision: string): Promise<void>
  /** Why it is not saved; null once it is. */
  failure(): string | null
  setFailure(why: string | null): void
}

/** What is left of the draft after a look at the server, and what is part of the course by now. */
export type DraftNews = Pick<ReturnType<typeof reconcileReads>, 'mine' | 'published' | 'stuck'>

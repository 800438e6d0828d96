/**
 * Opens a draft together with the course that its edits are made on. Both may change while they are read. If
 * the course were newer than the draft, edits that have just gone in would look taken back.
 */
import { type DraftLists, mergeDraftLists } from '../../../course/draft/merge/merge-drafts'
import { nothingKnown } from '../../../course/draft/merge/reconcile-draft'
import {
  mayHaveMissedAny,
  mayLackAny,
  reconcileReads,
  type SubmitElsewhere,
} from '../../../course/draft/merge/reconcile-reads'
import type { EditorDraftReply } from '../../../server/types/directory-course'
import { failureText } from '../../frame/failure-text'
import { withAnswerTimeout } from './answer-timeout'
import type { DraftJournal } from './draft-journal'
import type { KeptDraft } from './draft-records'
import type { DraftClient } from './draft-saver'
import type { DraftSync } from './draft-sync'
import { createRetry } from './retry'

/** A course that others keep changing opens, too. */
const mostReads = 4

/** What the page shows of the course beside its draft. */
export type CourseOnPage = {
  /** The course has a new version, with that revision. Resolves when the page has read it. */
  readAgain(revision: string): Promise<void>
  /**
   * The server, asked at `askedAt`, said that the course is at this revision. Resolves once the page shows nothing
   * older; true if it had to read anything again.
   */
  readUpTo(revision: string, askedAt: number): Promise<boolean>
  /** What the player submitted is part of the course, and no answer has said so. */
  onSubmitFound?(): void
}

export type FoundDraft = {
  /** The server's answers, the latest last. */
  replies: readonly EditorDraftReply[]
  /** What windows have left on this machine, this one's first. */
  kept: readonly KeptDraft[]
  /** The submits that were noted by then. */
  submits: readonly SubmitElsewhere[]
  askedAt: number
}

type DraftToOpen = Pick<DraftSync, 'revision' | 'courseWasRead'> & {
  isLoaded(): boolean
  /** Answers whether it did: edits of the card have to wait for the card. */
  begin(found: FoundDraft): boolean
  /** Null while nothing has failed. */
  setFailure(why: string | null): void
}

export function createDraftLoader(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  course: CourseOnPage,
  draft: DraftToOpen,
) {
  const retry = createRetry()
  let isOpen = false
  /** While it waits for the card. */
  let found: FoundDraft | null = null
  let readCardAgain: (() => unknown) | undefined
  /** The page begins to read the course after that. */
  const createdAt = Date.now()
  /** When the page last had an answer about the course. */
  let courseReadAt = 0

  const notedSubmits = () => journal.submits().catch((): SubmitElsewhere[] => [])

  function fail(error: unknown, again: () => unknown) {
    draft.setFailure(failureText(error, String(error)))
    if (isOpen) retry.later(again)
  }

  /** Resolves to whether the page had to read the course anew for that. */
  async function readCourseUpTo({ revision }: EditorDraftReply, askedAt: number) {
    // What was read beside the draft may be older than it.
    const isUnsure = mayLackAny(await notedSubmits(), createdAt)
    return withAnswerTimeout(course.readUpTo(revision, isUnsure ? Date.now() : askedAt))
  }

  /** The draft is read again after the course, until no new version came in between. */
  async function find(): Promise<FoundDraft> {
    const keptHere = journal.read().catch((): KeptDraft[] => [])
    const replies: EditorDraftReply[] = []
    for (;;) {
      const askedAt = Date.now()
      const reply = await withAnswerTimeout(client.getEditorDraft(courseId))
      const isNewVersion = reply.revision !== replies.at(-1)?.revision
      replies.push(reply)
      const kept = await keptHere
      const isReadSince = isNewVersion && (await readCourseUpTo(reply, askedAt))
      const submits = await notedSubmits()
      const isNewer =
        isReadSince ||
        (courseReadAt >= askedAt && mayHaveMissedAny(submits, reply.revision, askedAt))
      const hasEdits = reply.draft !== null || kept.length > 0
      if (!isNewer || !hasEdits || replies.length === mostReads) {
        return { replies, kept, submits, askedAt }
      }
    }
  }

  async function load() {
    try {
      const latest = await find()
      // By now another store may hold this course's draft.
      if (!isOpen) return
      found = latest
      draft.setFailure(null)
      begin()
      // The card may have been given up before this draft, which needs it, was there.
      if (!draft.isLoaded()) readCardAgain?.()
    } catch (error) {
      fail(error, load)
    }
  }

  function begin() {
    if (found && !draft.isLoaded() && draft.begin(found)) found = null
  }

  /** Whether the course was read without something that the draft knows by now to have gone in. */
  function isOlderThanDraft(revision: string | null, askedAt: number, submits: SubmitElsewhere[]) {
    return revision === null
      ? draft.isLoaded() && mayLackAny(submits, askedAt)
      : draft.revision() !== revision
  }

  return {
    open() {
      isOpen = true
      if (!draft.isLoaded()) void load()
    },
    close() {
      isOpen = false
      retry.cancel()
    },
    /** At once, instead of later. */
    retry() {
      retry.cancel()
      if (found) readCardAgain?.()
      else void load()
    },

    onCardLoaded: begin,
    /** The card could not be read. A draft that waits for it shows the error. */
    failCard(error: Error, again: () => unknown) {
      readCardAgain = again
      if (found) fail(error, again)
    },

    /**
     * Reads something of the course for a page. Before that sees it, the draft knows what of it the player has
     * submitted in another window: what they set back to the course's value would otherwise look taken back.
     */
    async readCourse<Answer>(read: () => Promise<Answer>): Promise<Answer> {
      for (;;) {
        const revision = draft.revision()
        const askedAt = Date.now()
        const answer = await read()
        courseReadAt = Date.now()
        const submits = await notedSubmits()
        if (!isOpen) return answer
        if (draft.isLoaded()) await draft.courseWasRead(submits)
        else if (
          found &&
          mayHaveMissedAny(submits, found.replies.at(-1)!.revision, found.askedAt)
        ) {
          // It waits for the card, which may be this.
          found = null
          void load()
        }
        if (!isOlderThanDraft(revision, askedAt, submits)) return answer
      }
    },
  }
}

/** What is left to submit of a draft that was found, and what the server has of it. */
export function openedDraft(
  { replies, kept, submits }: FoundDraft,
  reworded: (lists: DraftLists) => DraftLists,
) {
  const { draft, revision } = replies.at(-1)!
  const stored = draft?.batches ?? []
  const windows = kept.map(({ known, mine: left }) => {
    const mine = { ...left, lists: reworded(left.lists) }
    return reconcileReads({ known, mine }, replies, submits, Date.now(), reworded)
  })
  const [own, ...others] = windows
  // What further windows have left was done beside this, to the draft that the server has.
  const lists = others.reduce(
    (merged, other) => mergeDraftLists(reworded(stored), other.mine.lists, merged),
    own?.mine.lists ?? stored,
  )
  // What an emptied draft was once based on says nothing of the edits to come.
  const hasChanges = draft?.batches.some(list => list.length > 0)
  const base = own ? own.mine.baseRevision : hasChanges ? draft?.baseRevision : null
  return {
    lists,
    revision,
    baseRevision: (lists.length > 0 && base) || revision,
    known: own?.known ?? {
      ...nothingKnown,
      baseRevision: draft?.baseRevision ?? revision,
      lists: stored,
      ...(draft && { server: { state: 'stored', updatedAt: draft.updatedAt } as const }),
      revision,
    },
    published: windows.flatMap(({ published }) => published),
    submittedDespiteUndo: windows.flatMap(({ submittedDespiteUndo }) => submittedDespiteUndo),
  }
}

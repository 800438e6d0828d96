/** The drafts that this page has open, or was left with before all of their edits were saved. */
import type { QueryClient } from '@tanstack/react-query'
import { directoryEndpoints } from '../../server/directory'
import { editsEndpoints } from '../../server/edits'
import { readCourseAgain, readCourseThrough, renewOlder } from '../courses/course-queries'
import { clientOf } from '../frame/api/page-client'
import { getSession } from '../frame/session'
import { showToast } from '../kit/toast'
import { type CourseDraftOperations, courseDraftOperations } from './course-draft'
import { createDraftStore, type DraftStore } from './draft-store'
import { followPresses } from './follow-presses'
import { createDraftSubmitter } from './submit-draft'
import { draftJournalOf } from './sync/draft-journal'

export type OpenDraft = { store: DraftStore; operations: CourseDraftOperations }

const keyOf = (userId: string, courseId: string) => `${userId} ${courseId}`

export function createOpenDrafts() {
  const open = new Map<string, OpenDraft & { pages: number; end(): void }>()
  /** By course, the one that the page was last read up to. */
  const revisions = new Map<string, string>()

  /** The requests carry the login of the player whose edits they are, whoever is signed in by then. */
  function create(userId: string, courseId: string, cache: QueryClient): OpenDraft {
    const requests = clientOf(userId)
    const client = { ...directoryEndpoints(requests), ...editsEndpoints(requests) }
    const store = createDraftStore(courseId, client, draftJournalOf(userId, courseId), {
      async readAgain(revision) {
        await readCourseAgain(cache, courseId)
        revisions.set(courseId, revision)
      },
      async readUpTo(revision, askedAt) {
        const isNew = revisions.get(courseId) !== revision
        const isRead = isNew && (await renewOlder(cache, courseId, askedAt))
        revisions.set(courseId, revision)
        return isRead
      },
      onSubmitFound() {
        if (getSession()?.user.id !== userId) return
        const text = 'The changes you submitted are part of the course now.'
        showToast(text, 'success', { id: 'went-in' })
      },
    })
    const submits = createDraftSubmitter(store, client, cache)
    return { store, operations: courseDraftOperations(store, submits) }
  }

  return {
    find(userId: string, courseId: string, cache: QueryClient): OpenDraft {
      const draft = open.get(keyOf(userId, courseId)) ?? create(userId, courseId, cache)
      readCourseThrough(cache, courseId, draft.store.readCourse)
      return draft
    },

    /** Keeps the draft loaded and saved until the answer is called, and everything is saved. */
    enter(userId: string, draft: OpenDraft): () => void {
      const { store } = draft
      const key = keyOf(userId, store.courseId)
      const entry = open.get(key) ?? { ...draft, pages: 0, end: followPage(store) }
      open.set(key, entry)
      entry.pages++
      store.open()

      function closeWhenSaved() {
        if (entry.pages > 0 || open.get(key) !== entry) return
        if (!store.isSettled()) {
          setTimeout(closeWhenSaved, 1000)
          return
        }
        open.delete(key)
        entry.end()
        store.close()
      }
      return () => {
        entry.pages--
        // Why a new course was not added is known by now; if that happens later, it is kept.
        store.patch({ mapContext: null, ...(!store.isStored && { saveError: null }) })
        store.saveWaiting()
        closeWhenSaved()
      }
    },
  }
}

export const openDrafts = createOpenDrafts()

function followPage({ endPage, saveSoon, comeBack, nextPress, wouldLose }: DraftStore) {
  /** Has the browser ask the player whether to leave. */
  const ask = (event: Event) => wouldLose() && event.preventDefault()
  const leavePresses = followPresses(nextPress)
  addEventListener('focus', comeBack)
  addEventListener('beforeunload', ask)
  addEventListener('pagehide', endPage)
  // The browser may show the page again as it was.
  addEventListener('pageshow', saveSoon)
  return () => {
    leavePresses()
    removeEventListener('focus', comeBack)
    removeEventListener('beforeunload', ask)
    removeEventListener('pagehide', endPage)
    removeEventListener('pageshow', saveSoon)
  }
}

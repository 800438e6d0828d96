/** The drafts that this page has open, or was left with before all of their edits were saved. */
import type { QueryClient } from '@tanstack/react-query'
import { directoryEndpoints } from '../../server/directory'
import { editsEndpoints } from '../../server/edits'
import { serverClient } from '../../server/server-client'
import { requestsOf } from '../frame/api/request'
import { type CourseDraftOperations, courseDraftOperations } from './course-draft'
import { createDraftStore, type DraftStore } from './draft-store'
import { draftSubmits } from './submit-draft'
import { unsentDraftOf } from './unsent-drafts'

export type OpenDraft = { store: DraftStore; operations: CourseDraftOperations }

const openDrafts = new Map<string, OpenDraft & { pages: number; end(): void }>()

const keyOf = (userId: string, courseId: string) => `${userId} ${courseId}`

/** The requests carry the login of the player whose edits they are, whoever is signed in by then. */
export function findDraft(userId: string, courseId: string, cache: QueryClient): OpenDraft {
  const open = openDrafts.get(keyOf(userId, courseId))
  if (open) return open
  const requests = serverClient(requestsOf(userId))
  const client = { ...directoryEndpoints(requests), ...editsEndpoints(requests) }
  const store = createDraftStore(courseId, client, unsentDraftOf(userId, courseId))
  return { store, operations: courseDraftOperations(store, draftSubmits(store, client, cache)) }
}

/** Keeps the draft loaded and saved until the returned function is called, and all is saved. */
export function enterDraft(userId: string, draft: OpenDraft): () => void {
  const { store } = draft
  const key = keyOf(userId, store.courseId)
  const entry = openDrafts.get(key) ?? { ...draft, pages: 0, end: followPage(store) }
  openDrafts.set(key, entry)
  entry.pages++
  store.open()

  return () => {
    entry.pages--
    store.learn({ mapContext: null })
    store.saveWaiting()
    closeWhenSaved()
  }

  function closeWhenSaved() {
    if (entry.pages > 0 || openDrafts.get(key) !== entry) return
    if (!store.isSettled()) {
      setTimeout(closeWhenSaved, 1000)
      return
    }
    openDrafts.delete(key)
    entry.end()
    store.close()
  }
}

function followPage({ endPage, saveSoon }: DraftStore) {
  addEventListener('pagehide', endPage)
  // The browser may show the page again as it was.
  addEventListener('pageshow', saveSoon)
  return () => {
    removeEventListener('pagehide', endPage)
    removeEventListener('pageshow', saveSoon)
  }
}

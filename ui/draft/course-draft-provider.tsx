import { useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { Navigate, Outlet, useLocation, useParams } from 'react-router'
import { memoizeLatest } from '../../course/basics/memoize-latest'
import { useResolvedAssets } from '../assets/asset-queries'
import { useEditableCard } from '../courses/course-queries'
import { useAuth } from '../frame/auth-provider'
import { showToast } from '../kit/toast'
import { readCourseDraft } from './course-draft'
import { flagLogoAssets } from './draft-reader'
import { type DraftState, submittedDespiteUndoText } from './draft-state'
import { type OpenDraft, openDrafts } from './open-drafts'
import { DraftContext, type DraftSource } from './use-draft'
import { useHeapLog } from './use-heap-log'

export default function CourseDraftProvider() {
  const { directoryId = '' } = useParams()
  const { pathname } = useLocation()
  const userId = useAuth().authState?.user.id ?? ''
  // A course that is being added has only its guide, which begins with finding it.
  if (directoryId === 'new' && !/^\/app\/play\/courses\/new\/guide\/[^/]+\/?$/.test(pathname)) {
    return <Navigate to="/app/play/courses/new/guide/find" replace />
  }
  // Pages are made anew for each course: what one still holds must not reach the draft of another.
  return (
    <CourseDraftStore key={`${userId} ${directoryId}`} userId={userId} courseId={directoryId}>
      <Outlet />
    </CourseDraftStore>
  )
}

type Props = { userId: string; courseId: string; children: ReactNode }

function CourseDraftStore({ userId, courseId, children }: Props) {
  const cache = useQueryClient()
  const [draft] = useState(() => openDrafts.find(userId, courseId, cache))
  const { store } = draft
  const source = useMemo(() => draftSource(draft), [draft])
  useEffect(() => openDrafts.enter(userId, draft), [userId, draft])

  const { authState } = useAuth()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new login may be what it has waited for
  useEffect(() => {
    if (store.state().saveError) store.retrySave()
  }, [store, authState])

  const cardRead = useEditableCard(courseId, store.isStored)
  const { data: card, dataUpdatedAt: cardReadAt, error: cardError, refetch } = cardRead
  useEffect(() => {
    if (card) store.setCard(card, cardReadAt)
    else if (cardError) store.failCard(cardError, refetch)
  }, [store, card, cardReadAt, cardError, refetch])

  const pictureIds = useSyncExternalStore(store.subscribe, () =>
    flagLogoAssets(store.state()).join(),
  )
  const { data: pictures } = useResolvedAssets(pictureIds ? pictureIds.split(',') : [])
  useEffect(() => {
    if (pictures) {
      store.patch({ assetNames: new Map([...pictures].map(([id, { name }]) => [id, name])) })
    }
  }, [store, pictures])

  const submittedDespiteUndo = useSyncExternalStore(
    store.subscribe,
    () => store.state().submittedDespiteUndo.length,
  )
  useEffect(() => {
    if (submittedDespiteUndo > 0)
      showToast(submittedDespiteUndoText(submittedDespiteUndo), 'info', { id: 'stuck-changes' })
  }, [submittedDespiteUndo])

  useHeapLog(store)
  return <DraftContext value={source}>{children}</DraftContext>
}

function draftSource({ store, operations }: OpenDraft): DraftSource {
  const read = memoizeLatest((_state: DraftState) => readCourseDraft(store, operations))
  return { read: () => read(store.state()), subscribe: store.subscribe }
}

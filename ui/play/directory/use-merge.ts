/*
 * Holds the directory's merge mode and sends the merge it leads to. The ticks and note gathered in
 * `mode` stay in React state until the tray hands back a request, which one write turns into a
 * call for courses or for clubs and then into the sentence for the toast. Success switches the
 * mode off, while a failure keeps it so that the ticks survive. After either one every course is
 * read again.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { invalidateEveryCourse } from '../../courses/course-queries'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useWrite } from '../../frame/use-write'
import {
  clubMergeMessage,
  courseMergeMessage,
  freshMerge,
  type MergeKind,
  type MergeMode,
  type Tick,
  withTick,
} from './merge-mode'
import type { MergeRequest } from './merge-tray'

/**
 * The two kinds share one request shape and part only here, where `ids` becomes the field that
 * each call expects. A note of nothing but spaces is left out entirely.
 */
async function merge(request: MergeRequest): Promise<string> {
  const text = request.note.trim()
  const note = text ? { note: text } : {}
  if (request.kind === 'course') {
    const { ids: courseIds, picks } = request
    return courseMergeMessage(await directoryApi.mergeDuplicates({ courseIds, ...note, ...picks }))
  }
  const { ids: clubIds, picks } = request
  return clubMergeMessage(await directoryApi.mergeClubs({ clubIds, ...note, ...picks }))
}

type Merge = { mode: MergeMode | null; request: MergeRequest }

/** After a lost answer: what was merged is listed no more. */
async function findMerged({ mode, request }: Merge): Promise<string | undefined> {
  const { survivorId } = request.picks
  const preview =
    request.kind === 'course' ? directoryApi.previewMerge : directoryApi.previewClubMerge
  const isGone = (id: string) =>
    preview([survivorId, id]).then(
      () => false,
      error => {
        // A 404 for the pair is the sign that the other entry is gone. Any other failure is thrown
        // on, so an unreachable server isn't taken for a finished merge.
        if (error.status === 404) return true
        throw error
      },
    )
  const ticks = mode?.ticks ?? []
  // The survivor gives false without a request. With ticks A and B and survivor A this reads
  // [false, true], so B counts as merged.
  const gone = await Promise.all(ticks.map(({ id }) => id !== survivorId && isGone(id)))
  const merged = ticks.filter((_, index) => gone[index])
  const survivor = ticks.find(({ id }) => id === survivorId)
  if (merged.length === 0 || !survivor) return undefined
  return courseMergeMessage({ merged, survivor, name: survivor.name, refused: [] })
}

const mergeKey = ['directory', 'merge']

/** The directory's merge mode; `mode` is null while it is off. */
export function useMerge() {
  const cache = useQueryClient()
  // Only the first render uses this value: a write left unfinished brings back the ticks it was
  // sent with.
  const [mode, setMode] = useState(useUnfinishedWrite<Merge>(mergeKey)?.variables?.mode ?? null)
  // Whatever is known of the courses may have moved to another, also when the answer got lost.
  const readAgain = () => invalidateEveryCourse(cache)
  const merging = useWrite<Merge, string>({
    mutationKey: mergeKey,
    toast: ['Duplicates', 'merged', said => said],
    write: ({ request }) => merge(request),
    stale: [],
    findMade: findMerged,
    // The tray says what failed.
    meta: { quiet: true },
    onSaved() {
      setMode(null)
      readAgain()
    },
    onFailed: readAgain,
  })
  const { reset, error } = merging
  // While the mode is off an edit does nothing, so a late tick can't switch it on.
  const change = (edit: (mode: MergeMode) => MergeMode) => setMode(mode => mode && edit(mode))
  return {
    mode,
    message: merging.data,
    hideMessage: reset,
    start() {
      reset()
      setMode(freshMerge('course'))
    },
    tray: {
      isMerging: merging.isPending,
      error: error && failureText(error, 'Could not merge them'),
      onKind(kind: MergeKind) {
        reset()
        setMode(freshMerge(kind))
      },
      onTick: (tick: Tick) => change(mode => withTick(mode, tick)),
      onNote: (note: string) => change(mode => ({ ...mode, note })),
      onMerge: (request: MergeRequest) => merging.mutate({ mode, request }),
      onCancel() {
        reset()
        setMode(null)
      },
    },
  }
}

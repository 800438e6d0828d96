import { useEffect, useState } from 'react'
import type { HostJob, HostJobAnswers, HostJobKind } from '../../bridge/types/host-job'
import { getBridge } from './bridge'

/** What runs in the host, and what ended there without anybody being told, as its list says. */
export function useHostJobs(): readonly HostJob[] {
  const [jobs, setJobs] = useState<readonly HostJob[]>([])
  useEffect(() => {
    const bridge = getBridge()
    if (!bridge) return
    let isOpen = true
    const hear = (listed: readonly HostJob[]) => isOpen && setJobs(listed)
    const unsubscribe = bridge.onHostJobs(hear)
    // Without an answer the page is as one that was opened with nothing running.
    bridge.listHostJobs().then(hear, () => {})
    return () => {
      isOpen = false
      unsubscribe()
    }
  }, [])
  return jobs
}

/** The answer that the job's own request gets, also when the page that made it is gone. */
export const joinHostJob = <K extends HostJobKind>(_kind: K, { id }: HostJob) =>
  getBridge()!.joinHostJob(id) as Promise<HostJobAnswers[K]>

/** For aborting because the page goes: what it began ends, and what it joined goes on. */
export const pageLeft = new Error('The page was left')

type JobToFollow<Progress, Result> = {
  start: () => Promise<Result>
  /** Where the host runs this very job already, it is joined instead. */
  isSame?: (running: HostJob) => boolean
  /** Stops the host's work; `start` then resolves or fails as the host says. */
  cancel?: () => Promise<unknown> | undefined
  /** How the host tells of the work, such as `bridge.onTerrainProgress`. */
  listen?: (listener: (progress: Progress) => void) => () => void
  /** With the time where the word is older than this page. */
  onProgress?: (progress: Progress, at?: number) => void
  /** Aborted by whoever leaves the page or presses Cancel. */
  signal?: AbortSignal
}

/** Follows a long piece of the host's work, and stops listening to it whichever way it ends. */
export async function runHostJob<Progress, Result>({
  start,
  isSame,
  cancel,
  listen,
  onProgress,
  signal,
}: JobToFollow<Progress, Result>): Promise<Result> {
  const running =
    isSame && (await getBridge()?.listHostJobs())?.find(job => !job.hasEnded && isSame(job))
  signal?.throwIfAborted()
  for (const { word, at } of running?.news ?? []) onProgress?.(word as Progress, at)
  const unsubscribe = onProgress && listen?.(onProgress)
  // The work ends by itself if the host could not be told.
  const stop = () => {
    if (!running || signal?.reason !== pageLeft) void cancel?.()?.catch(() => {})
  }
  signal?.addEventListener('abort', stop, { once: true })
  try {
    return running ? ((await joinHostJob(running.kind, running)) as Result) : await start()
  } finally {
    signal?.removeEventListener('abort', stop)
    unsubscribe?.()
  }
}

import { useEffect, useEffectEvent, useState } from 'react'
import { keepNews } from '../../bridge/host-job-news'
import type { HostJob, HostJobAnswers, HostJobKind, HostJobNews } from '../../bridge/types/host-job'
import { getBridge } from './bridge'
import { currentPlayerId } from './password-needed'

/** The host's jobs: those that run, and those whose end the player has not seen yet. */
export function useHostJobs(): readonly HostJob[] {
  const [jobs, setJobs] = useState<readonly HostJob[]>([])
  useEffect(() => subscribeToHostJobs(setJobs), [])
  return jobs
}

type FollowedJob<Word> = Omit<HostJob, 'news'> & { news: readonly HostJobNews<Word>[] }

/**
 * A job with all its news, also from before this page was opened. After its end it stays as it was
 * last, until it is cleared.
 */
export function useHostJob<Word>(
  isIt: (job: HostJob) => boolean,
  /** How the host tells of it, such as `bridge.onPublishProgress`. */
  listen: ((listener: (word: Word) => void) => () => void) | undefined,
): { job: FollowedJob<Word> | null; clear: () => void } {
  const [job, setJob] = useState<HostJob | null>(null)
  const find = useEffectEvent((jobs: readonly HostJob[]) =>
    jobs.find(one => !one.hasEnded && isIt(one)),
  )
  useEffect(() => {
    const stopJobs = subscribeToHostJobs(jobs => {
      const running = find(jobs)
      setJob(
        before => running ?? (before?.hasEnded === false ? { ...before, hasEnded: true } : before),
      )
    })
    const stopNews = listen?.(word =>
      setJob(before => {
        if (!before || before.hasEnded) return before
        const news = [...before.news]
        keepNews(news, word)
        return { ...before, news }
      }),
    )
    return () => {
      stopJobs?.()
      stopNews?.()
    }
  }, [listen])
  return { job: job as FollowedJob<Word> | null, clear: () => setJob(null) }
}

function subscribeToHostJobs(listener: (jobs: readonly HostJob[]) => void) {
  const bridge = getBridge()
  if (!bridge) return
  let isOpen = true
  const unsubscribe = bridge.onHostJobs(listener)
  // Without an answer, the page shows no jobs.
  bridge.listHostJobs().then(
    jobs => isOpen && listener(jobs),
    () => {},
  )
  return () => {
    isOpen = false
    unsubscribe()
  }
}

/** The answer that the job's own request gets, also when the page that made it is gone. */
export const joinHostJob = <K extends HostJobKind>(_kind: K, { id }: HostJob) =>
  getBridge()!.joinHostJob(id) as Promise<HostJobAnswers[K]>

/**
 * Shows how work ended that this page began, wherever the player is by then. Once another player has
 * signed in it shows nothing: the host keeps the end of a job for its own player.
 */
export async function showEndToSamePlayer<Answer, Shown>(
  answer: Promise<Answer>,
  show: (answer: Promise<Answer>) => Promise<Shown>,
): Promise<Shown | undefined> {
  const player = currentPlayerId()
  await answer.catch(() => {})
  return currentPlayerId() === player ? show(answer) : undefined
}

/** The reason to abort with when a page is left: jobs that it began end, those it joined go on. */
export const pageLeft = new Error('The page was left')

type JobToFollow<Progress, Result> = {
  start: () => Promise<Result>
  /** Where the host runs this very job already, it is joined instead. */
  isSame?: (running: HostJob) => boolean
  /** Stops the host's work; `start` then resolves or fails as the host says. */
  cancel?: () => Promise<unknown> | undefined
  /** How the host tells of the work, such as `bridge.onTerrainProgress`. */
  listen?: (listener: (progress: Progress) => void) => () => void
  /** `at` is given for progress from before this page was opened. */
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

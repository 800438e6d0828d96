/**
 * The host's long jobs. The list outlives the page that began them: one that is opened or loaded
 * again meanwhile finds there what runs, how far it is, and what has ended without anybody being told.
 */
import { keepNews } from '../../bridge/host-job-news'
import type { HostJob, HostJobAnswers, HostJobKind, HostJobNews } from '../../bridge/types/host-job'
import type { Caller, HandlerTable } from '../handlers'
import { type UnheardJob, unheardEnd } from './unheard-jobs'

/** One job of a slot runs at a time. */
const jobSlots = {
  projectSyncJob: { busy: 'A sync is already in progress', abortedAtQuit: true },
  publishJob: { busy: 'A publish is already in progress', abortedAtQuit: true },
  terrainJob: { busy: 'A terrain job is already running', abortedAtQuit: true },
  ue5Job: { busy: 'A UE5 operation is already running', abortedAtQuit: true },
  gameSyncJob: { busy: 'A game sync is already in progress', abortedAtQuit: true },
  restoreJob: { busy: 'A plugin source is already being downloaded', abortedAtQuit: true },
  recookJob: { busy: 'A re-cook run is already in progress', abortedAtQuit: false },
} as const

type JobSlot = keyof typeof jobSlots

const slotOf: Record<HostJobKind, JobSlot> = {
  projectSync: 'projectSyncJob',
  publish: 'publishJob',
  terrain: 'terrainJob',
  export: 'ue5Job',
  duplicate: 'ue5Job',
  assetExport: 'ue5Job',
  migration: 'ue5Job',
  gameSync: 'gameSyncJob',
  restore: 'restoreJob',
  upgradeRebuild: 'recookJob',
  upgradePublish: 'recookJob',
}

type JobAbout<K> = Pick<HostJob, 'courseId' | 'subject' | 'files' | 'payload'> & { kind: K }

type Job = HostJob & {
  cancel: AbortController
  answer: Promise<HostJobAnswers[HostJobKind]>
  /** The pages that wait for its answer. */
  callers: Caller[]
}

export interface HostJobs {
  /**
   * Starts at once if the job's slot is free, and fails if it isn't. The list keeps the latest of what
   * the job sends to its page.
   */
  run<K extends HostJobKind>(
    caller: Caller,
    about: JobAbout<K>,
    job: (signal: AbortSignal, page: Caller) => Promise<HostJobAnswers[K]>,
  ): Promise<HostJobAnswers[K]>
  list(): HostJob[]
  /** Gives the answer that the job's own request gets, even if its page is gone. */
  join(caller: Caller, id: unknown): Promise<HostJobAnswers[HostJobKind]>
  isRunning(slot: JobSlot): boolean
  cancel(slot: JobSlot): void
  abortAllJobs(): void
  /** Who owns the jobs that begin from now on. */
  setAccount(userId: string | undefined): void
}

export function createHostJobs(
  onChange: (jobs: HostJob[]) => void = () => {},
  /** Left by the previous launcher. */
  unheard: UnheardJob[] = [],
): HostJobs {
  let lastId = 0
  let jobs: Job[] = unheard.map(about => {
    const answer = Promise.reject(new Error(unheardEnd(about)))
    // Nobody may ever ask for it.
    answer.catch(() => {})
    const cancel = new AbortController()
    return { ...about, id: ++lastId, hasEnded: true, news: [], cancel, answer, callers: [] }
  })
  let account: string | undefined
  const runningIn = (slot: JobSlot) =>
    jobs.find(({ kind, hasEnded }) => !hasEnded && slotOf[kind] === slot)
  const list = () => jobs.map(({ cancel, answer, callers, ...listed }) => listed)
  const changeTo = (next: Job[]) => {
    jobs = next
    onChange(list())
  }
  const remove = (job: Job) => changeTo(jobs.filter(one => one !== job))

  return {
    async run(caller, about, work) {
      const slot = slotOf[about.kind]
      const busy = runningIn(slot)
      if (busy) {
        const what = busy.subject && `: ${busy.subject}. Wait until it is done, or cancel it.`
        throw new Error(jobSlots[slot].busy + (what ?? ''))
      }
      const cancel = new AbortController()
      const news: HostJobNews[] = []
      const answer = work(cancel.signal, {
        send(event, payload) {
          keepNews(news, payload)
          caller.send(event, payload)
        },
      })
      const job: Job = {
        ...about,
        id: ++lastId,
        ...(account && { account }),
        hasEnded: false,
        news,
        cancel,
        answer,
        callers: [caller],
      }
      changeTo([...jobs, job])
      try {
        return await answer
      } finally {
        job.hasEnded = true
        // Another player may have signed in since.
        const isHeard = !job.account || job.account === account
        if (isHeard && job.callers.some(({ isGone }) => !isGone)) remove(job)
        else changeTo(jobs)
      }
    },
    list,
    async join(caller, id) {
      const job = jobs.find(one => one.id === id)
      if (!job) throw new Error('That work has ended.')
      job.callers.push(caller)
      if (job.hasEnded) remove(job)
      return job.answer
    },
    isRunning: slot => runningIn(slot) !== undefined,
    cancel: slot => runningIn(slot)?.cancel.abort(),
    abortAllJobs() {
      for (const { kind, cancel } of jobs) if (jobSlots[slotOf[kind]].abortedAtQuit) cancel.abort()
    },
    setAccount(userId) {
      account = userId
    },
  }
}

export function registerHostJobs(handlers: HandlerTable, { jobs }: { jobs: HostJobs }): void {
  handlers.handle('listHostJobs', () => jobs.list())
  handlers.handle('joinHostJob', (caller, id) => jobs.join(caller, id))
}

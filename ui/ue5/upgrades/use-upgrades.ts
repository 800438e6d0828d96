import { useEffectEvent, useLayoutEffect, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { HostJobKind } from '../../../bridge/types/host-job'
import type {
  DownloadedSource,
  RecookCandidate,
  RecookMethod,
  RecookOutcome,
  RecookProgressEvent,
} from '../../../bridge/types/ue5'
import { withLogin } from '../../frame/api-auth'
import { showFailure } from '../../frame/failure-text'
import { runHostJob, showEndToSamePlayer } from '../../frame/host-job'
import { askToSignInAgain } from '../../frame/password-needed'
import { showToast } from '../../kit/toast'
import { showRebuildEnd, showUpgradePublishEnd, unexpectedError } from '../editor-job-ends'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { usePreparedJob } from '../use-prepared-job'
import { upgradeLog } from './upgrade-log'
import { useUpgradeScan } from './use-upgrade-scan'

export type UpgradeStage = 'prepare' | 'publish'

const stageOf = new Map<HostJobKind, UpgradeStage>([
  ['upgradeRebuild', 'prepare'],
  ['upgradePublish', 'publish'],
])

/** The published courses, and the work of moving them to the engine of this machine. */
export function useUpgrades(bridge: Bridge) {
  const { look, ...found } = useUpgradeScan(bridge)
  const [isCancelling, setCancelling] = useState(false)
  /** Of the last run, but deleted since. */
  const [deleted, setDeleted] = useState<readonly string[]>([])
  const { job, started, isBusy, ...running } = usePreparedJob({
    key: ['ue5-upgrades'],
    isIt: ({ kind }) => stageOf.has(kind),
    listen: bridge.onRecookProgress,
    run: runUpgrades,
    cancel: () => bridge.cancelRecook(),
  })
  const events = job?.news.map(({ word }) => word) ?? []

  const lookAgain = useEffectEvent(look)
  const hasEnded = job?.hasEnded === true
  // Before anybody can choose courses that the new look would take from them.
  useLayoutEffect(() => {
    if (hasEnded) void lookAgain()
  }, [hasEnded])

  async function openEditor(launch: () => ReturnType<Bridge['launchCourse']>) {
    try {
      const { launched, error } = await launch()
      if (!launched) showToast(error || 'Could not launch the editor')
    } catch (error) {
      showFailure(error, 'Could not launch the editor')
    }
  }

  return {
    ...found,
    look() {
      askToSignInAgain()
      void look()
    },
    run: isBusy
      ? {
          stage: started?.stage ?? stageOf.get(job!.kind),
          /** Which course of how many, counted from 1. */
          at: events.findLast(({ index, total }) => index && total),
          isCancelling,
        }
      : null,
    log: upgradeLog(events),
    outcomes: Object.fromEntries(
      events.flatMap(({ outcome }) =>
        outcome && !deleted.includes(outcome.courseId) ? [[outcome.courseId, outcome]] : [],
      ),
    ),
    start(stage: UpgradeStage, courseIds: string[]) {
      if (courseIds.length === 0) return
      setCancelling(false)
      setDeleted([])
      const chosen = courseIds.map(id => [id.toLowerCase(), found.methodOf(id)] as const)
      running.start({ bridge, stage, courseIds, methods: Object.fromEntries(chosen) })
    },
    cancel() {
      setCancelling(true)
      running.cancel().catch(error => {
        setCancelling(false)
        showFailure(error, unexpectedError)
      })
    },
    openRebuild: (plugin: string) => openEditor(() => bridge.launchCourse(plugin)),
    openSource: ({ plugin, engineVersion }: DownloadedSource) =>
      openEditor(() => bridge.recookOpenSource(plugin, engineVersion)),

    async deleteRebuild({ courseId, courseTitle }: RecookCandidate, plugin: string) {
      const question = `Delete the local rebuild "${plugin}" for ${courseTitle}?\n\nThis removes the plugin folder and its local version entry. Nothing published is affected.`
      if (!window.confirm(question)) return
      try {
        await bridge.recookDiscardPending(courseId)
        // What the last run made is gone, so its row must not offer it.
        setDeleted(before => [...before, courseId])
        showToast(`Deleted local rebuild ${plugin}.`, 'success')
        await look()
      } catch (error) {
        showFailure(error, unexpectedError)
      }
    },

    /** True when it went well. */
    async deletePublished({ courseId, versionId, versionNumber }: RecookCandidate) {
      try {
        await withLogin(auth => bridge.recookDeleteVersion(auth, courseId, versionId))
      } catch (error) {
        showFailure(error, unexpectedError)
        return false
      }
      showToast(`Deleted published version v${versionNumber}.`, 'success')
      void look()
      return true
    },
  }
}

export type Upgrades = ReturnType<typeof useUpgrades>

type Upgrade = {
  bridge: Bridge
  stage: UpgradeStage
  courseIds: string[]
  methods: Record<string, RecookMethod>
}

async function runUpgrades(upgrade: Upgrade, signal: AbortSignal) {
  const { bridge, stage, courseIds, methods } = upgrade
  try {
    await ensurePlotwrightProject(
      // A download tells of itself several times a second.
      line => showToast(line, 'info', { id: 'plotwright-project' }),
      signal,
    )
  } catch (error) {
    if (!signal.aborted) showFailure(error, unexpectedError)
    return
  }
  const done = new Map<string, RecookOutcome>()
  const keep = (outcome?: RecookOutcome) => outcome && done.set(outcome.courseId, outcome)
  const run = runHostJob({
    start: () =>
      withLogin(async auth => {
        // With a new login, should this one expire between two courses.
        const left = courseIds.filter(id => !done.has(id))
        const { outcomes } = await bridge.recookRun(auth, left, methods, stage)
        outcomes.forEach(keep)
        return { outcomes: [...done.values()] }
      }),
    cancel: () => bridge.cancelRecook(),
    listen: bridge.onRecookProgress,
    onProgress: ({ outcome }: RecookProgressEvent) => keep(outcome),
    signal,
  })
  await showEndToSamePlayer(run, stage === 'prepare' ? showRebuildEnd : showUpgradePublishEnd)
}

import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { HostJobKind } from '../../../bridge/types/host-job'
import type {
  DownloadedSource,
  RecookCandidate,
  RecookMethod,
  RecookOutcome,
  RecookProgressEvent,
  RecookScan,
} from '../../../bridge/types/ue5'
import { readWithLogin, withLogin } from '../../frame/api-auth'
import { useAuth } from '../../frame/auth-provider'
import { askToSignInAgain } from '../../frame/expired-login'
import { failureText, showFailure } from '../../frame/failure-text'
import { runHostJob, tellOwnEnd } from '../../frame/host-job'
import { showToast } from '../../kit/toast'
import { tellRebuildEnd, tellUpgradePublishEnd } from '../editor-job-ends'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { usePreparedJob } from '../use-prepared-job'
import { upgradeLog } from './upgrade-log'

export type UpgradeStage = 'prepare' | 'publish'

const stageOf = new Map<HostJobKind, UpgradeStage>([
  ['upgradeRebuild', 'prepare'],
  ['upgradePublish', 'publish'],
])

const failed = 'An unexpected error occurred'

/** The published courses, and the work of moving them to the engine of this machine. */
export function useUpgrades(bridge: Bridge) {
  const [scan, setScan] = useState<RecookScan | null>(null)
  const [isScanning, setScanning] = useState(false)
  const [scanError, setScanError] = useState<string | null>(null)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [methods, setMethods] = useState<Record<string, RecookMethod>>({})
  const [sources, setSources] = useState<Record<string, DownloadedSource>>({})
  const [downloading, setDownloading] = useState<ReadonlySet<string>>(new Set())
  const [isCancelling, setCancelling] = useState(false)
  /** Of the last run, but deleted since. */
  const [deleted, setDeleted] = useState<readonly string[]>([])
  const latestScan = useRef(0)
  const { job, started, isBusy, ...running } = usePreparedJob({
    key: ['ue5-upgrades'],
    isIt: ({ kind }) => stageOf.has(kind),
    listen: bridge.onRecookProgress,
    run: runUpgrades,
    cancel: () => bridge.cancelRecook(),
  })
  const told = job?.news.map(({ word }) => word) ?? []

  async function look() {
    const own = ++latestScan.current
    setScanning(true)
    setScanError(null)
    try {
      const found = await readWithLogin(bridge.recookScan)
      // A later look knows better.
      if (own !== latestScan.current) return
      const { items } = found
      setScan(found)
      setSelected(new Set())
      setSources(
        Object.fromEntries(
          items.flatMap(({ courseId, downloadedSource }) =>
            downloadedSource ? [[courseId, downloadedSource]] : [],
          ),
        ),
      )
      setMethods(Object.fromEntries(items.map(item => [item.courseId, usualMethod(item)])))
    } catch (error) {
      if (own === latestScan.current) setScanError(failureText(error, failed))
    }
    if (own === latestScan.current) setScanning(false)
  }
  const lookAgain = useEffectEvent(look)
  const hasEnded = job?.hasEnded === true
  const login = useAuth().authState?.tokens.accessToken
  const lookAtLast = useEffectEvent(() => {
    if (!scan || scanError) void look()
  })
  useEffect(() => {
    // A new one may do what the last was refused.
    if (login) lookAtLast()
  }, [login])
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

  async function downloadSource({ courseId, versionId, engineVersion }: RecookCandidate) {
    if (downloading.has(courseId)) return
    setDownloading(before => new Set(before).add(courseId))
    try {
      const source = await withLogin(auth =>
        bridge.recookDownloadSource(auth, courseId, versionId, engineVersion),
      )
      setSources(before => ({ ...before, [courseId]: source }))
      const project = `the ${source.engineVersion ?? '?'} project`
      showToast(
        source.alreadyPresent
          ? `${source.plugin} is already in ${project} — left as is.`
          : `Downloaded ${source.plugin} into ${project}.`,
        'success',
      )
    } catch (error) {
      showFailure(error, failed)
    }
    setDownloading(before => new Set([...before].filter(id => id !== courseId)))
  }

  return {
    scan,
    isScanning,
    scanError,
    look() {
      askToSignInAgain()
      void look()
    },
    selected,
    select(courseId: string, isSelected: boolean) {
      const others = [...selected].filter(id => id !== courseId)
      setSelected(new Set(isSelected ? [...others, courseId] : others))
    },
    methodOf: (item: RecookCandidate) => methods[item.courseId] ?? usualMethod(item),
    chooseMethod: (courseId: string, method: RecookMethod) =>
      setMethods(before => ({ ...before, [courseId]: method })),
    run: isBusy
      ? {
          stage: started?.stage ?? stageOf.get(job!.kind),
          /** Which course of how many, counted from 1. */
          at: told.findLast(({ index, total }) => index && total),
          isCancelling,
        }
      : null,
    log: upgradeLog(told),
    outcomes: Object.fromEntries(
      told.flatMap(({ outcome }) =>
        outcome && !deleted.includes(outcome.courseId) ? [[outcome.courseId, outcome]] : [],
      ),
    ),
    start(stage: UpgradeStage, courseIds: string[]) {
      if (courseIds.length === 0) return
      setCancelling(false)
      setDeleted([])
      const chosen = courseIds.map(id => [id.toLowerCase(), methods[id] ?? 'pak'] as const)
      running.start({ bridge, stage, courseIds, methods: Object.fromEntries(chosen) })
    },
    cancel() {
      setCancelling(true)
      running.cancel().catch(error => {
        setCancelling(false)
        showFailure(error, failed)
      })
    },
    sources,
    downloading,
    downloadSource,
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
        showFailure(error, failed)
      }
    },

    /** True when it went well. */
    async deletePublished({ courseId, versionId, versionNumber }: RecookCandidate) {
      try {
        await withLogin(auth => bridge.recookDeleteVersion(auth, courseId, versionId))
      } catch (error) {
        showFailure(error, failed)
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
    if (!signal.aborted) showFailure(error, failed)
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
  await tellOwnEnd(run, stage === 'prepare' ? tellRebuildEnd : tellUpgradePublishEnd)
}

const usualMethod = ({ canAutoUpgrade }: RecookCandidate): RecookMethod =>
  canAutoUpgrade ? 'source' : 'pak'

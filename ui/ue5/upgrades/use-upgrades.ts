import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { ApiAuth } from '../../../bridge/types/sync'
import type {
  DownloadedSource,
  RecookCandidate,
  RecookMethod,
  RecookOutcome,
  RecookProgressEvent,
  RecookScan,
} from '../../../bridge/types/ue5'
import { failureText, showFailure } from '../../frame/failure-text'
import { runHostJob } from '../../frame/host-job'
import { showToast } from '../../kit/toast'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { upgradeLogLine, withLogLine } from './upgrade-log'

export type UpgradeStage = 'prepare' | 'publish'

type Run = {
  stage: UpgradeStage
  /** Which course of how many, counted from 1. */
  at: { index: number; total: number } | null
  isCancelling: boolean
}

const failed = 'An unexpected error occurred'

/** The published courses, and the work of moving them to the engine of this machine. */
export function useUpgrades(bridge: Bridge, auth: ApiAuth | null) {
  const [scan, setScan] = useState<RecookScan | null>(null)
  const [isScanning, setScanning] = useState(false)
  const [scanError, setScanError] = useState<string | null>(null)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [methods, setMethods] = useState<Record<string, RecookMethod>>({})
  const [sources, setSources] = useState<Record<string, DownloadedSource>>({})
  const [downloading, setDownloading] = useState<ReadonlySet<string>>(new Set())
  const [run, setRun] = useState<Run | null>(null)
  const [log, setLog] = useState<string[]>([])
  const [outcomes, setOutcomes] = useState<Record<string, RecookOutcome>>({})
  const latestScan = useRef(0)
  const isRunning = useRef(false)
  /** Until the host has the run, and can stop it itself. */
  const preparing = useRef<AbortController>(undefined)

  async function look() {
    if (!auth) return
    const own = ++latestScan.current
    setScanning(true)
    setScanError(null)
    try {
      const found = await bridge.recookScan(auth)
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
  const firstLook = useEffectEvent(look)
  useEffect(() => {
    void firstLook()
  }, [])

  function hear(event: RecookProgressEvent) {
    const { index, total, phase, outcome } = event
    if (index && total) setRun(before => before && { ...before, at: { index, total } })
    if (phase === 'courseDone' && outcome) {
      setOutcomes(before => ({ ...before, [outcome.courseId]: outcome }))
    }
    const line = upgradeLogLine(event)
    if (line) setLog(before => withLogLine(before, line))
  }

  async function start(stage: UpgradeStage, courseIds: string[]) {
    if (!auth || courseIds.length === 0 || isRunning.current) return
    isRunning.current = true
    setRun({ stage, at: null, isCancelling: false })
    setLog([])
    setOutcomes({})
    const chosen = courseIds.map(id => [id.toLowerCase(), methods[id] ?? 'pak'] as const)
    const { signal } = (preparing.current = new AbortController())
    try {
      await ensurePlotwrightProject(
        // A download tells of itself several times a second.
        line => showToast(line, 'info', { id: 'plotwright-project' }),
        signal,
      )
      preparing.current = undefined
      const { outcomes } = await runHostJob({
        start: () => bridge.recookRun(auth, courseIds, Object.fromEntries(chosen), stage),
        listen: bridge.onRecookProgress,
        onProgress: hear,
      })
      const good = outcomes.filter(({ ok }) => ok).length
      const counted = `${good}/${outcomes.length}`
      showToast(
        stage === 'prepare'
          ? `Rebuild done: ${counted} ready for review`
          : `Publish done: ${counted} published`,
        good === outcomes.length ? 'success' : 'error',
      )
      await look()
    } catch (error) {
      if (!signal.aborted) showFailure(error, failed)
    }
    isRunning.current = false
    setRun(null)
  }

  async function openEditor(launch: () => ReturnType<Bridge['launchCourse']>) {
    try {
      const { launched, error } = await launch()
      if (!launched) showToast(error || 'Could not launch the editor')
    } catch (error) {
      showFailure(error, 'Could not launch the editor')
    }
  }

  async function downloadSource({ courseId, versionId, engineVersion }: RecookCandidate) {
    if (!auth || downloading.has(courseId)) return
    setDownloading(before => new Set(before).add(courseId))
    try {
      const source = await bridge.recookDownloadSource(auth, courseId, versionId, engineVersion)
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
    look,
    selected,
    select(courseId: string, isSelected: boolean) {
      const others = [...selected].filter(id => id !== courseId)
      setSelected(new Set(isSelected ? [...others, courseId] : others))
    },
    methodOf: (item: RecookCandidate) => methods[item.courseId] ?? usualMethod(item),
    chooseMethod: (courseId: string, method: RecookMethod) =>
      setMethods(before => ({ ...before, [courseId]: method })),
    run,
    log,
    outcomes,
    start,
    cancel() {
      setRun(before => before && { ...before, isCancelling: true })
      preparing.current?.abort()
      bridge.cancelRecook().catch(error => {
        setRun(before => before && { ...before, isCancelling: false })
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
        setOutcomes(({ [courseId]: _, ...others }) => others)
        showToast(`Deleted local rebuild ${plugin}.`, 'success')
        await look()
      } catch (error) {
        showFailure(error, failed)
      }
    },

    /** True when it went well. */
    async deletePublished({ courseId, versionId, versionNumber }: RecookCandidate) {
      if (!auth) return false
      try {
        await bridge.recookDeleteVersion(auth, courseId, versionId)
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

const usualMethod = ({ canAutoUpgrade }: RecookCandidate): RecookMethod =>
  canAutoUpgrade ? 'source' : 'pak'

import { useCallback, useEffect, useRef, useState } from 'react'
import type { Bridge } from '../../bridge/operations'
import { engineVersionText, requiredEngineVersion } from '../../bridge/required-engine'
import type { LauncherSettings, SettingsPatch } from '../../bridge/types/settings'
import type { EngineDetection } from '../../bridge/types/ue5'
import { showFailure } from '../frame/failure-text'
import { useGameStatus } from '../frame/game-status/game-status-provider'
import { useHostJobs } from '../frame/host-job'
import { showToast } from '../kit/toast'
import { ensurePlotwrightProject } from '../ue5/ensure-plotwright-project'

const defaultFailure = 'Something went wrong. Please try again.'

/** What the host has stored for this machine, and everything the settings page does with it. */
export function useLauncherSettings(bridge: Bridge) {
  const [settings, setSettings] = useState<LauncherSettings | null>(null)
  const [engine, setEngine] = useState<EngineDetection | null>(null)
  const [isBusy, setBusy] = useState(false)
  const [projectStatus, setProjectStatus] = useState('')
  const timesStored = useRef(0)
  const game = useGameStatus()
  // The project's download takes long, and goes on when the page is left.
  const projectSyncs = useHostJobs().filter(
    ({ kind, hasEnded }) => kind === 'projectSync' && !hasEnded,
  )

  const load = useCallback(async (): Promise<void> => {
    const storedBefore = timesStored.current
    try {
      const [nextSettings, nextEngine] = await Promise.all([
        bridge.getSettings(),
        bridge.detectEngine(),
      ])
      // These answers are from before a change made meanwhile, and would undo it on the page.
      if (storedBefore !== timesStored.current) return load()
      setSettings(nextSettings)
      setEngine(nextEngine)
    } catch (error) {
      showFailure(error, defaultFailure)
    }
  }, [bridge])

  useEffect(() => void load(), [load])

  /** One at a time: the page's buttons rest meanwhile. Resolves to false after a failure. */
  const busily = (work: () => Promise<void>) => async () => {
    setBusy(true)
    try {
      await work()
      return true
    } catch (error) {
      showFailure(error, defaultFailure)
      return false
    } finally {
      setBusy(false)
    }
  }

  async function store(patch: SettingsPatch) {
    await bridge.setSettings(patch)
    timesStored.current++
    await load()
  }

  async function openFolder(path: string | null | undefined, fallback: string) {
    if (!path) return
    try {
      const { ok, error } = await bridge.openPath(path)
      if (!ok) showToast(error || fallback)
    } catch (error) {
      showFailure(error, fallback)
    }
  }

  return {
    settings,
    engine,
    isBusy: isBusy || projectSyncs.length > 0,
    projectStatus,
    projectSyncs,

    locateEngine: busily(async () => {
      const { canceled, saved, engine: picked } = await bridge.pickEngineDir()
      if (canceled) return
      const version = engineVersionText(picked.version, picked.patchVersion)
      if (saved && picked.found) {
        timesStored.current++
        setEngine(picked)
        setSettings(await bridge.getSettings())
        showToast(`Using Unreal Engine ${version} at ${picked.enginePath}`, 'success')
      } else if (picked.version !== null) {
        showToast(`That folder is Unreal Engine ${version}, not ${requiredEngineVersion} or newer.`)
      } else {
        showToast(`That folder doesn't contain Unreal Engine ${requiredEngineVersion}.`)
      }
    }),

    useAutoDetection: busily(async () => {
      await store({ enginePathOverride: undefined })
      showToast('Cleared manual engine path — back to auto-detection.', 'success')
    }),

    changeInstallLocation: busily(async () => {
      if (game.syncing) {
        showToast('The game is being installed there. Cancel that first, or wait until it is done.')
        return
      }
      const path = await bridge.pickInstallDir()
      if (!path) return
      const stored = await bridge.setInstallLocation(path)
      timesStored.current++
      setSettings(stored)
      void game.refresh()
      const { installed } = await bridge.getGameInstallState()
      const next = installed
        ? 'The game is there already.'
        : 'Re-run setup and re-download the game to populate it.'
      showToast(`Install location updated. ${next}`, 'success')
    }),

    openEditor: busily(async () => {
      try {
        await ensurePlotwrightProject(setProjectStatus)
      } catch (error) {
        showFailure(error, 'Could not get the Plotwright project.')
        return
      } finally {
        setProjectStatus('')
      }
      const { launched, error } = await bridge.launchPlotwright()
      if (!launched) showToast(error || 'Could not launch the UE5 editor.')
    }),

    openEngineFolder: () => openFolder(engine?.enginePath, "Couldn't open the engine folder."),

    openInstallLocation: () =>
      openFolder(
        settings?.installRoot || settings?.installDir,
        "Couldn't open the install folder (it may not exist yet).",
      ),

    saveLegacyProject: (folder: string, engineRoot: string) =>
      busily(async () => {
        await store({
          legacyInstallDir: folder.trim() || undefined,
          legacyEnginePathOverride: engineRoot.trim() || undefined,
        })
        showToast('Legacy project settings saved.', 'success')
      })(),
  }
}

export type LauncherSettingsControl = ReturnType<typeof useLauncherSettings>

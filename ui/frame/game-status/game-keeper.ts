import type { Bridge } from '../../../bridge/operations'
import { loginRefusedCode } from '../../../bridge/server-unreachable'
import type { GameLaunchOptions } from '../../../bridge/types/game'
import type {
  InstallFolderState,
  SyncPhase,
  SyncProgress,
  SyncResult,
  UpdateCheck,
} from '../../../bridge/types/sync'
import { showToast } from '../../kit/toast'
import { profileApi } from '../api/server'
import { failureText, showFailure } from '../failure-text'
import { joinHostJob } from '../host-job'
import { expiredLogin, isLoginRefused, retryAfterSignIn } from '../password-needed'

export type GameFacts = {
  install: InstallFolderState | null
  update: UpdateCheck | null
  progress: SyncProgress | null
  checking: boolean
  /** The latest check for an update got no answer, so `update` may be out of date. */
  checkFailed: boolean
  syncing: boolean
  /** A game was started and may not be on screen yet. */
  launching: boolean
}

export type GameOperations = {
  refresh(): Promise<void>
  /** Resolves to false when the check failed; the player has then been told. */
  check(): Promise<boolean>
  sync(): Promise<void>
  cancel(): Promise<void>
  /** Resolves to whether the game started; when it did not, the player has been told why. */
  launch(options?: GameLaunchOptions): Promise<boolean>
}

const nothingKnown: GameFacts = {
  install: null,
  update: null,
  progress: null,
  checking: false,
  checkFailed: false,
  syncing: false,
  launching: false,
}

const isActive = (progress: SyncProgress | null) =>
  progress !== null && ['checking', 'downloading', 'applying'].includes(progress.phase)

/** The game takes a moment to show. A second click meanwhile must not start it twice. */
const launchRestMs = 5000

/** Without a server, the game starts all the same. */
const checkLogin = () =>
  profileApi.getMine().catch(error => {
    if (isLoginRefused(error)) throw error
  })

/** The one place that talks to the host about the installed game. Without a host it does nothing. */
export function createGameKeeper(bridge: Bridge | null) {
  let facts = nothingKnown
  let ownSyncs = 0
  let latestCheck: Promise<boolean> | null = null
  const launches = new Map<string, Promise<boolean>>()
  const listeners = new Set<() => void>()

  function patch(fields: Partial<GameFacts>) {
    facts = { ...facts, ...fields }
    facts.syncing = ownSyncs > 0 || isActive(facts.progress)
    for (const listener of listeners) listener()
  }

  async function refresh() {
    if (!bridge) return
    try {
      const install = await bridge.getGameInstallState()
      const hasMoved = facts.install !== null && install.installDir !== facts.install.installDir
      patch(hasMoved ? { install, update: null } : { install })
      // What was known of updates is about the game in the folder before.
      if (hasMoved) void startCheck(bridge)
    } catch (error) {
      console.error('Could not read the installed game:', error)
    }
  }

  function startCheck(host: Bridge): Promise<boolean> {
    patch({ checking: true })
    const isLatest = () => latestCheck === check
    const check = host.checkGameUpdate().then(
      update => {
        if (isLatest()) patch({ update, checkFailed: false })
        return true
      },
      error => {
        if (isLatest()) {
          patch({ checkFailed: true })
          showFailure(error, 'Update check failed', { background: true, onlyOnce: true })
        }
        return false
      },
    )
    latestCheck = check
    void check.finally(() => {
      if (!isLatest()) return
      latestCheck = null
      patch({ checking: false })
    })
    return check
  }

  /** The page's parts ask side by side when it opens; one answer serves them all. */
  async function check() {
    // A disk may have come or gone.
    void refresh()
    return bridge ? (latestCheck ?? startCheck(bridge)) : true
  }

  /**
   * After a sync. What the feed said before, or is still saying, is of the game before it, and a
   * feed that has just gone silent must not keep the new one from being played.
   */
  async function readAgain(host: Bridge, isUpdated: boolean) {
    void startCheck(host)
    if (isUpdated) patch({ update: null })
    await refresh()
  }

  function finishProgress(phase: SyncPhase, message?: string) {
    // The host's own last record says more.
    if (!facts.progress || !isActive(facts.progress)) return
    patch({ progress: { ...facts.progress, phase, ...(message && { message }) } })
  }

  async function sync() {
    if (!bridge) return
    const nothing = { filesDone: 0, filesTotal: 0, bytesDone: 0, bytesTotal: 0 }
    await follow(bridge, bridge.syncGame(), { phase: 'checking', ...nothing })
  }

  async function follow(host: Bridge, syncing: Promise<SyncResult>, progress: SyncProgress) {
    // The host refuses a second sync; the first one's progress must stand.
    const isSecond = isActive(facts.progress)
    ownSyncs++
    patch(isSecond ? {} : { progress })
    try {
      const { ok, cancelled, version, error } = await syncing
      finishProgress(cancelled ? 'cancelled' : ok ? 'done' : 'error', error)
      if (cancelled) showToast('Update cancelled', 'info')
      else if (ok) showToast(`Game updated to ${version}`, 'success')
      else showFailure(new Error(error), 'Update failed', { onlyOnce: true })
      await readAgain(host, ok)
    } catch (error) {
      if (!isSecond) finishProgress('error', failureText(error, 'Update failed'))
      showFailure(error, 'Update failed')
    } finally {
      ownSyncs--
      patch({})
    }
  }

  /** One that was begun before the page was loaded anew. */
  async function followLeftSync(host: Bridge) {
    const left = (await host.listHostJobs()).find(({ kind }) => kind === 'gameSync')
    const latest = left?.news.at(-1)?.word as SyncProgress | undefined
    if (left && latest) await follow(host, joinHostJob('gameSync', left), latest)
  }

  async function cancel() {
    try {
      await bridge?.cancelGameSync()
    } catch (error) {
      showFailure(error, 'Could not cancel the update')
    }
  }

  async function start(host: Bridge, options?: GameLaunchOptions) {
    const fallback = 'Could not launch the game'
    try {
      // Once the page knows of an expired login, the host has it no more, and would start without it.
      if (expiredLogin.get()) await retryAfterSignIn(checkLogin)
      let answer = await host.launchGame(options)
      if (answer.code === loginRefusedCode) {
        await retryAfterSignIn(checkLogin)
        answer = await host.launchGame(options)
      }
      const { launched, error } = answer
      if (launched) return true
      showToast(error || fallback)
      // It may be gone, or files of it, which an update brings back.
      void check()
      return false
    } catch (error) {
      showFailure(error, fallback)
      return false
    }
  }

  async function launch(options?: GameLaunchOptions) {
    if (!bridge) return false
    const wanted = JSON.stringify(options ?? {})
    const earlier = launches.get(wanted)
    if (earlier) return earlier
    const launching = start(bridge, options)
    launches.set(wanted, launching)
    patch({ launching: true })
    const hasStarted = await launching
    const rest = () => {
      launches.delete(wanted)
      patch({ launching: launches.size > 0 })
    }
    setTimeout(rest, hasStarted ? launchRestMs : 0)
    return hasStarted
  }

  const operations: GameOperations = { refresh, check, sync, cancel, launch }
  return {
    operations,
    facts: () => facts,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    /** Reads everything once and follows the host's syncs until the returned function is called. */
    start() {
      void check()
      if (!bridge) return
      followLeftSync(bridge).catch(error => console.error('Could not read the host’s jobs:', error))
      return bridge.onGameSyncProgress(progress => patch({ progress }))
    },
  }
}

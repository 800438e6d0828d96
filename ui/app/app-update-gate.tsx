import { type ReactNode, useEffect, useReducer } from 'react'
import type { AppUpdateStatus } from '../../bridge/types/app'
import { getBridge } from '../frame/bridge'
import { Button } from '../kit/button'
import { Progress } from '../kit/progress'
import styles from './app-update-gate.module.css'
import { isLauncherUpdate } from './launcher-status'
import { Logo } from './shell/logo'

const longestCheckMs = 8000

type Gate = { status?: AppUpdateStatus; isLate: boolean; isPassed: boolean }
type GateEvent = { status: AppUpdateStatus } | 'late' | 'dismiss'

/** Once passed, the gate stays open: a later update waits in the footer. */
function followUpdate(gate: Gate, event: GateEvent): Gate {
  if (gate.isPassed) return gate
  if (event === 'dismiss') return { ...gate, isPassed: true }
  const next = event === 'late' ? { ...gate, isLate: true } : { ...gate, status: event.status }
  return { ...next, isPassed: !holdsGate(next) }
}

function holdsGate({ status, isLate }: Gate): boolean {
  if (!status) return !isLate
  if (status.supported === false) return false
  if (status.state === 'checking') return !isLate
  return isLauncherUpdate(status)
}

/** Lets a newer launcher install itself before the rest of the page starts. */
export function AppUpdateGate({ children }: { children: ReactNode }) {
  const [gate, dispatch] = useReducer(
    followUpdate,
    null,
    (): Gate => ({
      isLate: false,
      isPassed: getBridge() === null,
    }),
  )

  useEffect(() => {
    const bridge = getBridge()
    if (!bridge || gate.isPassed) return
    let isOpen = true
    const follow = (status: AppUpdateStatus) => isOpen && dispatch({ status })
    const stop = bridge.onAppUpdateStatus(follow)
    const timer = setTimeout(() => dispatch('late'), longestCheckMs)
    // Without an answer the timer opens the gate.
    bridge.getAppUpdateStatus().then(follow, () => {})
    return () => {
      isOpen = false
      stop()
      clearTimeout(timer)
    }
  }, [gate.isPassed])

  if (gate.isPassed) return children
  return <UpdateScreen status={gate.status} onDismiss={() => dispatch('dismiss')} />
}

function UpdateScreen({ status, onDismiss }: { status?: AppUpdateStatus; onDismiss: () => void }) {
  const isReady = status?.state === 'downloaded'
  const isDownloading = status?.state === 'downloading' || status?.state === 'available'
  const version = status?.latestVersion && `v${status.latestVersion}`
  const percent = isDownloading && status.percent !== undefined ? Math.round(status.percent) : null
  const text = isReady
    ? `Tesk Golf Launcher ${version || 'update'} has been downloaded. Restart to finish updating.`
    : isDownloading
      ? `Downloading the latest launcher${version ? ` (${version})` : ''}…`
      : 'Making sure you have the latest version…'

  return (
    <main className={styles.screen}>
      <Logo />
      <div className={styles.words}>
        <h1>{isReady ? 'Update ready' : 'Checking for updates'}</h1>
        <p>{text}</p>
      </div>
      <div className={styles.progress}>
        <Progress
          label="Launcher update"
          percent={isReady ? 100 : percent}
          tone={isReady ? 'done' : 'active'}
        />
        {percent !== null && <p className={styles.percent}>{percent}%</p>}
      </div>
      {isReady && (
        <Button variant="primary" size="lg" onClick={() => void getBridge()?.quitAndInstallApp()}>
          Restart to update
        </Button>
      )}
      <Button variant="quiet" size="sm" onClick={onDismiss}>
        {isReady ? 'Not now' : 'Continue without updating'}
      </Button>
    </main>
  )
}

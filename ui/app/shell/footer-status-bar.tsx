import { useEffect, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { AppUpdateStatus } from '../../../bridge/types/app'
import { getBridge } from '../../frame/bridge'
import { buildConfig } from '../../frame/build-config'
import { showFailure } from '../../frame/failure-text'
import { type GameStatus, useGameStatus } from '../../frame/game-status/game-status-provider'
import { syncPercent } from '../../frame/game-status/sync-percent'
import { Button } from '../../kit/button'
import { showToast } from '../../kit/toast'
import { ReleaseNotesDialog } from '../announcements/release-notes-dialog'
import { isLauncherUpdate, useLauncherStatus } from '../launcher-status'
import { ChatLogo } from './chat-logo'
import styles from './footer-status-bar.module.css'

export function FooterStatusBar() {
  const bridge = getBridge()
  return bridge && <StatusBar bridge={bridge} />
}

function StatusBar({ bridge }: { bridge: Bridge }) {
  const game = useGameStatus()
  const launcher = useLauncherStatus(bridge)
  const [isChecking, setChecking] = useState(false)
  const [showsNotes, setShowsNotes] = useState(false)

  async function checkForUpdates({ silent }: { silent: boolean }) {
    setChecking(true)
    const answers = await Promise.all([launcher.check(), game.check()])
    setChecking(false)
    if (!silent && answers.includes(false)) showToast('Some update checks failed')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the footer appears
  useEffect(() => void checkForUpdates({ silent: true }), [])

  async function restart() {
    try {
      await bridge.quitAndInstallApp()
    } catch (error) {
      showFailure(error, 'Could not install the new version')
    }
  }

  const isBusy = isChecking || game.syncing
  const isUpdateOffered = isLauncherUpdate(launcher.update) || game.update?.hasUpdate
  const hasAnswer = launcher.update?.state === 'not-available' || game.update !== null
  const isUpToDate =
    hasAnswer && !isBusy && !isUpdateOffered && !launcher.checkFailed && !game.checkFailed

  return (
    <footer className={styles.bar}>
      <div className={styles.group}>
        <span>
          Launcher v{launcher.info?.version ?? '…'}
          {launcher.info?.packaged === false && ' (local)'}
        </span>
        <LauncherUpdate status={launcher.update} onRestart={restart} />
        <Button
          variant="quiet"
          size="sm"
          title="Game release notes"
          onClick={() => setShowsNotes(true)}
        >
          {gameVersion(game)}
        </Button>
        <GameUpdate game={game} />
        {isUpToDate && <span className={styles.current}>up to date</span>}
      </div>
      <div className={styles.group}>
        {buildConfig.chatInviteUrl && (
          <Button asChild variant="quiet" size="sm">
            <a
              href={buildConfig.chatInviteUrl}
              target="_blank"
              rel="noreferrer"
              title="Get help and talk to other players on the Tesk Golf Discord"
            >
              <ChatLogo />
              Discord
            </a>
          </Button>
        )}
        <Button
          variant="quiet"
          size="sm"
          title="What changed in each version of the game"
          onClick={() => setShowsNotes(true)}
        >
          Release notes
        </Button>
        <Button
          variant="quiet"
          size="sm"
          title="Look for a newer launcher and a newer game"
          disabled={isBusy}
          onClick={() => checkForUpdates({ silent: false })}
        >
          {isChecking ? 'Checking…' : 'Check for updates'}
        </Button>
      </div>
      <ReleaseNotesDialog open={showsNotes} onClose={() => setShowsNotes(false)} />
    </footer>
  )
}

type LauncherUpdateProps = { status: AppUpdateStatus | null; onRestart: () => void }

function LauncherUpdate({ status, onRestart }: LauncherUpdateProps) {
  if (!status || !isLauncherUpdate(status)) return null
  const version = status.latestVersion && `v${status.latestVersion}`
  if (status.state === 'downloaded') {
    return (
      <Button
        variant="primary"
        size="sm"
        title="Close the launcher and open the new version"
        onClick={onRestart}
      >
        {`Restart to update to ${version ?? 'the new version'}`}
      </Button>
    )
  }
  const percent = status.percent !== undefined && `${Math.round(status.percent)}%`
  return <span>{['downloading', version, percent].filter(Boolean).join(' ')}…</span>
}

function gameVersion({ install }: GameStatus) {
  if (!install) return 'Game …'
  return install.installed ? `Game v${install.installedVersion ?? '?'}` : 'Game not installed'
}

function GameUpdate({ game: { install, update, progress, syncing, sync } }: { game: GameStatus }) {
  if (syncing) {
    const work = install?.installed ? 'updating…' : 'installing…'
    return <span>{progress ? `${work} ${syncPercent(progress)}%` : work}</span>
  }
  if (!update?.hasUpdate) return null
  return (
    <Button
      variant="primary"
      size="sm"
      title="Download the latest version of the game"
      onClick={sync}
    >
      {`${install?.installed ? 'Update to' : 'Install'} v${update.latestVersion}`}
    </Button>
  )
}

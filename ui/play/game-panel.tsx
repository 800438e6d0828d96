/*
 * Shows whether the game is installed and offers the one step that fits: install, update or play.
 * Everything is derived on each render from the shared game status, whose own methods do the
 * checking, syncing, launching and cancelling. The panel keeps no state, so the texts and buttons
 * follow that status and can't drift from each other.
 */
import type { SyncProgress } from '../../bridge/types/sync'
import { countNoun } from '../../course/basics/word-forms'
import { formatBytes } from '../frame/format-bytes'
import { type GameStatus, useGameStatus } from '../frame/game-status/game-status-provider'
import { syncPercent } from '../frame/game-status/sync-percent'
import { Button } from '../kit/button'
import { Progress } from '../kit/progress'
import styles from './game-panel.module.css'

/** Installs, updates and starts the game. */
export function GamePanel() {
  const game = useGameStatus()
  const { install, update, progress, syncing, checking } = game
  const installed = install?.installed ?? false
  // The bar goes away at the phase `done` even if `syncing` is still set, and progress left from
  // an earlier sync isn't shown.
  const shownProgress = syncing && progress && progress.phase !== 'done' ? progress : null
  return (
    <section className={styles.panel} aria-labelledby="game-panel-state">
      <header>
        <h1>Tesk Golf</h1>
        {installed && <p>Installed version {install?.installedVersion ?? '?'}.</p>}
      </header>
      <div className={styles.state}>
        <h2 id="game-panel-state">{installed ? 'Ready to play' : 'Install'}</h2>
        {installed && (
          <Button
            variant="quiet"
            size="sm"
            disabled={checking || syncing}
            onClick={() => game.check()}
          >
            {checking ? 'Checking…' : 'Check for updates'}
          </Button>
        )}
      </div>
      {installed && update && <p>{updateText(update)}</p>}
      {shownProgress && <InstallProgress progress={shownProgress} />}
      <GameButtons game={game} />
    </section>
  )
}

/**
 * Chooses between three sentences: an unfinished update, an available one, or up to date.
 */
function updateText({
  hasUpdate,
  installedVersion,
  latestVersion,
  changedFiles,
  removedFiles,
  downloadBytes,
}: NonNullable<GameStatus['update']>) {
  // An update between equal versions with no file left to change or remove has nothing to
  // download, so the usual text would offer 0 files of the version already there.
  if (hasUpdate && installedVersion === latestVersion && changedFiles + removedFiles === 0) {
    return "The last update didn't finish. Update the game to play it."
  }
  return hasUpdate
    ? `Update available: ${latestVersion} — ${countNoun(changedFiles, 'file')} (${formatBytes(downloadBytes)}) to download.`
    : `Up to date (${latestVersion}).`
}

/**
 * Without a message from the sync the bare phase name is shown, and the file line appears only
 * while a file is named.
 */
function InstallProgress({ progress }: { progress: SyncProgress }) {
  const { phase, message, currentFile, filesDone, filesTotal, bytesDone, bytesTotal } = progress
  return (
    <div className={styles.progress}>
      <Progress label="Game download" percent={syncPercent(progress)} />
      <p className={styles.counts}>
        <span>{message ?? phase}</span>
        <span>
          {`${filesDone}/${filesTotal} · ${formatBytes(bytesDone)}/${formatBytes(bytesTotal)}`}
        </span>
      </p>
      {currentFile && <p className={styles.file}>{currentFile}</p>}
    </div>
  )
}

/**
 * At most one of the two large buttons can be pressed, because `isCurrent` enables Play and
 * disables the sync button. A running sync disables both and adds Cancel.
 */
function GameButtons({ game }: { game: GameStatus }) {
  const { install, update, syncing, launching } = game
  const installed = install?.installed ?? false
  // Before a check has answered, `update` is missing and an installed game counts as current, so
  // it can be played without waiting for one.
  const isCurrent = installed && !update?.hasUpdate
  // The version is known only once a check has answered; until then the button says just
  // "Install".
  const installWords = update ? `Install v${update.latestVersion}` : 'Install'
  const play = (
    <Button
      key="play"
      size="lg"
      variant={isCurrent ? 'primary' : 'secondary'}
      disabled={syncing || launching || !isCurrent}
      onClick={() => game.launch()}
    >
      {launching ? 'Starting…' : 'Play'}
    </Button>
  )
  const sync = (
    <Button
      key="sync"
      size="lg"
      variant={isCurrent ? 'secondary' : 'primary'}
      disabled={syncing || isCurrent}
      onClick={() => game.sync()}
    >
      {syncing ? 'Working…' : installed ? 'Update' : installWords}
    </Button>
  )
  return (
    <div className={styles.buttons}>
      {play}
      {sync}
      {syncing && (
        <Button size="lg" variant="quiet" onClick={() => game.cancel()}>
          Cancel
        </Button>
      )}
    </div>
  )
}

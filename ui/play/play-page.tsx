import { getBridge } from '../frame/bridge'
import { DesktopAppRequired } from '../frame/desktop-app-required'
import { type GameStatus, useGameStatus } from '../frame/game-status/game-status-provider'
import { Page } from '../frame/page'
import { CourseSection } from './course-section'
import { GamePanel } from './game-panel'

/** The launcher's home: the game, and the courses to play on it. */
export default function PlayPage() {
  if (!getBridge()) {
    return <DesktopAppRequired>Open this in the Tesk Golf desktop app to play.</DesktopAppRequired>
  }
  return (
    <Page>
      <GamePanel />
      <PlayableCourses />
    </Page>
  )
}

function PlayableCourses() {
  const game = useGameStatus()
  return <CourseSection onLaunch={game.launch} launchBlocked={launchBlock(game)} />
}

function launchBlock({ syncing, launching, install, update }: GameStatus): string | null {
  if (launching) return 'The game is starting…'
  if (syncing) return 'The game is still downloading — you can play once it finishes.'
  if (!install?.installed) return 'Install the game to play this course.'
  return update?.hasUpdate ? 'Update the game to play this course.' : null
}

import { getBridge } from '../frame/bridge'
import { DesktopAppRequired } from '../frame/desktop-app-required'
import { useGameStatus } from '../frame/game-status/game-status-provider'
import { launchBlock } from '../frame/game-status/launch-block'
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

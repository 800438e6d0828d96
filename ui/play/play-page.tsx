import { getBridge } from '../frame/bridge'
import { DesktopAppRequired } from '../frame/desktop-app-required'
import { Page } from '../frame/page'
import { Card } from '../kit/card'
import { GamePanel } from './game-panel'

/** The launcher's home: the game, and the courses to play on it. */
export default function PlayPage() {
  if (!getBridge()) {
    return <DesktopAppRequired>Open this in the Tesk Golf desktop app to play.</DesktopAppRequired>
  }
  return (
    <Page>
      <GamePanel />
      <Card title="Courses" description="The course directory isn’t built yet." />
    </Page>
  )
}

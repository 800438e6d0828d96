/** The charts of the player's pages by themselves, for measurements. */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { BuildMap } from '../../server/types/courses'
import type { RoundDetail } from '../../server/types/rounds'
import '../../ui/kit/base.css'
import { HoleShotMap } from '../../ui/player/round/hole-shot-map'
import { ClubDispersionChart } from '../../ui/player/stats/club-dispersion-chart'
import type { DispersionShot } from '../../ui/player/stats/dispersion'

const root = createRoot(document.body.appendChild(document.createElement('main')))

function HoveredChart({ shots }: { shots: DispersionShot[] }) {
  const [highlighted, highlight] = useState<string>()
  return (
    <>
      {shots.slice(0, 10).map(({ id }) => (
        <p key={id} className="row" onPointerEnter={() => highlight(id)}>
          {id}
        </p>
      ))}
      <ClubDispersionChart clubCode="DR" shots={shots} highlightShotId={highlighted} />
    </>
  )
}

const afterPaint = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

async function timed(draw: () => void) {
  const start = performance.now()
  flushSync(draw)
  await afterPaint()
  return performance.now() - start
}

const driver = {
  openMap: ({ features, layers }: BuildMap, { round }: RoundDetail, holeNumber: number) =>
    timed(() =>
      root.render(
        <HoleShotMap
          key={holeNumber}
          shots={round.shots.filter(shot => shot.holeNumber === holeNumber)}
          hole={round.holes.find(hole => hole.holeNumber === holeNumber)!}
          features={features}
          layers={layers}
          isComplete
        />,
      ),
    ),
  openChart: (shots: DispersionShot[]) => timed(() => root.render(<HoveredChart shots={shots} />)),
}

declare global {
  interface Window {
    player: typeof driver
  }
}
window.player = driver

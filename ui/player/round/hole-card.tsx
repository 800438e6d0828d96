import { useId, useState } from 'react'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { scoreStyle } from '../../play/game-settings/card-looks'
import { isFigure } from '../shared/figures'
import shared from '../shared/player.module.css'
import type { ShotSwing } from '../shared/shot-table'
import styles from './hole-card.module.css'
import type { HoleFigures, PlayedHole } from './hole-figures'
import { HoleShotMap } from './hole-shot-map'
import { HoleShotsTable } from './hole-shots-table'

type HoleCardProps = ShotSwing & {
  played: PlayedHole
  /** 0 when the card has none. */
  yardage: number
  features?: readonly LayoutFeature[]
  layers?: readonly LayoutLayer[]
  canvasSizeMeters?: number
  roundId: string
}

export function HoleCard({
  played: { hole, par, shots, figures, strokesGained },
  yardage,
  features,
  layers,
  canvasSizeMeters,
  roundId,
  ...swing
}: HoleCardProps) {
  const [isMapOpen, openMap] = useState(false)
  const mapId = useId()
  const isComplete = figures?.isComplete ?? false
  const title = `Hole ${hole.holeNumber}`
  return (
    <section className={shared.panel} aria-label={title}>
      <header className={styles.header}>
        <h3>{title}</h3>
        <span className={shared.muted}>Par {par}</span>
        {yardage > 0 && <span className={shared.muted}>{yardage} yds</span>}
        <span className={styles.score}>
          <ScoreWithName score={figures?.strokes ?? null} par={par} isComplete={isComplete} />
        </span>
      </header>
      <div className={shared.between}>
        <HoleFacts figures={figures} />
        {shots.some(({ startX, startY }) => isFigure(startX) && isFigure(startY)) && (
          <Button
            size="sm"
            aria-expanded={isMapOpen}
            aria-controls={mapId}
            onClick={() => openMap(!isMapOpen)}
          >
            <span className={styles.chevron} aria-hidden="true">
              ▸
            </span>
            {isMapOpen ? 'Hide Map' : 'Show Map'}
          </Button>
        )}
      </div>
      <div id={mapId} hidden={!isMapOpen}>
        {isMapOpen && (
          <HoleShotMap
            shots={shots}
            hole={hole}
            features={features}
            layers={layers}
            canvasSizeMeters={canvasSizeMeters}
            isComplete={isComplete}
          />
        )}
      </div>
      <HoleShotsTable shots={shots} sgMap={strokesGained} roundId={roundId} {...swing} />
    </section>
  )
}

function HoleFacts({ figures }: { figures: HoleFigures | null }) {
  const { putts = 0, penalties = 0, isFairwayHit = null } = figures ?? {}
  const answer = (label: string, isHit: boolean) => (
    <span className={classNames(isHit && shared.success)}>
      {label}: {isHit ? 'Yes' : 'No'}
    </span>
  )
  // Few strokes alone don't mean that the ball is on the green.
  const isGreenKnown = figures && (figures.isComplete || putts > 0 || !figures.isGreenHit)
  return (
    <p className={shared.facts}>
      <span>Putts: {putts}</span>
      {isFairwayHit !== null && answer('Fairway', isFairwayHit)}
      {isGreenKnown && answer('GIR', figures.isGreenHit)}
      {penalties > 0 && <span className={shared.danger}>Penalties: {penalties}</span>}
    </p>
  )
}

const scoreNames = new Map([
  [-2, 'Eagle'],
  [-1, 'Birdie'],
  [0, 'Par'],
  [1, 'Bogey'],
  [2, 'Double'],
])

export function scoreName(score: number, par: number): string {
  const over = score - par
  return over <= -3 ? 'Albatross' : (scoreNames.get(over) ?? `+${over}`)
}

type ScoreWithNameProps = { score: number | null; par: number; isComplete: boolean }

export function ScoreWithName({ score, par, isComplete }: ScoreWithNameProps) {
  if (score === null) return '--'
  if (!isComplete) return score
  return (
    <span className={styles.named} data-score={scoreStyle(score, par)}>
      {`${score} (${scoreName(score, par)})`}
    </span>
  )
}

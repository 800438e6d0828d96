import { countNoun } from '../../../course/basics/word-forms'
import type { TournamentHandicap } from '../../../server/types/tournaments'
import { formatHandicapIndex, holesToAnIndex, isFigure } from '../shared/figures'
import styles from './competitions.module.css'

export const hasHandicapHoles = ({ holesToEstablish }: TournamentHandicap): boolean =>
  holesToEstablish < holesToAnIndex

function tileNote({
  handicapIndex,
  holesToEstablish,
  seasonLow,
  roundsCounted,
}: TournamentHandicap) {
  if (!isFigure(handicapIndex))
    return `${holesToAnIndex - holesToEstablish} of ${holesToAnIndex} holes to an index`
  return isFigure(seasonLow) && seasonLow < handicapIndex
    ? `Season low ${formatHandicapIndex(seasonLow)}`
    : countNoun(roundsCounted, 'round')
}

export const HandicapTile = ({ label, record }: { label: string; record: TournamentHandicap }) => (
  <dl className={styles.tile}>
    <dt>{label}</dt>
    <dd className={styles.tileValue}>{formatHandicapIndex(record.handicapIndex)}</dd>
    <dd>{tileNote(record)}</dd>
  </dl>
)

import type { LeaderboardEntry } from '../../../server/types/tournaments'
import { classNames } from '../../kit/class-names'
import { formatToPar } from '../shared/figures'
import styles from './competitions.module.css'

export function ToPar({ entry: { toPar, roundsCompleted } }: { entry: LeaderboardEntry }) {
  if (roundsCompleted === 0) return '—'
  return <span className={classNames(toPar < 0 && styles.underPar)}>{formatToPar(toPar)}</span>
}

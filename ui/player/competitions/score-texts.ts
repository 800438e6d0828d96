/** How tournaments and challenges name their branches and write their scores. */
import type { TournamentBranch } from '../../../server/types/tournaments'

/** In the order in which branches are always listed. */
export const tourBranchLabels = {
  tour: 'Tour',
  autoPutt: 'Auto-putt',
  par3: 'Par 3',
} as const satisfies Record<TournamentBranch, string>

export const formatToPar = (toPar: number): string =>
  toPar === 0 ? 'E' : toPar > 0 ? `+${toPar}` : String(toPar)

/** 3.5 yards read 10' 6". */
export function formatFeetInches(yards: number | null | undefined): string {
  if (yards === null || yards === undefined) return '—'
  const inches = Math.round(yards * 36)
  return `${Math.floor(inches / 12).toLocaleString()}' ${inches % 12}"`
}

export const formatStationScores = (scores: readonly (number | null)[]): string =>
  scores.map(score => (score === null ? '✕' : formatFeetInches(score))).join(' / ')

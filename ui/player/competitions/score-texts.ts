/** How tournaments and challenges name their branches and write their scores. */
import type { TournamentBranch } from '../../../server/types/tournaments'
import { formatFeetInches } from '../shared/figures'

/** In the order in which branches are always listed. */
export const tourBranchLabels = {
  tour: 'Tour',
  autoPutt: 'Auto-putt',
  par3: 'Par 3',
} as const satisfies Record<TournamentBranch, string>

export const formatStationScores = (scores: readonly (number | null)[]): string =>
  scores.map(score => (score === null ? '✕' : formatFeetInches(score))).join(' / ')

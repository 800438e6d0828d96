/*
 * Turns event, round and leaderboard data into the short texts of the admin tables. The functions
 * are pure and independent of each other, and each settles what a cell shows when its figure is
 * missing: a dash, an ellipsis or a few words. Wording for stored values comes from humanizeValue,
 * so new values need no change here.
 */
import type { AdminEvent, EventSpecs, LeaderboardEntry } from '../../../server/types/tournaments'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { tourBranchLabels } from '../../player/competitions/tournament-texts'
import { formatToPar, isFigure } from '../../player/shared/figures'
import { buildText } from '../competitions/competition-texts'
import { shortDayUtc } from '../competitions/weeks'
import { optionsOf } from '../shared/choice'

export const tournamentBranches = optionsOf(tourBranchLabels)

export const eventWindow = ({ opensAt, closesAt, courseVersionId }: AdminEvent): string =>
  `${shortDayUtc(opensAt)} – ${shortDayUtc(closesAt)} UTC${buildText(courseVersionId)}`

type DivisionSpecs = EventSpecs['divisions'][number]

export function roundSpecs(division: DivisionSpecs, round: DivisionSpecs['rounds'][number]) {
  const { pinSelectionMode, windSpeed, windDirection } = round.settings
  // The tee is named only where the round leaves the division's: with division tee "blue", a round
  // 2 on "red" starts "R2 red tee," and one on "blue" just "R2".
  const tee = round.teeId && round.teeId !== division.teeId ? ` ${round.teeId} tee,` : ''
  const wind = `${humanizeValue(windSpeed)} ${humanizeValue(windDirection)}`
  return `R${round.roundNumber}${tee} ${humanizeValue(pinSelectionMode)} pins, ${wind}`
}

/**
 * A tied third place reads "T3"; an entry without a position gets the dash, tied or not.
 */
export const entryPosition = ({ position, tied }: LeaderboardEntry): string =>
  position ? `${tied ? 'T' : ''}${position}` : '—'

/**
 * Before the first completed round the score is withheld, so that a starting value of 0 isn't
 * taken for a result.
 */
export const entryToPar = ({ toPar, roundsCompleted }: LeaderboardEntry): string =>
  roundsCompleted > 0 ? formatToPar(toPar) : '—'

/**
 * Any verdict other than the two named ones counts as still open and shows the ellipsis.
 */
const roundText = ({ verdict, strokes }: LeaderboardEntry['rounds'][number]) =>
  verdict === 'verified' ? strokes : verdict === 'rejected' ? '✕' : '…'

/**
 * Joining no rounds gives an empty string, which is what lets the fallback text through.
 */
export const entryRounds = ({ rounds }: LeaderboardEntry): string =>
  rounds.map(roundText).join(' / ') || 'not started'

export const entryOutcome = ({ points, status }: LeaderboardEntry): string =>
  isFigure(points) ? `${points} pts` : humanizeValue(status)

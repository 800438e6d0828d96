/** How the tournament pages put into words what the server sends. */

import { countNoun } from '../../../course/basics/word-forms'
import type {
  EntryRound,
  EventDivision,
  EventTier,
  LeaderboardEntry,
  TournamentBranch,
  TournamentEvent,
} from '../../../server/types/tournaments'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { formatToPar, isFigure } from '../shared/figures'

export const tourBranchLabels: Record<TournamentBranch, string> = {
  tour: 'Tour',
  autoPutt: 'Auto-putt',
  par3: 'Par 3',
}

export const tourBranches = Object.keys(tourBranchLabels) as TournamentBranch[]

export const branchBlurbs: Record<TournamentBranch, string> = {
  tour: "The week's Tour stop, played out to the last putt.",
  autoPutt: 'The same venue with auto-putt: one, two or three putts by distance.',
  par3: "One round from the venue's Par 3 tee. Open to everyone.",
}

export const eventTierLabels: Record<EventTier, string> = {
  major: 'Major',
  standard: 'Tour event',
  side: 'Side event',
}

export const roundRejectionTexts: ReadonlyMap<string, string> = new Map([
  ['settings_mismatch', "a setting didn't match the event"],
  ['wrong_tee', 'it was played from the wrong tee'],
  ['wrong_build', 'it was played on a different version of the course'],
  ['wrong_course', 'it was played on a different course'],
  ['incomplete_holes', 'not every hole was played out'],
  ['partial_hole_selection', 'not every hole was selected'],
  ['mulligan_used', 'a mulligan was taken'],
  ['mock_shot', 'it contained a mock shot'],
  ['conceded_hole', 'a hole was conceded'],
  ['finished_late', 'it finished after the event closed'],
  ['round_deleted', 'the round was deleted'],
  ['no_shots', 'no shots were recorded'],
])

export const venueName = ({
  clubName,
  courseName,
}: Pick<TournamentEvent, 'clubName' | 'courseName'>): string =>
  clubName && clubName !== courseName ? `${clubName} — ${courseName}` : courseName

export function roundsLine({ rounds, courseName }: TournamentEvent): string {
  const isElsewhere = rounds.some(round => round.courseName && round.courseName !== courseName)
  return rounds
    .map(round => {
      const course = isElsewhere && round.courseName ? `${round.courseName}, ` : ''
      const pins = `${humanizeValue(round.pinSelectionMode)} pins`
      const wind = round.windSpeed ? `, ${humanizeValue(round.windSpeed).toLowerCase()}` : ''
      return `R${round.roundNumber}: ${course}${pins}${wind}`
    })
    .join(' · ')
}

export function divisionTeeText(
  { rounds }: Pick<TournamentEvent, 'rounds'>,
  { teeId, roundTees }: Pick<EventDivision, 'teeId' | 'roundTees'>,
): string {
  if (!roundTees?.length) return `${teeId} tee`
  const teeOf = (number: number) =>
    roundTees.find(({ roundNumber }) => roundNumber === number)?.teeId ?? teeId
  const tees = rounds.map(({ roundNumber }) => `R${roundNumber} ${teeOf(roundNumber)}`)
  return `${tees.join(' · ')} tees`
}

export const entryRoundText = (round: EntryRound): string => {
  const name = `R${round.roundNumber}`
  if (round.verdict === 'verified') {
    return `${name} ${round.strokes} (${formatToPar(round.toPar ?? 0)})`
  }
  if (round.verdict !== 'rejected') return `${name} in progress`
  const reason = round.reason ?? ''
  return `${name} didn't count: ${roundRejectionTexts.get(reason) ?? reason}`
}

export const isOut = (status: string): boolean =>
  status === 'withdrawn' || status === 'disqualified'

export function positionText({
  status,
  position,
  tied,
}: Pick<LeaderboardEntry, 'status' | 'position' | 'tied'>): string {
  if (status === 'withdrawn') return 'WD'
  if (status === 'disqualified') return 'DQ'
  return isFigure(position) ? `${tied ? 'T' : ''}${position}` : '—'
}

export const roundCountText = (count: number): string => countNoun(count, 'round')

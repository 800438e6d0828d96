/** How challenges put into words what the server sends. */

import { countNoun } from '../../../course/basics/word-forms'
import type { Challenge, ChallengeStation, ChallengeViewer } from '../../../server/types/challenges'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { formatFeetInches, isFigure, shownMoment } from '../shared/figures'

export const leaderboardPageSize = 25

export const challengeScoringHelp: Record<Challenge['type'], string> = {
  closestToPin: 'Closest to the pin wins: your best shot at each station, added up.',
  longDrive: 'Longest drive wins.',
  distanceLadder: "Closest to each rung's distance wins: your best shot at each, added up.",
}

export const runRejectionReasons: ReadonlyMap<string, string> = new Map([
  ['settings_mismatch', "a setting didn't match the challenge"],
  ['wrong_build', 'it was played on a different version of the course'],
  ['wrong_course', 'it was played on a different course'],
  ['mulligan_used', 'a mulligan was taken'],
  ['mock_shot', 'it contained a mock shot'],
  ['submitted_late', 'it was submitted after the challenge closed'],
  ['round_not_synced', 'its round never synced'],
])

const minuteMs = 60_000
const hourMs = 60 * minuteMs

export function formatTimeLeft(closesAt: string, now: number): string {
  const left = Date.parse(closesAt) - now
  if (left <= 0) return 'closed'
  const hours = Math.floor(left / hourMs)
  if (hours >= 24) return `${Math.floor(hours / 24)}d ${hours % 24}h left`
  return hours >= 1 ? `${hours}h left` : `${Math.max(1, Math.floor(left / minuteMs))}m left`
}

export const formatOpensAt = shownMoment

export function describeStation(station: ChallengeStation): string {
  const { holeNumber, teeId, pinDay, distanceYards, targetYards, attempts } = station
  const shots = ` · ${countNoun(attempts, 'shot')}`
  if (!isFigure(holeNumber)) {
    return (isFigure(distanceYards) ? `${distanceYards} yd target` : 'The range') + shots
  }
  // A practice facility may have holes without tees.
  const tee = teeId ? ` from the ${teeId} tee` : ''
  const pin = pinDay ? `, ${humanizeValue(pinDay).toLowerCase()} pin` : ''
  const aim = isFigure(targetYards) ? `, aim for ${targetYards} yd` : ''
  return `Hole ${holeNumber}${tee}${pin}${aim}${shots}`
}

type Conditions = Pick<Challenge, 'lockClub' | 'forcedClub'> & {
  settings?: Partial<Challenge['settings']>
}

export function describeRunConditions({ settings, lockClub, forcedClub }: Conditions): string {
  const { windSpeed, windDirection, temperature } = settings ?? {}
  const from =
    windDirection === 'course'
      ? "course's own direction"
      : humanizeValue(windDirection).toLowerCase()
  const wind = windSpeed === 'noWind' ? 'No wind' : `${humanizeValue(windSpeed)} from the ${from}`
  const club = lockClub && forcedClub && `${humanizeValue(forcedClub)} only`
  return [wind, `${temperature ?? 80}°F`, club].filter(Boolean).join(' · ')
}

export const formatStationScores = (scores: readonly (number | null)[]): string =>
  scores.map(score => (isFigure(score) ? formatFeetInches(score) : '✕')).join(' / ')

export function viewerText({ runs, bestScore, rank }: ChallengeViewer): string {
  const played = countNoun(runs, 'run')
  if (!isFigure(bestScore)) return runs > 0 ? `${played}, none counted yet` : 'No runs yet'
  const place = isFigure(rank) ? ` · #${rank}` : ''
  return `Your best ${formatFeetInches(bestScore)}${place} · ${played}`
}

/** What became of the player's last run, unless it counted. */
export function lastRunText({ lastRun }: ChallengeViewer): string | null {
  if (!lastRun) return null
  const { verdict, reason } = lastRun
  if (!verdict) return 'Your last run is still being checked; it counts once its round syncs.'
  if (verdict !== 'rejected') return null
  const text = runRejectionReasons.get(reason ?? '') ?? humanizeValue(reason || verdict)
  return `Your last run didn't count: ${text}.`
}

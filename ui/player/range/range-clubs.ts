/** A range session's shots, sorted by the clubs they were hit with. */
import type { RoundShot } from '../../../server/types/rounds'
import { meanOf, sampleDeviation } from '../shared/averages'
import { clubCodes } from '../shared/clubs'
import { isFigure } from '../shared/figures'
import { groupBy } from '../shared/group-by'

export type RangeClub = { clubCode: string; shots: RoundShot[] }

/** Struck and measured on the range. */
export const isRangeShot = ({ isPutt, isMulligan, isMock }: RoundShot): boolean =>
  !isPutt && !isMulligan && !isMock

export const unknownClub = '?'

const placeOf = (code: string) => {
  const place = clubCodes.indexOf(code)
  return place < 0 ? clubCodes.length : place
}

export function groupRangeShotsByClub(shots: readonly RoundShot[]): RangeClub[] {
  const clubs = groupBy(shots.filter(isRangeShot), ({ clubUsed }) => clubUsed || unknownClub)
  return [...clubs]
    .map(([clubCode, own]) => ({
      clubCode,
      shots: own.sort((a, b) => a.shotNumber - b.shotNumber),
    }))
    .sort(
      (a, b) => placeOf(a.clubCode) - placeOf(b.clubCode) || a.clubCode.localeCompare(b.clubCode),
    )
}

/** Shots that were left out of the statistics count here: the player hit them. */
export function rangeClubStats(shots: readonly RoundShot[]) {
  const carries = shots.map(({ carryYards }) => carryYards).filter(isFigure)
  const offlines = shots.map(({ offlineYards }) => offlineYards).filter(isFigure)
  return {
    count: shots.length,
    avgCarry: meanOf(carries),
    avgOffline: meanOf(offlines),
    stdCarry: sampleDeviation(carries),
    stdOffline: sampleDeviation(offlines),
  }
}

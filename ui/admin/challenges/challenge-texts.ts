import type { AdminChallenge, ChallengeStation } from '../../../server/types/challenges'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { shortDayUtc } from '../tournaments/weeks'

/** An always-on challenge comes with a close in a far-off year. */
export const isNeverClosing = (closesAt: string | null | undefined): boolean =>
  closesAt ? new Date(closesAt).getUTCFullYear() >= 9999 : false

export const describeChallengeWindow = ({ opensAt, closesAt }: AdminChallenge): string =>
  isNeverClosing(closesAt)
    ? `From ${shortDayUtc(opensAt)}, never closes`
    : `${shortDayUtc(opensAt)} – ${closesAt ? shortDayUtc(closesAt) : '—'} UTC`

export function describeStationBrief(station: ChallengeStation): string {
  const { holeNumber, teeId, pinDay, distanceYards, targetYards, attempts } = station
  const place =
    holeNumber !== null
      ? `Hole ${holeNumber}, ${teeId ?? '?'} tee`
      : distanceYards !== null
        ? `Range ${distanceYards} yd`
        : 'Range'
  const pin = pinDay ? `, ${humanizeValue(pinDay).toLowerCase()} pin` : ''
  const target = targetYards !== null ? ` → ${targetYards} yd` : ''
  return `${place}${pin}${target} · ${attempts} ${attempts === 1 ? 'shot' : 'shots'}`
}

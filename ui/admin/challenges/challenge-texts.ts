import { countNoun } from '../../../course/basics/word-forms'
import type {
  AdminChallenge,
  ChallengeRun,
  ChallengeStation,
} from '../../../server/types/challenges'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { runRejectionReasons } from '../../player/competitions/challenge-texts'
import { shortDayUtc } from '../competitions/weeks'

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
    typeof holeNumber === 'number'
      ? `Hole ${holeNumber}, ${teeId ?? '?'} tee`
      : typeof distanceYards === 'number'
        ? `Range ${distanceYards} yd`
        : 'Range'
  const pin = pinDay ? `, ${humanizeValue(pinDay).toLowerCase()} pin` : ''
  const target = typeof targetYards === 'number' ? ` → ${targetYards} yd` : ''
  return `${place}${pin}${target} · ${countNoun(attempts, 'shot')}`
}

export const reasonText = ({ reason, detail }: Pick<ChallengeRun, 'reason' | 'detail'>): string =>
  [reason && humanizeValue(runRejectionReasons.get(reason) ?? reason), detail]
    .filter(Boolean)
    .join(' — ')

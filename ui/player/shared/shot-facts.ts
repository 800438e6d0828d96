import { isPartialSwing } from './swing-length'

type Tagged = { ignored: boolean; swingLength: string | null }

/** Whether the shot says how the player hits the club. */
export const isCountedShot = ({ ignored, swingLength }: Tagged): boolean =>
  !ignored && !isPartialSwing(swingLength)

/** Where a shot is seen among the others of its round or range session. */
export const pageOfShot = ({ roundId, isPractice }: { roundId: string; isPractice: boolean }) =>
  isPractice ? `/app/range-sessions/${roundId}` : `/app/rounds/${roundId}`

type Raw = { rawCarryYards: number | null; rawOfflineYards: number | null }

/** As the launch monitor measured it, before wind and slope. */
export const hasRawFlight = (
  shot: Raw,
): shot is Raw & { rawCarryYards: number; rawOfflineYards: number } =>
  Number.isFinite(shot.rawCarryYards) && Number.isFinite(shot.rawOfflineYards)

import { isPartialSwing } from './swing-length'

type Tagged = { ignored: boolean; swingLength: string | null }

/** Whether the shot says how the player hits the club. */
export const isCountedShot = ({ ignored, swingLength }: Tagged): boolean =>
  !ignored && !isPartialSwing(swingLength)

type Raw = { rawCarryYards: number | null; rawOfflineYards: number | null }

/** As the launch monitor measured it, before wind and slope. */
export const hasRawFlight = (
  shot: Raw,
): shot is Raw & { rawCarryYards: number; rawOfflineYards: number } =>
  Number.isFinite(shot.rawCarryYards) && Number.isFinite(shot.rawOfflineYards)

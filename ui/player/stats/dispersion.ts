/** Where a club's shots gather, by their raw flight. */
import type { ClubShot } from '../../../server/types/stats'
import { madSigmaFactor, medianAbsoluteDeviation, medianOf } from '../shared/averages'
import { dbscanShots } from '../shared/cluster-shots'
import { hasRawFlight, isCountedShot } from '../shared/shot-facts'

export type DispersionShot = Pick<
  ClubShot,
  'id' | 'ignored' | 'swingLength' | 'rawCarryYards' | 'rawOfflineYards'
>
export type FlownShot = DispersionShot & { rawCarryYards: number; rawOfflineYards: number }

export type DispersionSeries = {
  key: string
  label: string
  color: string
  marker: 'circle' | 'square'
  shots: readonly DispersionShot[]
}

export const isDispersionShot = <Shot extends DispersionShot>(
  shot: Shot,
): shot is Shot & { rawCarryYards: number; rawOfflineYards: number } =>
  isCountedShot(shot) && hasRawFlight(shot)

const carryOf = ({ rawCarryYards }: FlownShot) => rawCarryYards
const offlineOf = ({ rawOfflineYards }: FlownShot) => rawOfflineYards

export const landingGroups = <Shot extends FlownShot>(shots: readonly Shot[]) =>
  dbscanShots(shots, carryOf, offlineOf)

export type DispersionSummary = {
  series: DispersionSeries
  valid: FlownShot[]
  centreCarry: number
  centreOffline: number
  sigmaCarry: number
  sigmaOffline: number
}

export function dispersionSummary(series: DispersionSeries): DispersionSummary | null {
  const valid = series.shots.filter(isDispersionShot)
  if (valid.length === 0) return null
  // Mishits would widen the pattern that the player can count on.
  const core = landingGroups(valid).clusters[0]?.shots ?? valid
  const carries = core.map(carryOf)
  const offlines = core.map(offlineOf)
  return {
    series,
    valid,
    centreCarry: medianOf(carries),
    centreOffline: medianOf(offlines),
    sigmaCarry: medianAbsoluteDeviation(carries) * madSigmaFactor,
    sigmaOffline: medianAbsoluteDeviation(offlines) * madSigmaFactor,
  }
}

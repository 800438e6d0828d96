import type { ClubShot } from '../../../server/types/stats'
import { formatFixed, formatSigned } from './figures'

type Flight = Pick<
  ClubShot,
  | ('rawCarryYards' | 'rawOfflineYards' | 'carryYards' | 'totalYards')
  | ('ballSpeed' | 'totalSpin' | 'vla' | 'hla')
>

/** What tables of a club's shots tell of each. */
export const flightColumns: readonly { heading: string; textOf: (shot: Flight) => string }[] = [
  { heading: 'Raw Carry', textOf: shot => formatFixed(shot.rawCarryYards, 0, 'y') },
  { heading: 'Raw Offline', textOf: shot => formatSigned(shot.rawOfflineYards, 1, 'y') },
  { heading: 'Carry', textOf: shot => formatFixed(shot.carryYards, 0, 'y') },
  { heading: 'Total', textOf: shot => formatFixed(shot.totalYards, 0, 'y') },
  { heading: 'Ball Speed', textOf: shot => formatFixed(shot.ballSpeed, 1, ' mph') },
  { heading: 'Spin', textOf: shot => formatFixed(shot.totalSpin, 0, ' rpm') },
  { heading: 'VLA', textOf: shot => formatFixed(shot.vla, 1, '°') },
  { heading: 'HLA', textOf: shot => formatSigned(shot.hla, 1, '°') },
]

/** Which clubs can be set side by side, and what is compared. */
import type { BagEntry } from '../../../server/types/profile'
import type { ClubBuildStats } from '../../../server/types/stats'
import {
  allBagEntries,
  type BagLists,
  bagEntryName,
  isActiveBagEntry,
  isOnTrial,
} from '../shared/bag'
import { clubName, compareClubs } from '../shared/clubs'
import { formatFixed } from '../shared/figures'

const statusOrder = (entry: BagEntry) => (isActiveBagEntry(entry) ? 0 : isOnTrial(entry) ? 1 : 2)

export const compareClubChoices = (user: BagLists): BagEntry[] =>
  allBagEntries(user)
    .filter(({ club }) => club !== 'putter')
    .sort((a, b) => compareClubs(a, b) || statusOrder(a) - statusOrder(b))

export function bagEntryOptionText(entry: BagEntry): string {
  const status = entry.deletedAt ? 'removed' : isOnTrial(entry) && 'on trial'
  const standardName = entry.label?.trim() && (clubName(entry.club) ?? entry.club)
  return [bagEntryName(entry), standardName, status].filter(Boolean).join(' · ')
}

type Pair = [a: string | null, b: string | null]

/** The club in the bag against the one on trial, or else the first two. */
export function defaultComparePair(choices: readonly BagEntry[]): Pair {
  const trial = choices.find(isOnTrial)
  const partner = choices.find(entry => isActiveBagEntry(entry) && entry.club === trial?.club)
  if (trial && partner) return [partner.id, trial.id]
  const [first, second = first] = choices
  return [first?.id ?? null, second?.id ?? null]
}

type Value = number | null | undefined

export type CompareMetric = {
  label: string
  unit: '' | 'yds' | 'mph' | 'rpm' | '°'
  digits: number
  valueOf: (stats: ClubBuildStats) => Value
}

export const compareMetrics: readonly CompareMetric[] = [
  { label: 'Shots', unit: '', digits: 0, valueOf: stats => stats.distance?.shotCount ?? 0 },
  { label: 'Raw carry', unit: 'yds', digits: 0, valueOf: stats => stats.distance?.averageRawCarry },
  { label: 'Total', unit: 'yds', digits: 0, valueOf: stats => stats.distance?.averageTotalYards },
  {
    label: 'Ball speed',
    unit: 'mph',
    digits: 1,
    // The server averages shots without a measured speed as 0.
    valueOf: stats => stats.distance?.averageBallSpeed || null,
  },
  { label: 'Spin', unit: 'rpm', digits: 0, valueOf: stats => stats.distance?.averageTotalSpin },
  { label: 'Launch', unit: '°', digits: 1, valueOf: stats => stats.distance?.averageLaunchAngle },
  {
    label: 'Carry spread',
    unit: 'yds',
    digits: 1,
    valueOf: stats => stats.dispersion?.stdCarryYards,
  },
  {
    label: 'Offline spread',
    unit: 'yds',
    digits: 1,
    valueOf: stats => stats.dispersion?.stdOfflineYards,
  },
]

const unitText = ({ unit }: CompareMetric) => (unit === '' || unit === '°' ? unit : ` ${unit}`)

export const formatMetricValue = (value: Value, metric: CompareMetric): string =>
  formatFixed(value, metric.digits, unitText(metric))

export function formatMetricDelta(a: Value, b: Value, metric: CompareMetric): string {
  if (typeof a !== 'number' || typeof b !== 'number') return '--'
  const difference = Number((b - a).toFixed(metric.digits))
  const sign = difference > 0 ? '+' : difference < 0 ? '−' : ''
  return sign + formatMetricValue(Math.abs(difference), metric)
}

/** What Pia plays with, and how far and how surely she hits each club. */
import type { BagEntry } from '../../../../server/types/profile'
import { daysAgo } from '../calendar'

export type Club = {
  id: string
  /** As shots and statistics name it. */
  code: string
  /** Yards in the air from a good lie, and how far the ball then runs on a fairway. */
  carry: number
  roll: number
  speedMph: number
  launchDeg: number
  spinRpm: number
  /** Standard deviations in yards. */
  carrySpread: number
  offlineSpread: number
}

type Row = [
  id: string,
  code: string,
  carry: number,
  roll: number,
  speedMph: number,
  launchDeg: number,
  spinRpm: number,
  carrySpread: number,
  offlineSpread: number,
]

const rows: Row[] = [
  ['driver', 'DR', 226, 17, 142, 12.6, 2640, 9, 15],
  ['3w', 'W3', 206, 13, 135, 12.2, 3380, 8.5, 12.5],
  ['5w', 'W5', 192, 9, 128.5, 13.9, 4090, 8, 11],
  ['4h', 'H4', 178, 7, 122, 15.1, 4480, 7.6, 10],
  ['5i', 'I5', 163, 6, 115.5, 15.6, 5180, 7.2, 8.8],
  ['6i', 'I6', 152, 5, 110.5, 17.1, 5720, 6.7, 7.9],
  ['7i', 'I7', 141, 4, 105, 18.8, 6430, 6.2, 7],
  ['8i', 'I8', 129, 3, 99.2, 21.2, 7240, 5.8, 6.3],
  ['9i', 'I9', 118, 2, 93.4, 23.6, 7980, 5.4, 5.6],
  ['pw', 'PW', 106, 2, 87.6, 26.1, 8690, 4.9, 5],
  ['wd50', 'WD50', 94, 1, 81.3, 28.2, 9080, 4.5, 4.4],
  ['wd54', 'WD54', 81, 1, 74.2, 30.1, 9320, 4.1, 3.9],
  ['wd58', 'WD58', 67, 1, 66.8, 32.6, 9510, 3.9, 3.5],
]

export const clubs: Club[] = rows.map(
  ([id, code, carry, roll, speedMph, launchDeg, spinRpm, carrySpread, offlineSpread]) => ({
    id,
    code,
    carry,
    roll,
    speedMph,
    launchDeg,
    spinRpm,
    carrySpread,
    offlineSpread,
  }),
)
export const clubOf = (code: string) => clubs.find(club => club.code === code)!

export const trialDriverId = 'trial-driver'

const entry = (id: string, club: string, more: Partial<BagEntry> = {}): BagEntry => ({
  id,
  club,
  yardageSource: 'stats',
  yardage: null,
  boostSource: 'global',
  boostPercent: 0,
  realCarryYards: null,
  label: null,
  role: 'bag',
  includesUntagged: true,
  deletedAt: null,
  ...more,
})

const labels = new Map([
  ['7i', 'Trusty 7'],
  ['wd58', 'Lob 58'],
])

/** A full bag, and a driver on trial. */
export const seedBag = (): BagEntry[] => [
  ...clubs.map(({ id, carry }, index) =>
    entry(`bag-${id}`, id, {
      label: labels.get(id) ?? null,
      ...(index % 4 === 0 && { yardageSource: 'custom', yardage: Math.round(carry / 5) * 5 }),
    }),
  ),
  entry('bag-putter', 'putter'),
  entry(trialDriverId, 'driver', {
    label: 'Demo driver',
    role: 'trial',
    includesUntagged: false,
  }),
]

export const seedClubBuilds = (): BagEntry[] => [
  entry('old-4i', '4i', { label: 'Old 4 iron', includesUntagged: false, deletedAt: daysAgo(150) }),
]

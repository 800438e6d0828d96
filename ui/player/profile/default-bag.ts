import type { BagEntry } from '../../../server/types/profile'
import { newId } from '../shared/new-id'

/** What a player's clubs are taken to carry until the player says otherwise. */
const defaultYardages = new Map([
  ['driver', 280],
  ['2w', 260],
  ['3w', 250],
  ['4w', 230],
  ['5w', 210],
  ['6w', 200],
  ['7w', 195],
  ['8w', 187],
  ['9w', 180],
  ['1h', 220],
  ['2h', 210],
  ['3h', 200],
  ['4h', 190],
  ['5h', 180],
  ['6h', 170],
  ['7h', 160],
  ['8h', 150],
  ['9h', 140],
  ['1i', 215],
  ['2i', 205],
  ['3i', 190],
  ['4i', 180],
  ['5i', 170],
  ['6i', 160],
  ['7i', 150],
  ['8i', 140],
  ['9i', 130],
  ['pw', 118],
  ['gw', 105],
  ['aw', 110],
  ['sw', 85],
  ['lw', 70],
  ['wd46', 120],
  ['wd48', 115],
  ['wd50', 108],
  ['wd52', 100],
  ['wd54', 92],
  ['wd56', 85],
  ['wd58', 78],
  ['wd60', 70],
  ['wd62', 62],
  ['wd64', 55],
])

export const putter = 'putter'

export const defaultYardage = (club: string): number | null =>
  club === putter ? null : (defaultYardages.get(club) ?? 150)

const defaultBagClubs = [
  'driver',
  '3w',
  '5w',
  '4i',
  '5i',
  '6i',
  '7i',
  '8i',
  '9i',
  'pw',
  'gw',
  'sw',
  'lw',
  putter,
]

export const defaultBag = (): BagEntry[] =>
  defaultBagClubs.map(club => ({
    club,
    yardageSource: 'custom',
    yardage: defaultYardage(club),
    boostSource: 'global',
    boostPercent: 0,
    realCarryYards: null,
    label: null,
    id: newId(),
    role: 'bag',
    includesUntagged: true,
    deletedAt: null,
  }))

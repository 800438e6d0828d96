/** The country of this world, its states and its towns. */
import type { City, Region } from '../../../../server/types/directory'

export const countries: Region[] = [
  {
    code: 'TL',
    name: 'Teskland',
    aliases: ['tl', 'republic of teskland', 'tèskland'],
    bounds: { south: 48.55, west: 8.1, north: 49.75, east: 9.95 },
  },
  {
    code: 'NV',
    name: 'Norvale',
    aliases: ['nv', 'kingdom of norvale'],
    bounds: { south: 49.75, west: 8.1, north: 50.6, east: 9.95 },
  },
]

/** Norvale has none. */
export const states: Region[] = [
  {
    code: 'WM',
    name: 'Westmark',
    aliases: ['wm'],
    bounds: { south: 48.9, west: 8.1, north: 49.4, east: 8.8 },
  },
  {
    code: 'HL',
    name: 'Heathland',
    aliases: ['hl', 'the heath'],
    bounds: { south: 48.9, west: 8.8, north: 49.4, east: 9.3 },
  },
  {
    code: 'HM',
    name: 'Highmoor',
    aliases: ['hm'],
    bounds: { south: 48.9, west: 9.3, north: 49.4, east: 9.95 },
  },
]

export type Town = City & { country: string; state: string | null }

const town = (
  index: number,
  name: string,
  state: string | null,
  lat: number,
  lon: number,
): Town => ({
  id: `city-${index}`,
  name,
  lat,
  lon,
  country: state ? 'TL' : 'NV',
  state,
})

export const seedTowns = (): Town[] => [
  town(1, 'Teskmouth', 'HL', 49.17, 8.95),
  town(2, 'Heathbridge', 'HL', 49.12, 8.9),
  town(3, 'Alderford', 'HL', 49.08, 8.86),
  town(4, 'Millbrook', 'HL', 49.21, 9.05),
  town(5, 'Oakminster', 'HL', 49.3, 9.12),
  town(6, 'Port Saltby', 'WM', 49.02, 8.41),
  town(7, 'Westering', 'WM', 49.15, 8.55),
  town(8, 'Grayling', 'WM', 49.31, 8.66),
  town(9, 'Upper Moor', 'HM', 49.11, 9.52),
  town(10, 'Cairnhope', 'HM', 49.24, 9.7),
  town(11, 'Stonebeck', 'HM', 49.35, 9.44),
  town(12, 'Norhaven', null, 50.12, 8.9),
  // The map knows it, the directory not yet.
  { ...town(13, 'Little Heath', 'HL', 49.14, 8.88), id: null },
]

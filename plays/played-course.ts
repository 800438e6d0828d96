/** The course that the plays are about: a small one of the stand-in world, with one of each kind of shape. */
import { type OsmElement, positionsOf } from '../course/catalogs/osm-element'
import type { Frame } from '../course/geometry/frame'
import type { Point } from '../course/geometry/point'
import type { GolfShape } from '../course/sources/golf/golf-shape'
import type { Course } from '../dev/stand-in/world/course/course'
import { seedCourses } from '../dev/stand-in/world/course/courses'
import { box, lonLatOn, oval } from '../dev/stand-in/world/course/small-course'

const seeded = (wanted: string) => seedCourses().find(({ name }) => name === wanted)!
const links = seeded('Tesk Links')
/** Of another club. */
export const neighbour = seeded('Harbour View')
/** The club stays, whatever becomes of the played course. */
export const sister: Course = { ...seeded('Moorland Park'), club: links.club }
/** Another listing of the played course. */
export const twin: Course = {
  ...sister,
  id: '00000000-0000-4000-8000-0000000000c1',
  name: 'The Links',
}
const toLonLat = lonLatOn(links.frame)

const way = (id: number, line: Point[], tags: Record<string, string>): OsmElement => ({
  type: 'way',
  id,
  geometry: positionsOf(toLonLat(line)),
  tags,
})

const bridge = [
  ...toLonLat([
    [880, 240],
    [960, 240],
  ]).flat(),
  'wood',
].join()

/** By table, what the map has beside the three holes. */
const mapped = {
  buildings: [
    way(101, box([200, 520], 14, 12), { building: 'house' }),
    way(102, box([230, 520], 14, 12), { building: 'house', 'roof:shape': 'gabled' }),
  ],
  roads: [
    way(
      103,
      [
        [60, 300],
        [200, 300],
        [260, 310],
      ],
      { highway: 'service' },
    ),
    way(
      104,
      [
        [300, 1100],
        [360, 1120],
        [420, 1100],
      ],
      { highway: 'steps' },
    ),
    way(
      105,
      [
        [860, 240],
        [980, 240],
      ],
      { highway: 'path', 'teskgolf:bridges': bridge },
    ),
  ],
  water: [
    way(
      106,
      [
        [900, 100],
        [930, 300],
        [910, 500],
        [950, 700],
      ],
      { waterway: 'stream' },
    ),
    way(107, oval([200, 1080], 60, 50), { natural: 'water' }),
    way(
      112,
      [
        [60, 1060],
        [110, 1070],
        [290, 1090],
        [340, 1100],
      ],
      { waterway: 'stream', 'teskgolf:hazard': 'red' },
    ),
  ],
  landcover: [
    way(108, oval([1050, 900], 40, 30), { natural: 'scrub' }),
    way(109, oval([1050, 1000], 40, 30), { natural: 'sand' }),
  ],
  infrastructure: [
    way(
      110,
      [
        [100, 800],
        [160, 800],
        [160, 860],
      ],
      { barrier: 'fence' },
    ),
    way(
      111,
      [
        [100, 900],
        [160, 900],
      ],
      { barrier: 'hedge' },
    ),
  ],
}

/** It goes along with its bridge as that is submitted. */
export const bridgedRoad = 'way/105'

const fairwayRoundRough: GolfShape = {
  id: '00000000-0000-4000-8000-0000000000f1',
  kind: 'fairway',
  rings: [
    { role: 'whole', points: toLonLat(oval([1000, 450], 40, 60)) },
    { role: 'inner', points: toLonLat(oval([1000, 450], 12, 15)) },
  ],
}

/** As many fairways are mapped. */
const fairwayRoundTee: GolfShape[] = [
  {
    id: '00000000-0000-4000-8000-0000000000f2',
    kind: 'fairway',
    rings: [
      { role: 'whole', points: toLonLat(oval([1000, 340], 30, 25)) },
      { role: 'inner', points: toLonLat(oval([1000, 340], 5, 4)) },
    ],
  },
  {
    id: '00000000-0000-4000-8000-0000000000f3',
    kind: 'tee',
    rings: [{ role: 'whole', points: toLonLat(oval([1000, 340], 6, 5)) }],
  },
]

const map = Object.entries(mapped).map(([table, ways]) => {
  const { elements } = links.rows.map![table] as { elements: OsmElement[] }
  return [table, { elements: [...elements, ...ways] }]
})

/** On the card alone. */
const unmapped = [4, 5, 6, 7, 8, 9].map((number): Course['holes'][number] => ({
  ...links.holes[0]!,
  id: `00000000-0000-4000-8000-0000000000a${number}`,
  number,
  handicap: number,
  line: [],
  yardages: {},
  layout: {
    holeNumber: number,
    par: 4,
    handicapIndex: number,
    teeBoxes: [],
    aimPoint: null,
    pins: [],
    playLine: [],
  },
}))

/** With a day left for a new one. */
const withThreePins = links.holes.map(hole => ({
  ...hole,
  layout: { ...hole.layout, pins: hole.layout.pins.slice(0, 3) },
}))

export const playedCourse: Course = {
  ...links,
  holes: [...withThreePins, ...unmapped],
  golf: [...fairwayRoundTee, ...links.golf, fairwayRoundRough],
  rows: { ...links.rows, map: { ...links.rows.map, ...Object.fromEntries(map) } },
}

/** Where players move its footprint to. */
export const footprintsBeside = (frame: Frame) => {
  const middle = frame.canvasSize / 2
  return lonLatOn(frame)([
    [middle + 10, middle - 10],
    [middle + 40, middle - 30],
  ])
}

/** The club's practice facility. */
export const range: Course = { ...seeded('Great Heath Practice Ground'), club: links.club }

/** With streams through lakes, islands, and all else that a town has round its course. */
export const largeCourse = seeded('Great Heath')

export const world: Course[] = [playedCourse, range, sister, neighbour, twin]

export const frameAtFirst = (courseId: string) =>
  [...world, largeCourse].find(({ id }) => id === courseId)!.frame

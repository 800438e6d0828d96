import { expect, test } from 'vitest'
import type { CourseGeometry } from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import type { CoursePick } from '../directory/course-pick'
import { courseCanvas } from './course-canvas'
import { openingView } from './course-map'
import { holeNumbering, mappedIdentity } from './course-mapping'
import { secondsText, startRun, withProgress } from './generation-run'
import { backOf, chooseNines, openPick } from './open-place'
import { timeAgo } from './osm-freshness-banner'
import { type CourseFacts, courseReadiness } from './readiness'
import { scorecardTable, teeColours } from './scorecard'

const pick: CoursePick = {
  name: 'Two Rivers',
  location: 'Alden',
  lat: 50,
  lon: 8,
  placeId: null,
  directoryId: 'club',
  elevationFeet: null,
  favourited: true,
}
const nine = (courseId: string) => ({ courseId, name: courseId.toUpperCase() })

test('a club opens with the nine that was picked, and then with the nines chosen', () => {
  const club = { courseId: 'club', name: 'Two Rivers' }
  expect(openPick({ ...pick, club }).place).toBeNull()
  const opened = openPick({ ...pick, club: { ...club, nine: nine('red') } })
  expect(opened.place).toMatchObject({
    directoryId: 'red',
    name: 'Two Rivers — RED',
    favourited: false,
  })
  const both = chooseNines(opened, { front: nine('red'), back: nine('white') })
  expect(both.place!.name).toBe('Two Rivers — RED / WHITE')
  expect(backOf(both.place)).toBe('white')
  expect(chooseNines(both, { front: nine('red'), back: nine('white') })).toBe(both)
  const alone = chooseNines(both, { front: nine('red'), back: null })
  expect(alone.place).not.toHaveProperty('eighteen')
  expect(openPick({ ...pick, club, versionId: 'v' }).club).toBeNull()
})

const feature = (kind: string, more: object = {}): CourseGeometry['features'][number] => ({
  type: 'Feature',
  geometry: { type: 'Point', coordinates: [8, 50] },
  properties: { kind, ...more },
})
const hole = (ref?: number | string) => feature('hole', { ref })
const geometry = (features: CourseGeometry['features']): CourseGeometry => ({
  features,
  hasGeometry: features.length > 0,
})

test('holes without a number are not counted', () => {
  const holes = [hole('2'), hole(1), hole('2'), hole(0), hole(0), hole()]
  expect(holeNumbering(holes)).toEqual({ numbered: 2, mappedTwice: [2] })
})

test('a course is known on the map by its record, or by its outline', () => {
  const mapped = geometry([feature('course', { memberOf: 'relation/7', name: 'Heath' }), hole(1)])
  expect(mappedIdentity(pick, mapped, null)).toMatchObject({
    identityId: 7,
    name: 'Heath',
    center: { lat: 50, lon: 8 },
    holesMapped: 1,
  })
  const record = { osm: { osmType: 'way', osmId: 9 } } as DirectoryCourse
  expect(mappedIdentity(pick, mapped, record)?.identityId).toBe(-9)
  expect(mappedIdentity(pick, { ...mapped, onPolygon: false }, record)).toBeNull()
  expect(mappedIdentity(pick, geometry([]), null)).toBeNull()
})

test('a canvas is estimated from what is mapped, else from the place', () => {
  // 2000 m from south to north, 1200 m from west to east.
  const [north, east] = [
    2000 / 111320,
    1200 / (111320 * Math.cos(((50 + 1000 / 111320) * Math.PI) / 180)),
  ]
  const line = {
    type: 'LineString',
    coordinates: [
      [8, 50],
      [8 + east, 50 + north],
    ],
  }
  const drawn = geometry([{ ...feature('feature'), geometry: line }])
  expect(courseCanvas(pick, null, drawn, null)).toMatchObject({
    innerMeters: 2300,
    outerMeters: 3800,
  })
  expect(courseCanvas(pick, null, null, null)).toMatchObject({ innerMeters: 1500 })
  expect(courseCanvas(pick, null, geometry([feature('feature')]), null)?.innerMeters).toBe(800)
  expect(courseCanvas({ lat: null, lon: null }, null, null, null)).toBeNull()
})

test('a map opens on the course, never too near', () => {
  const narrow = { minLat: 50, maxLat: 50.002, minLon: 8, maxLon: 8 }
  expect(openingView(narrow).openingRadiusM).toBe(150)
  expect(openingView(null).openingRadiusM).toBe(2_000_000)
})

const footprint = { center: { lat: 50, lon: 8 }, innerMeters: 1000, outerMeters: 2000 }
const record = {
  holes: [{ yardages: [{ yardage: 300 }] }],
  footprint: { ...footprint, terrainBuilt: true },
} as DirectoryCourse
const facts: CourseFacts = {
  place: pick,
  plan: { ...footprint, clipped: false },
  record,
  geometry: geometry([hole(1)]),
  identity: null,
  elevation: null,
  isBuilding: false,
  needsTools: false,
}
const unbuilt = { ...record, footprint }
const older = { ...record, footprint: { ...footprint, terrainPlayable: true } }
const elevation = { items: [] }
const [fine, blocked] = ['notes', 'blockers'] as const

test.each<[string, Partial<CourseFacts>, typeof fine | typeof blocked, RegExp | null]>([
  ['a finished course', {}, fine, null],
  [
    'a place outside the directory',
    { place: { directoryId: null, lat: 1 } },
    blocked,
    /not a course in the directory/,
  ],
  [
    'no position',
    { plan: null, place: { directoryId: 'a', lat: null } },
    blocked,
    /no location on file/,
  ],
  ['no size', { plan: null }, blocked, /could not be sized/],
  [
    'a partial card',
    { record: { ...record, partialCard: { holes: 1, atLeast: 9 } } },
    fine,
    /^Only 1 of at least 9 holes is .* that hole\.$/,
  ],
  ['nothing mapped', { geometry: geometry([]) }, fine, /^Nothing is mapped/],
  ['a map that did not answer', { geometry: null }, fine, null],
  ['no routing', { geometry: geometry([feature('feature')]) }, fine, /^No hole routings/],
  [
    'one number twice',
    { geometry: geometry([hole(3), hole(3)]) },
    fine,
    /^Hole number 3 is mapped twice/,
  ],
  [
    'two numbers twice',
    { geometry: geometry([hole(4), hole(3), hole(3), hole(4)]) },
    fine,
    /^Hole numbers 3, 4 are mapped twice/,
  ],
  [
    'too little mapped',
    { record: { ...record, buildable: { ok: false, reason: 'no greens' } } },
    blocked,
    /to build it — no greens\.$/,
  ],
  ['no holes', { record: { ...record, holes: [] } }, blocked, /nothing to build/],
  [
    'no yardages',
    { record: { ...record, holes: [{ yardages: [] }] } as never },
    blocked,
    /nowhere to tee off/,
  ],
  ['no terrain and no survey', { record: unbuilt }, blocked, /^No elevation data/],
  ['an older survey', { record: older }, fine, null],
  ['a better survey', { record: older, elevation }, fine, /^Better elevation data .* player\.$/],
  [
    'terrain and tools to build',
    { record: unbuilt, elevation, needsTools: true },
    fine,
    /^Its terrain .* few GB\.$/,
  ],
  [
    'terrain under construction',
    { record: unbuilt, elevation, isBuilding: true },
    fine,
    /^Its terrain .* player\. That build is under way\.$/,
  ],
])('readiness with %s', (_, change, list, said) => {
  const readiness = courseReadiness({ ...facts, ...change })
  if (said) expect(readiness[list]).toEqual([expect.stringMatching(said)])
  else expect(readiness).toEqual({ blockers: [], notes: [] })
  if (list === fine) expect(readiness.blockers).toEqual([])
})

const colour = (r: number) => ({ r, g: 0, b: 0 })
const card = (holes: number) => ({
  holes: Array.from({ length: holes }, (_, index) => ({
    number: index + 1,
    par: 4,
    handicapIndex: index === 0 ? 0 : index,
    yardages: [
      { teeId: 'White', yardage: 100 },
      { teeId: 'Blue', yardage: 200 },
      { teeId: 'Unused', yardage: null },
    ],
  })),
  teeBoxes: ['White', 'Blue', 'Unused'].map(teeId => ({ teeId, color: colour(0) })),
})

test('a scorecard sums its nines and puts the longest tee first', () => {
  const { head, rows } = scorecardTable(card(27))
  expect([head[9], head[19], head.at(-1), head.length]).toEqual(['Out', 'In', 'Tot', 30])
  expect(rows.map(({ label }) => label)).toEqual(['Par', 'HCP', 'HCP (W)', 'Blue', 'White'])
  const blue = rows[3]!.cells
  expect([blue[9], blue[19], blue.at(-1)]).toEqual([1800, 1800, 5400])
  expect(rows[1]!.cells.slice(0, 2)).toEqual([null, 1])
  expect(scorecardTable(card(9)).head).toHaveLength(10)
})

test('a combined tee shows the colours of its tees', () => {
  const own = { teeId: 'Blue / green/ ', color: colour(0.5), isCombo: true }
  const tees = [{ teeId: 'blue', color: colour(1) }, own]
  expect(teeColours(own, tees)).toEqual(['rgb(255 0 0)', 'rgb(128 0 0)'])
  expect(teeColours({ ...own, isCombo: false }, tees)).toEqual(['rgb(128 0 0)'])
})

test('a step keeps its first start, and a run that ended hears no more', () => {
  const started = startRun(false, 1000)
  const running = withProgress(started, { step: 'course', status: 'running' }, 2000)
  const done = withProgress(running, { step: 'course', status: 'done', message: 'ok' }, 5000)
  expect(done).toMatchObject({
    steps: {
      course: { status: 'done', startedAt: 2000, endedAt: 5000 },
      terrain: { status: 'pending' },
    },
  })
  const ended = { phase: 'idle' as const }
  expect(withProgress(ended, { step: 'terrain', status: 'running' }, 1)).toBe(ended)
  expect([42_400, 59_600, 125_000].map(secondsText)).toEqual(['42s', '1m 00s', '2m 05s'])
})

const now = Date.parse('2026-05-05T12:00:00Z')
test.each([
  [89, 'just now'],
  [90, '2 min ago'],
  [89 * 60, '89 min ago'],
  [35 * 3600, '35 h ago'],
  [36 * 3600, new Date(now - 36 * 3_600_000).toLocaleDateString()],
])('%i seconds are %s', (seconds, text) => {
  expect(timeAgo(new Date(now - seconds * 1000).toISOString(), now)).toBe(text)
})

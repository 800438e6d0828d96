/*
 * Checks the rules that the player's pages share: how figures read, how clubs are named, how ids
 * are made, how shots are grouped, how the yard map's rings end and how often a round is read
 * again. Each is called directly, without rendering a page or asking a server. The grouping is
 * also compared with a slow, simple version written here, over many repeatable random fields of
 * shots.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { RoundDetail } from '../../../server/types/rounds'
import { bagLabelMap, clubLabelText } from './bag'
import { clubChartColour, clubCodes, clubIds, clubShortLabel } from './clubs'
import { dbscanLabels, dbscanShots } from './cluster-shots'
import {
  formatBodyMeasurement,
  formatDegrees,
  formatDegreesPerSecond,
  formatFeetInches,
  formatFixed,
  formatHandicapIndex,
  formatSigned,
  formatToPar,
} from './figures'
import { newId } from './new-id'
import { bagEntry, playedRound } from './player.fixture'
import { refetchOfRound } from './round-queries'
import { yardView } from './yard-map'

// The ids test replaces the global `crypto`, which would otherwise stay replaced for the tests
// after it.
afterEach(() => vi.unstubAllGlobals())

test.each([
  [formatDegrees(-9.96), '-10.0°'],
  [formatDegrees(10.4), '10°'],
  [formatDegrees(null), '--'],
  [formatDegreesPerSecond(999.5), '1,000°/s'],
  [formatBodyMeasurement('headSway', 2.54, true), '1.0 in'],
  [formatBodyMeasurement('headSway', 2.54, false), '2.5 cm'],
  [formatBodyMeasurement('xFactor', 45.6, true), '46°'],
  [formatFeetInches(3.5), `10' 6"`],
  [formatFeetInches(undefined), '—'],
  [formatSigned(0, 1, 'y'), '+0.0y'],
  [formatSigned(-0.4, 2), '-0.40'],
  [formatFixed(-0.04), '0.0'],
  [formatFixed(Number.NaN), '--'],
  [formatHandicapIndex(-0.4), '+0.4'],
  [formatHandicapIndex(12), '12.0'],
  [formatHandicapIndex(null), '—'],
  [formatToPar(0), 'E'],
  [formatToPar(3), '+3'],
])('%s reads %s', (text, expected) => expect(text).toBe(expected))

test('clubs are known by id and by code', () => {
  expect([clubIds.length, clubCodes.length]).toEqual([43, 43])
  expect(['WD52', 'W3', 'I7', 'PW', null].map(clubShortLabel)).toEqual([
    '52°',
    '3W',
    '7I',
    'PW',
    '--',
  ])
  // W2 has no colour that sets it apart from the code XX, while W3 has one of its own.
  expect(clubChartColour('W2')).toBe(clubChartColour('XX'))
  expect(clubChartColour('W3')).toBe('#f97316')
})

test("a player's own name of a club comes from the bag alone, and the last one counts", () => {
  // The second 7i replaces the first and is trimmed. The blank label, the trial club, the deleted
  // club and the unknown id "spoon" leave no entry.
  const labels = bagLabelMap([
    bagEntry('7i', { label: ' Old ' }),
    bagEntry('7i', { label: 'Trusty ' }),
    bagEntry('8i', { label: '   ' }),
    bagEntry('9i', { label: 'Demo', role: 'trial' }),
    bagEntry('pw', { label: 'Gone', deletedAt: '2026-01-01' }),
    bagEntry('spoon', { label: 'Unknown' }),
  ])
  expect([...labels]).toEqual([['I7', 'Trusty']])
  expect(clubLabelText('I7', labels)).toBe('Trusty')
  // Without a label from the bag the club's ordinary name is used, and a code that is not known is
  // returned as it stands.
  expect(clubLabelText('I9', labels)).toBe('9 Iron')
  expect(clubLabelText('ZZ')).toBe('ZZ')
})

test('ids are made without the help of the platform, too', () => {
  // There is no `randomUUID` here, so the id has to be built from bytes. With all bits set, the
  // pattern fails unless the version digit is forced to 4 and the variant digit to 8, 9, a or b.
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes.fill(255) })
  expect(newId()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
})

const carryOf = ({ y }: { y: number }) => y
const offlineOf = ({ x }: { x: number }) => x
const row = (...carries: number[]) => carries.map(y => ({ x: 0, y }))

test('the ends of a row of shots join through its middle, while they are near enough', () => {
  // Both gaps are exactly 15 yards, which still counts as near. The ends are 30 apart and belong
  // together only through the shot at 165.
  const near = dbscanShots(row(150, 165, 180), carryOf, offlineOf)
  expect(near.clusters).toMatchObject([{ id: 1, medianCarryYards: 165, shots: { length: 3 } }])
  // The second gap is now 15.01, so no shot has two others near it and all three become noise.
  const apart = dbscanShots(row(150, 165, 180.01), carryOf, offlineOf)
  expect(apart).toMatchObject({ clusters: [], noise: { length: 3 } })
})

test('of equally large groups, the one that was begun first leads', () => {
  // Two groups of three, given in turns. The one around 51 leads because its shot at 50 comes
  // first in the list.
  const { clusters } = dbscanShots(row(50, 200, 51, 201, 52, 202), carryOf, offlineOf)
  expect(clusters.map(({ medianCarryYards }) => medianCarryYards)).toEqual([51, 201])
})

/** The textbook way, which looks at every pair. */
function plainLabels(points: { x: number; y: number }[], eps: number, minPts: number) {
  // -1 is not yet visited, 0 is noise, and 1 or more is the number of a group.
  const labels = points.map(() => -1)
  const around = (i: number) =>
    points.flatMap(({ x, y }, j) =>
      (points[i]!.x - x) ** 2 + (points[i]!.y - y) ** 2 <= eps ** 2 ? [j] : [],
    )
  let cluster = 0
  points.forEach((_, i) => {
    if (labels[i] !== -1) return
    // Includes the point itself, so `minPts` of 3 means two others.
    const found = around(i)
    if (found.length < minPts) {
      labels[i] = 0
      return
    }
    // Numbers are given out in the order in which groups are begun, so both versions must visit
    // the points in list order to agree.
    cluster++
    labels[i] = cluster
    const work: number[] = []
    const absorb = (some: number[]) => {
      for (const j of some) {
        // Must come before the label is set, since only an unvisited point is queued. A noise
        // point joins the group without being queued, as it is known to have too few neighbours to
        // extend it.
        if (labels[j] === -1) work.push(j)
        if (labels[j]! <= 0) labels[j] = cluster
      }
    }
    absorb(found)
    // The loop also reaches what `absorb` appends to `work` while it runs, which is how a group
    // spreads.
    for (const j of work) {
      const next = around(j)
      if (next.length >= minPts) absorb(next)
    }
  })
  return labels
}

test('looking only at near squares finds the same groups', () => {
  // A fixed seed gives the same points in each run, so a failure can be repeated. The products
  // stay far below 2 to the power of 53 and are therefore exact.
  let seed = 7
  const random = () => {
    seed = (seed * 16_807) % 2_147_483_647
    return seed / 2_147_483_647
  }
  for (let round = 0; round < 20; round++) {
    // Whole yards put many points exactly at the limit.
    const points = Array.from({ length: 150 }, () => ({
      x: Math.round(random() * 160 - 80),
      y: Math.round(random() * 200),
    }))
    // Labels are compared number by number, so the order of the groups has to match too. Points 9
    // yards apart one way and 12 the other are exactly 15 apart.
    expect(dbscanLabels(points, 15, 3)).toEqual(plainLabels(points, 15, 3))
  }
})

test.each([
  [170, 200],
  [151, 200],
  [149, 150],
])('a longest shot of %i yards shows rings up to %i', (longest, last) => {
  // Distance from the player runs towards negative y, so the longest shot is at the smallest y.
  const bounds = { minX: -10, maxX: 10, minY: -longest, maxY: 0 }
  expect(yardView(bounds, longest).rings.at(-1)).toBe(last)
})

test('a round is read again until the films of its last shots have arrived', () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  // Still being played, finished one minute ago, finished an hour ago. The first two fall under
  // the five-second reading; the last is past the five minutes of waiting and gets the ordinary
  // interval, which is off here.
  const intervals = [null, minutesAgo(1), minutesAgo(60)].map(completedAt =>
    refetchOfRound({ round: playedRound({ completedAt }) } as RoundDetail)({
      state: { error: null },
    }),
  )
  expect(intervals).toEqual([5000, 5000, false])
})

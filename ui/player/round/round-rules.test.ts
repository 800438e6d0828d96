/*
 * Pins down the rules behind the round page: scoring a hole and a round, ordering shots, wording
 * distances and settings, rating strokes, and the geometry of the hole map. The functions are
 * called directly on shots from the fixture, with no rendering, and each case states only the
 * fields that matter to it. Many checks use toMatchObject, which ignores further properties of an
 * object but still demands the same length of an array.
 */
import { expect, test } from 'vitest'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { holeShots, roundShot } from '../shared/player.fixture'
import { scoreName } from './hole-card'
import { holeFigures, playedHole, roundFigures, shotsByHole } from './hole-figures'
import { shapesWithin } from './hole-map-shapes'
import { areaDrawn, mapPointAt, middleOf, moveView, placeHole, zoomAbout } from './hole-map-view'
import { remainingText, toPinText } from './hole-shots-table'
import { settingGroups } from './setting-items'
import { expectedStrokes, strokesGainedPerShot, strokesGainedTotals } from './strokes-gained'

const putt = { isPutt: true, startSurface: 'green' }

// In the second case five shots and one penalty stroke make 6. In the third the mulligan drops out
// together with its penalty, leaving 2 strokes, and the automatic shot completes the hole without
// a remaining distance of 0.
test.each([
  {
    what: 'in regulation',
    shots: [{ endSurface: 'fairway' }, {}, putt, { ...putt, distanceToPinAfter: 0 }],
    figures: { strokes: 4, putts: 2, isGreenHit: true, isFairwayHit: true, isComplete: true },
  },
  {
    what: 'after a ball out of bounds',
    shots: [{ penaltyType: 'ob' }, {}, {}, putt, { ...putt, distanceToPinAfter: 0 }],
    figures: { strokes: 6, penalties: 1, isGreenHit: false, isFairwayHit: false },
  },
  {
    what: 'with a mulligan, which counts in nothing',
    shots: [{ isMulligan: true, penaltyType: 'ob' }, { shotNumber: 1 }, { isAuto: true }],
    figures: { strokes: 2, penalties: 0, isComplete: true, isGreenHit: true },
  },
  { what: 'under way', shots: [{}], figures: { strokes: 1, isComplete: false } },
])('a par 4 played $what', ({ shots, figures }) => {
  expect(holeFigures(holeShots(...shots), 4)).toMatchObject(figures)
})

test('the score to par counts finished holes, the total every stroke', () => {
  const hole = (holeNumber: number, strokes: number, isDone: boolean) => {
    // Each stroke becomes one shot on the given hole. None has a remaining distance yet, so the
    // hole counts as under way until the next line ends it.
    const shots = holeShots(...Array.from({ length: strokes }, () => ({ holeNumber })))
    if (isDone) shots.at(-1)!.distanceToPinAfter = 0
    const place = { id: `h${holeNumber}`, holeNumber, pinX: 0, pinY: 0 }
    return playedHole(place, 4, shots)
  }
  // The total is 5 + 5 + 2 = 12, but only the two finished holes are set against par: 10 - 8 = 2.
  // The 2 strokes on hole 11 are left out of the back nine as well.
  expect(roundFigures([hole(1, 5, true), hole(10, 5, true), hole(11, 2, false)])).toMatchObject({
    strokes: 12,
    toPar: 2,
    front: 5,
    back: 5,
    holesComplete: 2,
  })
  // With no hole finished there is no score to par. Null keeps that apart from level par, and the
  // page shows a dash for it.
  expect(roundFigures([hole(1, 2, false)]).toPar).toBeNull()
})

// The shots are handed over in the wrong order, the mulligan last, so input order alone couldn't
// give this result.
test('a mulligan comes before the shot that replaced it', () => {
  const shots = [
    roundShot({ id: 'second', shotNumber: 2 }),
    roundShot({ id: 'retaken' }),
    roundShot({ id: 'mulligan', isMulligan: true }),
  ]
  expect(
    shotsByHole(shots)
      .get(1)!
      .map(({ id }) => id),
  ).toEqual(['mulligan', 'retaken', 'second'])
})

test.each([
  [7, 4, '+3'],
  [2, 5, 'Albatross'],
  [3, 5, 'Eagle'],
  [6, 4, 'Double'],
])('%i strokes on a par %i: %s', (score, par, name) => expect(scoreName(score, par)).toBe(name))

test('short distances are told in feet', () => {
  expect(toPinText(roundShot({ distanceToPin: 0.5, isPutt: true }))).toBe('2 ft')
  // Under one yard feet are used even off the green: 0.8 × 3 = 2.4, rounded to 2. At 6 yards only
  // the putt is told in feet.
  expect(toPinText(roundShot({ distanceToPin: 0.8 }))).toBe('2 ft')
  expect(toPinText(roundShot({ distanceToPin: 6, isPutt: true }))).toBe('18 ft')
  expect(toPinText(roundShot({ distanceToPin: 6 }))).toBe('6 yds')
  expect(remainingText(roundShot({ distanceToPinAfter: 0 }))).toBe('0 ft')
  expect(remainingText(roundShot({}))).toBe('--')
})

test.each([
  [650, 'tee', 4.77],
  [5, 'sand', 2.53],
  [0.5, 'green', 1],
  [105, 'fairway', 2.94],
] as const)('from %s on the %s, %s strokes are expected', (distance, lie, strokes) => {
  // Six digits allow for floating-point noise, but not for a difference of a hundredth of a
  // stroke.
  expect(expectedStrokes(distance, lie)).toBeCloseTo(strokes, 6)
})

test('shots are rated by where they began and ended', () => {
  const rate = (...shots: Parameters<typeof holeShots>) =>
    [...strokesGainedPerShot(holeShots(...shots), 4).values()].map(({ value, category }) => [
      value,
      category,
    ])
  const drive = { startSurface: 'tee', endSurface: 'fairway', distanceToPin: 400 }
  // Compared exactly, so the ratings have to come back rounded to be equal to -0.16.
  expect(rate({ ...drive, distanceToPinAfter: 150 })).toEqual([[-0.16, 'off_tee']])
  expect(rate({ ...putt, distanceToPin: 10, distanceToPinAfter: 0 })).toEqual([[0.93, 'putting']])
  // The game holed out from two yards.
  const chip = { shotNumber: 2, startSurface: 'fairway', distanceToPin: 30 }
  // The chip has no remaining distance of its own, so its end is known only through the shot that
  // follows. The automatic shot gets no rating itself, hence a single entry.
  expect(rate(chip, { isAuto: true, distanceToPin: 2 })).toEqual([[0.25, 'around_green']])
  // With nothing after it the chip's end is unknown, and it is left out instead of being rated as
  // 0.
  expect(rate(chip)).toEqual([])
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so the total must be rounded to pass.
  // Categories without a shot are 0, not absent.
  expect(
    strokesGainedTotals(
      new Map([
        ['a', { value: 0.1, category: 'putting' }],
        ['b', { value: 0.2, category: 'approach' }],
      ]),
    ),
  ).toMatchObject({ total: 0.3, putting: 0.1, approach: 0.2, offTee: 0 })
})

test('the map fits the hole, and never leaves it', () => {
  const at = { startX: 100_000, startY: 100_000, endX: 100_000, endY: 100_000 }
  const noPin = { pinX: null, pinY: null } as never
  const { fitted } = placeHole(holeShots(at), noPin)
  expect(fitted).toEqual({ x: 480, y: 480, width: 140, height: 140 })

  // Twice the zoom halves the side to 70, and keeping the middle moves the corner by 35, from 480
  // to 515.
  const zoomed = zoomAbout(fitted, fitted, 2, middleOf(fitted))
  expect(zoomed).toEqual({ x: 515, y: 515, width: 70, height: 70 })
  // The move goes too far both ways and is held at the edges: 480 on the left, and 480 + 140 - 70
  // = 550 at the bottom.
  expect(moveView(zoomed, fitted, { x: -500, y: 500 })).toMatchObject({ x: 480, y: 550 })
  // Zooming in stops at a twentieth of the fitted width, 140 / 20 = 7. Zooming out stops at the
  // fitted view itself.
  expect(zoomAbout(zoomed, fitted, 1000, middleOf(zoomed)).width).toBe(7)
  expect(zoomAbout(zoomed, fitted, 0.1, { x: 0, y: 0 })).toEqual(fitted)
  // The drawing is square and stands in the middle of a wide box.
  const box = { left: 10, top: 0, width: 300, height: 100 }
  // The drawing is 100 pixels square and starts 100 pixels into the box, at 110 on the screen. The
  // point is thus its bottom left corner: 480 across and 480 + 140 down.
  expect(mapPointAt(fitted, box, { x: 110, y: 100 })).toEqual({ x: 480, y: 620 })
  // One pixel stands for 1.4 units, so the 300 pixels of the box show 420, beginning 140 to the
  // left of the fitted view.
  expect(areaDrawn(fitted, box)).toEqual({ x: 340, y: 480, width: 420, height: 140 })
})

test('shapes are painted by layer, roads as lines, and trees not at all', () => {
  const feature = (id: string, surface: string, given: Partial<LayoutFeature> = {}) =>
    ({
      id,
      surface,
      visible: true,
      curveEnabled: false,
      points: [
        [1, 1],
        [5, 1],
        [500, 5],
      ],
      ...given,
    }) as LayoutFeature
  const shapes = shapesWithin(
    { x: 0, y: 0, width: 10, height: 10 },
    [
      feature('loose', 'Green'),
      feature('road', 'road', { renderType: 'line', strokeWidth: 3 }),
      feature('ob', 'out_of_bounds'),
      feature('wood', 'Trees'),
      feature('hidden', 'sand', { visible: false }),
      // It holds the whole area, and has no corner inside.
      feature('around', 'fairway', {
        points: [
          [-50, -50],
          [60, -50],
          [60, 60],
          [-50, 60],
        ],
      }),
      feature('far', 'sand', {
        points: [
          [50, 50],
          [60, 60],
        ],
      }),
    ],
    [
      { visible: false, featureIds: ['loose'] },
      { visible: true, featureIds: ['around', 'ob', 'road', 'far'] },
    ] as never,
  )
  // The array must match in length, which proves that the trees, the invisible sand and the far
  // sand are gone. The rest follow the order of featureIds, not of the input, and 'loose' comes
  // last although its layer is marked as not visible. The road's path stays open, while the
  // green's is closed with Z.
  expect(shapes).toMatchObject([
    { id: 'around' },
    { id: 'ob', isOutline: true },
    { id: 'road', width: 3, path: 'M 1.00 1.00 L 5.00 1.00 L 500.00 5.00' },
    { id: 'loose', colour: '#8efeb4', path: expect.stringMatching(/ Z$/) },
  ])
})

/**
 * Flattens the groups into one object by label, so a label used in two groups would keep only the
 * later value.
 */
const settingsOf = (round: Parameters<typeof settingGroups>[0]) =>
  Object.fromEntries(
    settingGroups(round).flatMap(({ items }) => items.map(({ label, value }) => [label, value])),
  )

test('settings are told in the units of the round, and unknown ones left out', () => {
  // Left out are the gust, which has no chance given, the swirl with a chance of 0, and the pin
  // day, as the pins are random. Mulligans stay, because false is an answer.
  expect(
    settingsOf({
      unitOfMeasure: 'metric',
      temperature: 68,
      altitudeFeet: 1000,
      windSpeedMph: 10,
      windTowardDeg: -10,
      selectedHoleNumbers: [4],
      enableMulligans: false,
      windGustMph: 20,
      windSwirlChancePct: 0,
      greenFirmness: 'normal',
      pinSelectionMode: 'random',
      selectedPinDay: 'sunday',
    }),
  ).toEqual({
    Units: 'Metric',
    Temperature: '20 °C',
    Altitude: '305 m',
    Speed: '16 km/h',
    Direction: 'toward N (-10°)',
    'Holes Played': '1 Hole',
    Mulligans: 'Off',
    'Pin Selection': 'Random',
    'Green Firmness': 'Medium',
  })
  expect(settingsOf({ windDirection: 'course', windTowardDeg: 90 }).Direction).toBe(
    'Course, toward E (90°)',
  )
  expect(settingsOf({ windDirection: 'northEast', windTowardDeg: 45 }).Direction).toBe(
    'North East (45°)',
  )
  // A list of surfaces silences the firmness words, and the bare list adds no items of its own.
  expect(settingsOf({ greenFirmness: 'firm', surfaceSettings: [{ surface: 'green' }] })).toEqual({})
})

import { expect, test } from 'vitest'
import type { Point, Projector, Ring } from '../../geometry/point'
import { placeAimPoint } from './aim-point'
import { placePins } from './pins'
import { placeTeeBoxes } from './tee-boxes'
import { cardTeeColor, colorToHex, parseHexColor, teeColorOf } from './tee-colors'
import { type HoleGeometry, holeGeometry, parsePointsText } from './vector-course'

function oval(cx: number, cy: number, rx: number, ry: number): Ring {
  return Array.from({ length: 24 }, (_, index) => {
    const angle = (index * Math.PI) / 12
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)]
  })
}

// Played northward from (0, 400) to a green around the origin.
const hole = (changes: Partial<HoleGeometry> = {}): HoleGeometry => ({
  greenPoly: oval(0, 0, 14, 18),
  greenCenter: [0, 0],
  fairwayPoly: [],
  centralPath: [
    [0, 400],
    [0, 0],
  ],
  teesBackToFwd: [
    [0, 400],
    [0, 380],
    [0, 350],
  ],
  ...changes,
})

test('a hole is read from its text, with what is broken passed over', () => {
  expect(parsePointsText(' -1.5 52.1 30, x 52,-1.6\t52.2, 7,, ')).toEqual([
    [-1.5, 52.1],
    [-1.6, 52.2],
  ])
  const project: Projector = (lon, lat) => [lon, lat]
  const shapes = (...texts: unknown[]) => ({ Shapes: { Shape: texts.map(Points => ({ Points })) } })
  const geometry = holeGeometry(
    {
      Green: { Shapes: { Shape: { Points: '0 0,10 0,10 10,0 10' } } },
      Teeboxcenter: shapes('5 105', 7, '', '5 1505', '5 1505.1'),
      Fairway: null,
    },
    project,
  )
  expect(geometry.greenCenter).toEqual([5, 5])
  expect(geometry.teesBackToFwd).toEqual([
    [5, 1505],
    [5, 105],
  ])
})

test('the longest tees stand farthest back, and combinations have no ground of their own', () => {
  const tees = ['Red', 'Blue/White', 'Blue', 'White', 'Combo Gold', 'Green'].map(name => ({ name }))
  const yardages = [
    { tee: 'Blue', yardage: 430 },
    { tee: 'White', yardage: 410 },
    { tee: 'Red', yardage: 350 },
  ]
  const warnings: string[] = []
  const boxes = placeTeeBoxes(3, hole(), tees, yardages, warnings)
  expect(boxes.map(({ id, y }) => [id, y])).toEqual([
    ['tee-3-Blue', 400],
    ['tee-3-White', 380],
    ['tee-3-Red', 350],
  ])
  expect(warnings).toEqual(['hole 3: 3 physical tees vs 4 pure carded tees — zipped 3'])
})

test('a roomy green spreads its four pins, the same way every time', () => {
  const warnings: string[] = []
  const pins = placePins(7, hole(), warnings)
  expect(warnings).toEqual([])
  expect(placePins(7, hole(), [])).toEqual(pins)
  expect(placePins(8, hole(), [])).not.toEqual(pins)
  expect(new Set(pins.map(pin => pin.pinDay)).size).toBe(4)
  expect(pins.map(pin => pin.pinPosition)).toEqual(['back', 'middle', 'front', 'middle'])
  expect(pins[0]!.y).toBeLessThan(-6)
  for (const pin of pins) expect(Math.hypot(pin.x / 14, pin.y / 18)).toBeLessThan(0.85)
})

test('greens without room for four pins say so', () => {
  const tiny: string[] = []
  const pins = placePins(1, hole({ greenPoly: oval(0, 0, 2, 2) }), tiny)
  expect(pins.every(pin => pin.x === 0 && pin.y === 0)).toBe(true)
  expect(tiny).toEqual([
    'hole 1: 3 pin(s) closer than 1.0 m to another (green too small to spread)',
    'hole 1: 4 pin(s) within 2.0 m of the green edge (narrow green)',
    'hole 1: no front or back pin fit this green — labels reflect where pins truly sit',
  ])
  const none: string[] = []
  expect(placePins(2, hole({ greenPoly: [] }), none)).toEqual([])
  expect(none).toEqual(['hole 2: no green polygon — pins skipped'])
})

test('pins look for flat ground, and settle for the flattest', () => {
  const flatOnlyWest = { slopeDegrees: (x: number) => (x < -4 ? 1 : 8) }
  const found: string[] = []
  expect(placePins(7, hole(), found, flatOnlyWest).every(pin => pin.x < -4)).toBe(true)
  const steep: string[] = []
  const pins = placePins(7, hole(), steep, { slopeDegrees: x => 5 + Math.abs(x) })
  expect(steep[0]).toBe(
    'hole 7: 4 pin day(s) on the flattest spot found — nothing on this green reads under 3°',
  )
  expect(pins.every(pin => Math.abs(pin.x) < 2)).toBe(true)
})

test('the aim point lies a drive away, in the middle of the fairway', () => {
  const aim = (par: number, changes: Partial<HoleGeometry>, warnings: string[] = []) =>
    placeAimPoint(1, par, hole(changes), warnings)
  expect(aim(4, {})!.y).toBeCloseTo(400 - 274.32)
  const short: Point[] = [
    [0, 200],
    [0, 0],
  ]
  expect(aim(4, { centralPath: short })!.y).toBeCloseTo(30)
  expect(aim(3, {})).toBeUndefined()

  const fairway = (from: number, to: number): Ring => [
    [from, 0],
    [to, 0],
    [to, 350],
    [from, 350],
  ]
  expect(aim(4, { fairwayPoly: fairway(10, 40) })!.x).toBeCloseTo(25)
  expect(aim(4, { fairwayPoly: fairway(60, 90) })!.x).toBeCloseTo(0)

  const warnings: string[] = []
  expect(aim(4, { centralPath: [], teesBackToFwd: [] }, warnings)).toBeUndefined()
  expect(warnings).toEqual(['hole 1: no Centralpath/tees — aim skipped'])
})

test('tees take their colour from the card, else from their names', () => {
  expect(colorToHex(teeColorOf('Championship Blue'))).toBe('#0000ff')
  expect(colorToHex(teeColorOf('', 'Forward Gold'))).toBe('#d9b31a')
  expect(colorToHex(teeColorOf('Tee 1'))).toBe('#595959')
  expect(colorToHex(cardTeeColor({ name: 'Red', colorHex: '#12ab9F' }))).toBe('#12ab9f')
  expect(colorToHex(cardTeeColor({ name: 'Red', colorHex: 'teal' }))).toBe('#ff0000')
  expect(parseHexColor('#12345')).toBeUndefined()
  expect(colorToHex({ r: 1.2, g: -0.1, b: 0.5, a: 1 })).toBe('#ff0080')
})

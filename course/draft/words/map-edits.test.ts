import { describe, expect, test } from 'vitest'
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import type { Ring } from '../../geometry/point'
import { compactSourceEdits } from '../../sources/document/compact-source-edits'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { dropSubjects, holesRenumbered, subjectsTouchedBy } from '../shapes/map-edit-subjects'
import { dropUnchangedMapEdits } from '../shapes/unchanged-map-edits'
import { describeMapEdits } from './map-edit-words'

const ring = (x: number): Ring => [
  [x, 0],
  [x + 5, 0],
  [x, 5],
]
const pts = (id: string) => ({ $pts: id })

const road = (surface: string) => ({
  points: pts('road-line'),
  surface,
  tags: { name: 'Lane' },
})

const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [
    { id: 'bunker', slot: 'osmGolf.bunkers', value: pts('bunker-ring') },
    { id: 'fringe', slot: 'osmGolf.fringes', value: pts('fringe-ring') },
    { id: 'opening', slot: 'osmGolf.islands.fringes', value: pts('opening-ring') },
    { id: 'road', slot: 'osmCtx.roadLines', value: road('road') },
    { id: 'hole1', slot: 'osmGolf.holes', value: { number: 1, par: 4 } },
    { id: 'hole2', slot: 'osmGolf.holes', value: { number: 2, par: 3 } },
    { id: 'width', slot: 'groundSettings', value: { key: 'paths.widthM', value: 2 } },
    ...['Mill Lane', 'Back Lane'].map(value => ({
      id: value,
      slot: 'groundSettings' as const,
      value: { key: 'shape.name', value, shape: 'road-line' },
    })),
  ],
  pointLists: [
    { id: 'bunker-ring', points: ring(0) },
    { id: 'fringe-ring', points: ring(10) },
    {
      id: 'opening-ring',
      points: [
        [1, 1],
        [2, 1],
        [1, 2],
      ],
    },
    { id: 'road-line', points: ring(20) },
  ],
}

const points = (pointsId: string, x: number): SourceEdit => ({
  op: 'points',
  pointsId,
  points: ring(x),
})
const unit = (unitId: string, value: unknown): SourceEdit => ({ op: 'unit', unitId, value })
const remove = (unitId: string): SourceEdit => ({ op: 'remove', unitId })
const add = (unitId: string, slot: SourceSlot, value: unknown, brings?: string): SourceEdit => ({
  op: 'add',
  unitId,
  slot,
  value,
  pointLists: brings ? [{ id: brings, points: ring(0) }] : [],
})
const setting = (unitId: string, key: string, value: unknown, shape?: string) =>
  add(unitId, 'groundSettings', { key, value, ...(shape && { shape }) })

const told = (...edits: SourceEdit[]) =>
  describeMapEdits(sources, [edits]).map(({ noun, change, details = [] }) =>
    [`${noun}: ${change}`, ...details].join(' / '),
  )
const sent = (...edits: SourceEdit[]) => dropUnchangedMapEdits(sources, edits)

describe('one summary for each thing that changed', () => {
  const green = add('green', 'osmGolf.greens', pts('bunker-ring'))
  const unnamed = [remove('Mill Lane'), remove('Back Lane')]

  test.each<[string, SourceEdit[], string[]]>([
    [
      'a drawn shape',
      [add('g', 'osmGolf.greens', pts('r'), 'r'), points('r', 3)],
      ['Green: Added'],
    ],
    ['drawn and deleted', [add('g', 'osmGolf.greens', pts('r'), 'r'), remove('g')], []],
    [
      'dragged twice',
      [points('bunker-ring', 1), points('bunker-ring', 4)],
      ['Bunker: Moved 4 m east'],
    ],
    [
      'a bunker that is moved off its opening in a fringe',
      [points('bunker-ring', 2), remove('opening')],
      ['Bunker: Moved 2 m east'],
    ],
    ['dragged there and back', [points('bunker-ring', 1), points('bunker-ring', 0)], []],
    ['deleted', [points('bunker-ring', 1), remove('bunker')], ['Bunker: Deleted']],
    ['deleted with what was set for it', [remove('road'), ...unnamed], ['Road: Deleted']],
    [
      'without the name that two players gave it',
      unnamed,
      ['Shape setting: Name: Back Lane → Lane'],
    ],
    [
      'made another type and moved',
      [remove('bunker'), green, points('bunker-ring', 2)],
      ['Green: Type: Bunker → Green / Moved 2 m east'],
    ],
    [
      'made another type, then deleted',
      [remove('bunker'), green, remove('green')],
      ['Bunker: Deleted'],
    ],
    [
      'a field changed twice',
      [unit('road', road('street')), unit('road', road('track'))],
      ['Road: Road type: Road → Track'],
    ],
    [
      'holes renumbered, one of them changed too',
      [
        unit('hole1', { number: 2, par: 4 }),
        unit('hole2', { number: 1, par: 3 }),
        unit('hole2', { number: 1, par: 5 }),
      ],
      ['Hole routing: Holes renumbered', 'Hole routing: Hole number: 2 → 1 / Par: 3 → 5'],
    ],
    [
      'trees refilled',
      [
        {
          op: 'slots',
          editId: 'e',
          slots: [{ slot: 'woodTrees', units: [{ id: 'w', value: {} }] }],
          pointLists: [],
        },
        unit('w', { trees: 3 }),
      ],
      ['Tree: Refilled from the canopy map'],
    ],
    [
      'a lip of one bunker',
      [setting('s', 'bunkers.lipCm', 20, 'bunker-ring')],
      ["Shape setting: Lip height: (course's 12 cm) → 20 cm"],
    ],
    [
      "the course's path width",
      [unit('width', { key: 'paths.widthM', value: 3 })],
      ['Course setting: 2 m → 3 m'],
    ],
    ["a path given the course's width", [setting('s', 'paths.widthM', 2, 'road-line')], []],
  ])('%s', (_case, edits, summaries) => {
    expect(told(...edits)).toEqual(summaries)
  })
})

test('a lip that is cleared along with its style becomes that of the style which then holds', () => {
  const own = (id: string, value: unknown) => ({
    id,
    slot: 'groundSettings' as const,
    value: { key: id, value, shape: 'bunker-ring' },
  })
  const units = [...sources.units, own('bunkers.style', 'links'), own('bunkers.lipCm', 32)]
  const cleared = [remove('bunkers.style'), remove('bunkers.lipCm')]
  const changes = describeMapEdits({ ...sources, units }, [cleared])
  expect(changes.map(({ change }) => change)).toEqual([
    "Style: Links pot → (course's Grass-faced parkland)",
    "Lip height: 32 cm → (course's 12 cm)",
  ])
})

test("a bunker with a style of its own has that style's lip in place of the course's", () => {
  const setting = (key: string, value: unknown, shape?: string) =>
    add(`${key} ${shape}`, 'groundSettings', { key, value, ...(shape && { shape }) })
  const edits = [
    setting('bunkers.lipCm', 93),
    setting('bunkers.style', 'flashed', 'bunker-ring'),
    setting('bunkers.lipCm', null, 'bunker-ring'),
  ]
  expect(describeMapEdits(sources, [edits]).map(({ change }) => change)).toEqual([
    '(default 12 cm) → 93 cm',
    "Style: (course's Grass-faced parkland) → Flashed modern",
    "Lip height: (course's 12 cm) → 5 cm",
  ])
})

test('a drawn shape that gets another type is a new one of that type, found by its outline', () => {
  const drawn = [add('g', 'osmGolf.greens', pts('r'), 'r'), points('r', 3)]
  const retyped = [remove('g'), add('b', 'osmGolf.bunkers', pts('r'))]
  expect(describeMapEdits(sources, [drawn, retyped])).toEqual([
    { key: 'g', kind: 'added', noun: 'Bunker', shape: 'r', change: 'Added' },
  ])
})

test('a shape that gets one type after another is told with the type that the course has', () => {
  const ground = (surface: string) => ({ surface, outer: pts('r') })
  const wash = { id: 'wash', slot: 'groundBands' as const, value: ground('desert') }
  const tried = [unit('wash', ground('deep_rough'))]
  const retyped = [remove('wash'), add('b', 'osmGolf.bunkers', pts('r'))]
  const course = { ...sources, units: [...sources.units, wash] }
  // The unit is gone, so that the list finds the shape by its outline.
  expect(describeMapEdits(course, [tried, retyped])).toMatchObject([
    { key: 'wash', shape: 'r', change: 'Type: Desert → Bunker' },
  ])
})

describe('edits that change nothing are not sent', () => {
  test.each<[string, SourceEdit[]]>([
    ['a node dragged away and back', [points('road-line', 1), points('road-line', 20)]],
    [
      'a setting set and set back',
      [
        unit('width', { key: 'paths.widthM', value: 3 }),
        unit('width', { key: 'paths.widthM', value: 2 }),
      ],
    ],
    [
      'a hole given another number and its own again',
      [unit('hole1', { number: 2, par: 4 }), unit('hole1', { number: 1, par: 4 })],
    ],
    [
      'a bunker made a green, a fairway and a bunker again',
      [
        add('green', 'osmGolf.greens', pts('bunker-ring')),
        remove('bunker'),
        add('fairway', 'osmGolf.fairways', pts('bunker-ring')),
        remove('green'),
        add('bunker', 'osmGolf.bunkers', pts('bunker-ring')),
        remove('fairway'),
      ],
    ],
    ['a setting set and cleared', [setting('s', 'paths.surface', 'dirt'), remove('s')]],
    ['a setting replaced by its equal', [remove('width'), setting('s', 'paths.widthM', 2)]],
    ['a setting that restates the course', [setting('s', 'paths.widthM', 2, 'road-line')]],
  ])('%s', (_case, edits) => {
    expect(sent(...compactSourceEdits(edits))).toEqual([])
    expect(told(...edits)).toEqual([])
  })

  test.each<[string, SourceEdit[]]>([
    [
      'a restated width, when the course gets another',
      [
        unit('width', { key: 'paths.widthM', value: 4 }),
        setting('s', 'paths.widthM', 2, 'road-line'),
      ],
    ],
    [
      'a restated width that was then changed',
      [
        setting('s', 'paths.widthM', 2, 'road-line'),
        unit('s', { key: 'paths.widthM', value: 3, shape: 'road-line' }),
      ],
    ],
    // On a desert course this is no default.
    ['a parkland bunker style', [setting('s', 'bunkers.style', 'parkland')]],
  ])('but %s is', (_case, edits) => {
    expect(sent(...edits)).toEqual(edits)
  })
})

test('of a shape that is reshaped, then deleted, only that is sent', () => {
  const drag = points('bunker-ring', 1)
  const gone = remove('bunker')
  expect(sent(drag, gone)).toEqual([gone])
  const retyped = [drag, add('green', 'osmGolf.greens', pts('bunker-ring')), gone]
  expect(sent(...retyped)).toEqual(retyped)
})

test('taking a thing back leaves the edits of others', () => {
  const drag = points('bunker-ring', 1)
  const renumber = unit('hole1', { number: 2, par: 4 })
  const widen = unit('width', { key: 'paths.widthM', value: 3 })
  const batches = [[drag, renumber], [points('bunker-ring', 2)], [widen]]
  expect(dropSubjects(sources, batches, ['bunker'])).toEqual([[renumber], [widen]])
  expect(subjectsTouchedBy(sources, batches, [points('bunker-ring', 9), renumber])).toEqual([
    'bunker',
    holesRenumbered,
  ])
})

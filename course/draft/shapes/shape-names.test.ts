import { expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import type {
  FeatureSource,
  HoleLayout,
  LayoutDocument,
  LayoutFeature,
} from '../../layout/layout-document'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { buildStepGroups } from '../steps/step-groups'
import { guideSteps } from '../steps/studio-steps'
import { shapeDisplayNames, shapeGroups, shapeOriginLabel, shapeTitles } from './shape-names'

const square = (x: number, y: number, side = 10): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

type Shape = { surface: string; at: Point; side?: number } & Partial<FeatureSource>

/** Each shape has a point list that is called as it is. */
function layoutOf(shapes: Record<string, Shape>): LayoutDocument {
  const entries = Object.entries(shapes)
  return {
    layers: [],
    layouts: [],
    features: entries.map(
      ([id, { surface, at, side }]): LayoutFeature => ({
        id,
        name: id,
        surface,
        color: '',
        points: square(...at, side),
        visible: true,
        layerId: '',
        curveEnabled: false,
      }),
    ),
    sources: new Map(
      entries.map(([id, { surface: _surface, at: _at, side: _side, ...source }]) => [
        id,
        { pointsId: id, unitIds: [], role: 'golf-area', editable: true, ...source },
      ]),
    ),
  }
}

const playedAlong = (holeNumber: number, ...playLine: Point[]): HoleLayout => ({
  holeNumber,
  par: 4,
  handicapIndex: 1,
  teeBoxes: [],
  aimPoint: null,
  pins: [],
  playLine,
})

//  hole 1  ○────────▶      hole 3  ○────────▶
//         (0,0)  (200,0)          (0,500) (200,500)
const holes = [playedAlong(1, [0, 0], [200, 0]), playedAlong(3, [0, 500], [200, 500])]

const namesOf = (
  layout: LayoutDocument,
  own: Record<string, string> = {},
  onCourse?: Map<string, string>,
) =>
  shapeDisplayNames(
    layout,
    layout.features.map(({ id }) => id),
    holes,
    new Map(Object.entries(own)),
    new Map(),
    onCourse,
  )

test('shapes are named after their holes, and the others are numbered around those', () => {
  const layout = layoutOf({
    far: { surface: 'sand', at: [900, 900] },
    a: { surface: 'sand', at: [100, 510] },
    b: { surface: 'sand', at: [50, 520] },
    byFirst: { surface: 'sand', at: [100, 10] },
    green: { surface: 'green', at: [195, 495] },
    collar: {
      surface: 'fairway',
      at: [195, 495],
      pointsId: null,
      role: 'green-collar',
      derived: { kind: 'collars', of: 'green' },
    },
    called: { surface: 'sand', at: [100, 520] },
    second: { surface: 'sand', at: [700, 900] },
  })
  const own = { called: 'The Coffin', second: 'Bunker 2' }
  expect(Object.fromEntries(namesOf(layout, own))).toEqual({
    far: 'Bunker 4',
    a: 'Bunker 3',
    b: 'Bunker 3 (2)',
    byFirst: 'Bunker 1',
    green: 'Green 3',
    collar: 'Fringe 3',
    called: 'The Coffin',
    second: 'Bunker 2',
  })
})

test('shapes keep their names when others are deleted, which leave theirs to no new one', () => {
  const onHole = (x: number) => ({ surface: 'sand', at: [x, 510] as Point })
  const far = (x: number) => ({ surface: 'sand', at: [x, 900] as Point })
  const course = { a: onHole(20), b: onHole(50), c: onHole(80), d: far(0), e: far(50), f: far(90) }
  const onCourse = namesOf(layoutOf(course))
  expect([...onCourse.values()].join(', ')).toBe(
    'Bunker 3, Bunker 3 (2), Bunker 3 (3), Bunker 1, Bunker 2, Bunker 4',
  )
  const { b: _b, d: _d, ...left } = course
  const drafted = layoutOf({
    newOnHole: onHole(10),
    newFar: far(10),
    ...left,
    e: onHole(90),
    f: { ...far(90), surface: 'green' },
  })
  expect(Object.fromEntries(namesOf(drafted, { a: 'The Coffin' }, onCourse))).toEqual({
    newOnHole: 'Bunker 3 (4)',
    newFar: 'Bunker 5',
    a: 'The Coffin',
    c: 'Bunker 3 (3)',
    e: 'Bunker 3 (5)',
    f: 'Green 1',
  })
  const replaced = namesOf(drafted, { newOnHole: 'Bunker 3 (2)' }, onCourse)
  expect(replaced.get('newOnHole')).toBe('Bunker 3 (2)')
})

test('an island is named after its water', () => {
  const layout = layoutOf({
    island: { surface: 'rough', at: [940, 940], role: 'water-island' },
    lake: { surface: 'lake', at: [900, 900], side: 100 },
    dry: { surface: 'rough', at: [0, 300], role: 'water-island' },
  })
  expect([...namesOf(layout).values()]).toEqual(['Lake 1', 'Island in Lake 1', 'Island'])
})

test('the list goes by hole, and within it by kind and number', () => {
  const bunkers = Object.fromEntries(
    Array.from({ length: 11 }, (_, index) => [
      `b${index}`,
      { surface: 'sand', at: [10 * index, 510] as Point },
    ]),
  )
  const layout = layoutOf({
    ...bunkers,
    lone: { surface: 'sand', at: [900, 900] },
    green: { surface: 'green', at: [195, 495] },
  })
  const ids = layout.features.map(({ id }) => id)
  const groups = shapeGroups(layout, ids, holes, namesOf(layout))
  expect(groups.map(({ label }) => label)).toEqual(['Hole 3', 'Not on a hole'])
  expect(groups[0]!.ids).toEqual(['green', ...Object.keys(bunkers)])
  expect(shapeGroups(layout, ids, [], new Map()).map(({ label }) => label)).toEqual([
    'Green',
    'Bunker',
  ])
})

//  hole 3  ○────────▶     ┌──┐
//         (0,500) (200,500) (230,495)
test('a green that was moved off its pins stays with its hole, unless that has another', () => {
  const moved = { surface: 'green', at: [230, 495] as Point }
  expect([...namesOf(layoutOf({ moved })).values()]).toEqual(['Green 3'])
  const other = { surface: 'green', at: [195, 495] as Point }
  expect([...namesOf(layoutOf({ moved, other })).values()]).toEqual(['Green 1', 'Green 3'])
})

test('what was drawn keeps the number that it had in the draft', () => {
  const path = { surface: 'path', at: [0, 0] as Point }
  const drawn = { id: 'drawn', points: [], shape: { shapeId: 's', ring: 0, origin: 'player' } }
  const sources = { version: 1, context: {}, units: [], pointLists: [drawn] } as PreparedSources
  const titles = shapeTitles(layoutOf({ drawn: path, mapped: path }), sources, ['drawn', 'mapped'])
  expect(Object.fromEntries(titles)).toEqual({ mapped: 'Path 1', drawn: 'Path 2' })
})

test('where a shape comes from is told by the stored course', () => {
  const sources: PreparedSources = {
    version: 1,
    context: {},
    units: [{ id: 'mapped', slot: 'osmCtx.landmarks', value: { osmRef: 'node/1' } }],
    pointLists: [
      { id: 'measured', points: [], shape: { shapeId: 's', ring: 0, origin: 'groundTile' } },
      { id: 'guessed', points: [], predicted: true },
      { id: 'plain', points: [] },
    ],
  }
  const tell = shapeOriginLabel(sources)
  const from = (pointsId: string | null, ...unitIds: string[]) =>
    tell({ pointsId, unitIds, role: '', editable: true })
  expect(from('measured')).toBe('Measured from satellite imagery')
  expect(from('guessed')).toBe('Predicted from the imagery')
  expect(from(null, 'mapped')).toBe('OpenStreetMap')
  expect(from('plain')).toBeNull()
  expect(from('new', 'newer')).toBe('Drawn in Greenloft')
  expect(tell(undefined)).toBe('Worked out from the course')
})

test('each shape is listed in one group of its step', () => {
  const layout = layoutOf({
    semiRough: { surface: 'semi_rough', at: [0, 0], role: 'semi-rough' },
    collar: { surface: 'fairway', at: [0, 0], role: 'green-collar' },
    desert: { surface: 'desert', at: [0, 0], role: 'ground-band' },
    rough: { surface: 'rough', at: [0, 0], role: 'native-band' },
    straw: { surface: 'pine_straw', at: [0, 0], role: 'tree-ground' },
    fence: { surface: 'fence', at: [0, 0], role: 'infrastructure-line' },
    dirt: { surface: 'dirt', at: [0, 0], role: 'landcover-area' },
  })
  const groups = buildStepGroups(guideSteps, layout).filter(({ featureIds }) => featureIds.length)
  expect(groups.map(({ id, label, featureIds }) => [id, label, ...featureIds])).toEqual([
    ['golf:fringes', 'Fringe', 'collar'],
    ['golf:semiRough', 'Semi-rough', 'semiRough'],
    ['golf:rough', 'Rough', 'rough'],
    ['golf:native:desert', 'Desert', 'desert'],
    ['golf:treeGround', 'Pine straw', 'straw'],
    ['landcover', 'Land cover', 'dirt'],
    ['houses:fences', 'Fences', 'fence'],
  ])
})

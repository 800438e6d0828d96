import { expect, test } from 'vitest'
import type { LayerChange } from '../../../../course/draft/changes/draft-change'
import { applyRockEdits, type RockRecord } from '../../../../course/draft/plants/rock-edits'
import { treeEditsOf } from '../../../../course/draft/plants/tree-tile-edits'
import type { Point } from '../../../../course/geometry/point'
import type { TreeArea } from '../../../../server/types/map-layers'
import { noTreeFilter } from '../species/shown-species'
import { foldTreeAreaOps, treeAreaShapes } from '../stored/drawn-tree-areas'
import { toCanvas, toLonLat, treeSet } from '../stored/tree-set.fixture'
import { treeSetEditor } from '../stored/tree-set-edits'
import { severalTitle, treeHeightStep } from './plant-sizes'
import { bareSite, type PlantSite } from './plant-state'
import { createPlantStore } from './plant-store'

const mix = [{ species: 'Tree_Red_Oak', weight: 1 }]
/** Degrees are large here, and areas small. */
const tiny = 1e-4

type Course = Partial<Pick<PlantSite, 'rockBox'>> & {
  trees?: ReturnType<typeof treeSet>
  rocks?: RockRecord[]
  areas?: TreeArea[]
}

/** A course to work on as the step does; each edit is one entry of the history. */
function testPlants({ trees = treeSet(), rocks = [], areas = [], rockBox = null }: Course = {}) {
  let history: (readonly LayerChange[])[] = []
  let refs = 0
  const edit = treeSetEditor()
  const store = createPlantStore(() => 0.5)
  function show(next: typeof history) {
    history = next
    const draft = history.flat()
    const drawn = foldTreeAreaOps(areas, treeEditsOf(draft))
    store.show({
      ...bareSite,
      mix,
      toLonLat,
      rockBox,
      trees: edit([trees], draft, toCanvas),
      rocks: applyRockEdits(rocks, draft).map(rock => {
        const [x, y] = toCanvas(rock.lon, rock.lat)
        return { kind: 'rock', x, y, d: rock.diameterM, rock }
      }),
      areas: drawn,
      storedAreas: areas,
      areaShapes: treeAreaShapes(drawn, toCanvas, 'areas'),
      draft,
      onEdit: changes => show([...history, changes]),
      onDrop: isGone =>
        show(
          history
            .map(batch => batch.filter(change => !isGone(change)))
            .filter(batch => batch.length > 0),
        ),
      newRef: kind => `new:${kind}:${++refs}`,
    })
  }
  show([])
  return {
    ...store,
    read: store.state,
    place: (kind: 'tree' | 'rock', at: Point) => store.tap(...at, 1, kind),
    fillArea: (points: Point[]) => store.editAreas([], [], [{ points }])[0],
    edits: () =>
      history.map(batch =>
        batch.map(change => ('edit' in change ? `${change.op} ${change.edit.op}` : change.op)),
      ),
    undo: () => show(history.slice(0, -1)),
  }
}

const rock = (lon: number, fields: Partial<RockRecord> = {}): RockRecord => ({
  id: null,
  lon,
  lat: 0,
  diameterM: 2,
  heightM: 1,
  yawDeg: 0,
  source: 'generated',
  ...fields,
})

test('trees are placed, picked and dragged; each is one edit', () => {
  const plants = testPlants({ trees: treeSet({ x: 0, y: 0, height: 10 }) })
  plants.place('tree', [20, 0])
  plants.place('tree', [20, 0])
  plants.tap(0, 0, 1, 'pick')
  expect(plants.drag(5, 5, plants.plantAt(0, 0, 1)!)).toBe(true)
  expect(plants.edits()).toEqual([['tree add'], ['tree species', 'tree move']])
  const [moved] = plants.read().plants
  expect(moved).toMatchObject({ x: 5, y: 5, species: 'Tree_Red_Oak', kept: true })
  plants.undo()
  expect(plants.read().plants).toMatchObject([{ x: 0, y: 0 }])

  plants.tap(20, 0, 1, 'pick')
  plants.drag(30, 0, plants.plantAt(20, 0, 1)!)
  expect(plants.read().plants, 'a new tree').toMatchObject([{ x: 30, own: false, kept: true }])
})

test('a tree is in sight once planted, also where a filter would hide it', () => {
  const plants = testPlants()
  const filter = { species: 'Tree_Red_Oak', source: null }
  plants.set({ filter, species: 'Tree_Red_Oak' })
  plants.place('tree', [0, 0])
  expect(plants.read().tools.filter).toBe(filter)
  plants.set({ species: 'Tree_White_Oak' })
  plants.place('tree', [20, 0])
  expect(plants.read().trees.flatMap(({ x }) => [...x])).toEqual([0, 20])
})

test('no two copies of trees stand in one place, also where a filter hides some', () => {
  const plants = testPlants({ trees: treeSet({ x: 0, y: 0, crown: 5 }) })
  const copy = () => {
    plants.selectIn({ kind: 'box', minX: -1, minY: -1, maxX: 6, maxY: 1 }, 'add')
    plants.duplicate()
  }
  copy()
  plants.set({ filter: { species: null, source: 'canopy' } })
  copy()
  plants.set({ filter: noTreeFilter })
  copy()
  const places = plants.read().trees.flatMap(({ x }) => [...x])
  expect(places.sort((a, b) => a - b)).toEqual([0, 5, 10, 15, 20])
})

test('a tree dragged onto another stands beside it; those dragged along make room', () => {
  const row = [0, 5, 5.5, 10].map(x => ({ x, y: 0 }))
  const plants = testPlants({ trees: treeSet(...row) })
  const places = () => plants.read().trees.flatMap(({ x }) => [...x])
  plants.selectIn({ kind: 'box', minX: -1, minY: -1, maxX: 6, maxY: 1 }, 'add')
  plants.drag(5, 0, plants.plantAt(0, 0, 1)!)
  expect(places()).toEqual([5, 10.5, 11, 10])
})

test('laid stones that are dragged together become rocks of their own; laid wood stays', () => {
  const laid = [rock(0), rock(10, { kind: 'slab', sourceRef: 'wall' }), rock(20, { kind: 'log' })]
  const plants = testPlants({ rocks: laid })
  const all = { kind: 'box', minX: -1, minY: -1, maxX: 30, maxY: 1 } as const
  expect(plants.selectIn(all, 'add')).toBe(3)
  plants.drag(100, 0, plants.plantAt(0, 0, 1)!)
  expect(plants.edits()).toEqual([['rock removeLaid', 'rock add', 'rock removeLaid', 'rock add']])
  const { rocks, plants: picked, tools } = plants.read()
  expect(rocks.map(({ x, rock: { id, kind } }) => [x, id, kind])).toEqual([
    [20, null, 'log'],
    [100, 'new:rock:1', 'boulder'],
    [110, 'new:rock:2', 'slab'],
  ])
  expect(picked).toHaveLength(2)
  expect(tools.error).toBe("Wood laid on the course can't be moved yet")
})

test('Ctrl adds a tree to those that are picked, and takes it off again', () => {
  const plants = testPlants({ trees: treeSet({ x: 0, y: 0 }, { x: 20, y: 0 }) })
  const picked = () => plants.read().plants.map(({ x }) => x)
  plants.tap(0, 0, 1, 'pick')
  plants.tap(20, 0, 1, 'toggle')
  plants.tap(50, 0, 1, 'toggle')
  expect(picked(), 'free ground changes nothing').toEqual([0, 20])
  plants.tap(0, 0, 1, 'toggle')
  expect(picked()).toEqual([20])
})

test('a rock comes before the tree that it is drawn over', () => {
  const plants = testPlants({ trees: treeSet({ x: 0, y: 0, crown: 8 }), rocks: [rock(1)] })
  expect([0, 3].map(x => plants.plantAt(x, 0, 0)?.kind)).toEqual(['rock', 'tree'])
})

test('several picked plants are called by their numbers', () => {
  expect(severalTitle(4158, 1)).toBe('4,158 trees and 1 rock')
})

test('a crown grows with its tree unless it was measured', () => {
  const sizeOf = (source: 'player' | 'lidar') => {
    const plants = testPlants({ trees: treeSet({ x: 0, y: 0, height: 10, crown: 4, source }) })
    plants.tap(0, 0, 1, 'pick')
    plants.resize(15)
    const [tree] = plants.read().plants
    return [tree?.kind === 'tree' && tree.heightM, tree?.d]
  }
  expect([sizeOf('player'), sizeOf('lidar')]).toEqual([
    [15, 6],
    [15, 4],
  ])
  expect([treeHeightStep(3, 1), treeHeightStep(3, -1), treeHeightStep(2.9, 1)]).toEqual([
    0.5, 0.1, 0.1,
  ])
})

const outline = (side: number): Point[] => [
  [0, 0],
  [side, 0],
  [side, side],
  [0, side],
]

test('an area is drawn, spaced and reshaped; one with too many trees is refused whole', () => {
  const plants = testPlants()
  const id = plants.fillArea(outline(5 * tiny))
  const [area] = plants.read().areas
  expect(area!.id).toBe(id)
  expect(plants.read().tools.planted).toBeGreaterThan(40)
  plants.changeArea(area!, { spacingM: 10 })
  plants.changeArea(plants.read().areas[0]!, { spacingM: 10 })
  expect(plants.edits()).toEqual([['tree area'], ['tree area']])

  const [shape] = plants.read().areaShapes
  plants.editAreas([{ ...shape!, points: outline(200 * tiny) }], [])
  expect(plants.edits()).toHaveLength(2)
  expect(plants.read().tools.error).toMatch(
    /^An area of .+ so draw a smaller one or space them wider\.$/,
  )
  plants.editAreas([], [shape!.id])
  expect(plants.read().areas).toEqual([])
})

test('a copy of an area leaves it its trees, whether it is moved away or deleted', () => {
  const plants = testPlants()
  const count = () => plants.read().trees.reduce((sum, { count }) => sum + count, 0)
  plants.fillArea(outline(5 * tiny))
  const planted = count()
  plants.fillArea(outline(5 * tiny))
  expect(count()).toBe(planted)

  const copy = plants.read().areaShapes[1]!
  plants.editAreas([{ ...copy, points: copy.points.map(([x, y]): Point => [x + 3 * tiny, y]) }], [])
  plants.editAreas([{ ...copy, points: copy.points.map(([x, y]): Point => [x + 9 * tiny, y]) }], [])
  expect(count()).toBeGreaterThan(1.9 * planted)
  plants.editAreas([], [copy.id])
  expect(count()).toBeGreaterThan(0.9 * planted)
  plants.editAreas([], [plants.read().areaShapes[0]!.id])
  expect(count()).toBe(0)
})

test('an area that is split keeps its trees, and stays whole where a part is refused', () => {
  const plants = testPlants()
  const count = () => plants.read().trees.reduce((sum, { count }) => sum + count, 0)
  const whole = outline(6 * tiny)
  const id = plants.fillArea(whole)
  const planted = count()
  const shapeId = plants.read().areaShapes[0]!.id
  const parts = (...outlines: Point[][]) => outlines.map(points => ({ points, madeOf: [shapeId] }))
  expect(plants.editAreas([], [shapeId], parts(whole, outline(200 * tiny)))).toEqual([])
  expect(plants.read().areas).toMatchObject([{ id }])

  const { spacingM, mix } = plants.read().areas[0]!
  plants.set({ spacingM: 30, areaMix: [{ species: 'Tree_Red_Oak', weight: 1 }] })
  plants.renameArea(shapeId, 'Spinney')
  const ids = plants.editAreas([], [shapeId], parts(whole.slice(0, 3), whole.toSpliced(1, 1)))
  expect(plants.read().areas).toMatchObject(ids.map(id => ({ id, spacingM, mix })))
  expect(plants.read().areas.map(({ title }) => title)).toEqual(['Spinney', null])
  expect(count()).toBeGreaterThan(0.8 * planted)
  expect(plants.edits()).toHaveLength(3)
})

test('a tree that was moved away outlives an area laid where it stood, and goes with one around it', () => {
  const at = 2 * tiny
  const plants = testPlants({ trees: treeSet({ x: at, y: at, id: '0:0:1:1' }) })
  const isThere = () => plants.read().trees.some(({ ids }) => ids.includes('0:0:1:1'))
  plants.tap(at, at, 1, 'pick')
  plants.drag(at + 20 * tiny, at, plants.plantAt(at, at, 1)!)
  plants.fillArea(outline(5 * tiny))
  expect(isThere()).toBe(true)
  plants.fillArea(outline(5 * tiny).map(([x, y]): Point => [x + 20 * tiny, y]))
  expect(isThere()).toBe(false)
})

test('a spacing set back to the stored one sticks, also after a reshaping', () => {
  const stored: TreeArea = {
    id: 'a',
    polygons: [[[...outline(5 * tiny), [0, 0]]]],
    spacingM: null,
    measuredSpacingM: 7,
    mix: null,
    source: 'player',
    title: null,
  }
  const plants = testPlants({ areas: [stored] })
  const space = (spacingM: number) => plants.changeArea(plants.read().areas[0]!, { spacingM })
  space(10)
  space(7)
  expect(plants.edits(), 'nothing is left of it').toEqual([])

  space(10)
  const [shape] = plants.read().areaShapes
  plants.editAreas([{ ...shape!, points: outline(6 * tiny) }], [])
  space(7)
  expect(plants.read().areas[0]!.spacingM).toBe(7)
  expect(plants.read().areaShapes[0]!.points[1]![0]).toBeCloseTo(6 * tiny)
})

test('a rock is not laid where the course would not show it', () => {
  const [lon, lat] = toLonLat(10, 10)
  const rockBox = { minLon: lon - tiny, maxLon: lon + tiny, minLat: lat - tiny, maxLat: lat + tiny }
  const plants = testPlants({ rockBox })
  plants.place('rock', [10, 10])
  plants.place('rock', [500, 10])
  expect(plants.edits()).toEqual([['rock add']])
  expect(plants.read().tools.error).toContain('outside')
})

import { expect, test } from 'vitest'
import type { TreeChange, TreeEdit } from '../../../../course/draft/changes/draft-change'
import { applyTreeEditsToTiles } from '../../../../course/draft/plants/tree-tile-edits'
import type { Ring } from '../../../../course/geometry/point'
import { CanopyCoverageRaster } from '../drawn/canopy-coverage-raster'
import { thinPoints, treeThinningStep } from '../drawn/thin-points'
import {
  assignTreeSpecies,
  countSpeciesAndSources,
  filterTreeSets,
  speciesOfSet,
} from '../species/shown-species'
import { foldTreeAreaOps, treeAreaNames, treeAreaShapes } from './drawn-tree-areas'
import { pickTreeAt, treeSetFromTiles } from './tree-set'
import { toCanvas, treeSet } from './tree-set.fixture'
import { treeSetEditor } from './tree-set-edits'

const edits = (...given: TreeEdit[]): TreeChange[] => given.map(edit => ({ op: 'tree', edit }))
const square = (x: number, y: number, side: number): Ring => [
  [x, -y],
  [x + side, -y],
  [x + side, -y - side],
  [x, -y - side],
  [x, -y],
]
const oak = 'Tree_Red_Oak'
const pine = 'Tree_Loblolly_Pine'

test('edits change the sets that they reach, and leave the others as they are', () => {
  const near = treeSet({ x: 1, y: 1 }, { x: 2, y: 2, crown: 6, height: 9 }, { x: 3, y: 3 })
  const far = { ...treeSet({ x: 900, y: 900 }), tiles: new Set(['9:9']) }
  const edit = treeSetEditor()
  const first = edits(
    { op: 'remove', id: '0:0:1:1' },
    { op: 'size', id: '0:0:2:2', heightM: 12, crownM: null },
    { op: 'move', id: '0:0:2:2', lon: 5, lat: -6 },
    { op: 'species', id: '0:0:3:3', species: oak, fromMix: true },
  )
  const [edited, same] = edit([near, far], first, toCanvas)
  expect(same).toBe(far)
  expect(edited).toMatchObject({ count: 2, ids: ['0:0:2:2', '0:0:3:3'], species: [null, oak] })
  expect([edited!.x[0], edited!.y[0], edited!.height[0], edited!.crown[0]]).toEqual([5, 6, 12, 6])
  expect([...edited!.mixPick!]).toEqual([0, 1])

  const later = [...first, ...edits({ op: 'add', ref: 'new:tree:1', tree: { lon: 50, lat: 0 } })]
  const [still, , added] = edit([near, far], later, toCanvas)
  expect(still, 'a set that only earlier edits changed').toBe(edited)
  expect(added).toMatchObject({ count: 1, ids: ['new:tree:1'] })
  expect(edit([near, far], first, toCanvas)[0], 'after undo').toBe(edited)
  expect(edit([near, far], [], toCanvas)).toEqual([near, far])
})

test('an area lays trees of its own mix in place of those that stood there', () => {
  const polygons = [[square(0, 0, 30)]]
  const mix = [{ species: pine, weight: 1 }]
  const sets = [treeSet({ x: 5, y: 5 }, { x: 40, y: 5 })]
  const [kept, laid] = treeSetEditor()(
    sets,
    edits(
      { op: 'add', ref: 'new:tree:1', tree: { lon: 6, lat: -6 } },
      { op: 'area', ref: 'new:tree:2', areaId: null, polygons, spacingM: 1e6, mix },
    ),
    toCanvas,
  )
  expect(kept!.ids).toEqual(['0:0:5:40'])
  expect(new Set(laid!.species)).toEqual(new Set([pine]))
  expect(laid!.ids.every(id => id.startsWith('area:new:tree:2:1:'))).toBe(true)
})

test('trees show their own species, else what the mix gives them', () => {
  const mix = [{ species: oak, weight: 1 }]
  const set = treeSet(
    { x: 1, y: 1 },
    { x: 2, y: 2, species: pine },
    { x: 3, y: 3, species: pine, mixPick: true },
    { x: 4, y: 4, species: oak, mixPick: true, source: 'lidar' },
  )
  expect([0, 1, 2, 3].map(index => assignTreeSpecies(set, index, mix))).toEqual([
    { species: oak, assigned: oak, own: false, kept: false },
    { species: pine, assigned: oak, own: true, kept: false },
    { species: oak, assigned: oak, own: false, kept: false },
    { species: oak, assigned: oak, own: false, kept: true },
  ])
  expect(countSpeciesAndSources([set], mix)).toEqual({
    species: [
      { name: oak, count: 3 },
      { name: pine, count: 1 },
    ],
    sources: [
      { name: 'canopy', count: 3 },
      { name: 'lidar', count: 1 },
    ],
  })
  const [lidar] = filterTreeSets([set], { species: oak, source: 'lidar' }, mix)
  expect(lidar!.ids).toEqual(['0:0:4:4'])
})

test('a planted tree is of the type that it will have on the course', () => {
  const mix = [oak, pine].map(species => ({ species, weight: 1 }))
  const planted = edits(
    ...Array.from({ length: 20 }, (_, index): TreeEdit => {
      return { op: 'add', ref: `new:tree:${index}`, tree: { lon: 9 + index * 1e-5, lat: 49 } }
    }),
  )
  const drafted = treeSetEditor()([], planted, toCanvas).flatMap(set => speciesOfSet(set, mix))
  const stored = treeSetFromTiles(applyTreeEditsToTiles([], planted)!, toCanvas)
  expect(drafted).toEqual(speciesOfSet(stored, mix))
  expect(new Set(drafted)).toEqual(new Set([oak, pine]))
})

test('the nearest tree under the pointer is picked, a wide crown also from afar', () => {
  const set = treeSet({ x: 0, y: 0, crown: 20 }, { x: 12, y: 0 })
  expect(pickTreeAt([set], 9, 0, 1)?.index).toBe(0)
  expect(pickTreeAt([set], 11, 0, 1)?.index).toBe(1)
  expect(pickTreeAt([set], 15, 0, 1)).toBeNull()
})

test('thinned points stay the same ones wherever the view lies', () => {
  expect([4, 3.99, 1.5, 0.5, 0].map(treeThinningStep)).toEqual([0, 2, 4, 8, 0])
  const set = treeSet(
    ...Array.from({ length: 400 }, (_, index) => ({ x: index % 20, y: Math.floor(index / 20) })),
  )
  const inView = (minX: number) => thinPoints(set, { minX, minY: 0, maxX: 19.5, maxY: 19.5 }, 4)
  expect(inView(0)).toHaveLength(25)
  const shifted = inView(9)
  expect(inView(0).filter(index => set.x[index]! >= 8)).toEqual(shifted)
})

test('cover that is taken away leaves exactly what was there', () => {
  const coverage = new CanopyCoverageRaster(0, 0, 20)
  const [thick, thin] = [treeSet({ x: 3, y: 3, crown: 8 }), treeSet({ x: 3, y: 3, crown: 1 })]
  expect(coverage.sync([thin])).toEqual({ x0: 1, y0: 1, x1: 1, y1: 1 })
  const before = coverage.rgba.slice()
  coverage.sync([thin, thick])
  expect(coverage.rgba[4 * 11 + 3]).toBe(200)
  coverage.sync([thin])
  expect(coverage.rgba).toEqual(before)
  expect(coverage.sync([thin])).toBeNull()
})

test('areas follow their edits, and each polygon keeps its number', () => {
  const area = {
    id: 'a',
    polygons: [[], [square(0, 0, 5)]],
    spacingM: 5,
    measuredSpacingM: null,
    mix: null,
    source: 'osm',
    title: null,
  }
  const [named, ...none] = foldTreeAreaOps(
    [area],
    [
      { op: 'area', areaId: null, spacingM: 3, mix: null },
      { op: 'areaTitle', areaId: 'gone', title: 'No' },
      { op: 'areaTitle', areaId: 'a', title: 'Copse' },
    ],
  )
  expect([named?.title, none]).toEqual(['Copse', []])
  const { id: areaId, polygons: was } = area
  const [back] = foldTreeAreaOps([], [{ op: 'area', areaId, was, spacingM: 3, mix: null }])
  expect(back).toMatchObject({ id: 'a', polygons: was, spacingM: 3 })
  expect(treeAreaShapes([area], toCanvas, 'layer')).toMatchObject([
    { id: 'tree-area:a:1', name: 'Tree area 2', points: { length: 4 } },
  ])
  const areas = [
    { ...area, polygons: [[square(0, 0, 5)], [square(9, 0, 5)]] },
    { ...area, id: 'b' },
  ]
  const names = treeAreaNames(areas, treeAreaShapes(areas, toCanvas, 'layer'))
  expect(names.get('tree-area:b:1')).toBe('Tree area 3')
})

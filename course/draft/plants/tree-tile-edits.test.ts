import { expect, test } from 'vitest'
import { treeSpeciesIds } from '../../catalogs/trees/tree-numbers'
import { metresPerLonDegree } from '../../geometry/degree-length'
import type { LatLon } from '../../geometry/point'
import { type PlacedTree, packTree, treeFlags, unpackTree } from '../../sources/trees/placed-tree'
import {
  treeId,
  treeLonLat,
  treeTileBounds,
  treeTilePosition,
} from '../../sources/trees/tree-tile-grid'
import { type TreeTileRow, treesOfRow, withTrees } from '../../sources/trees/tree-tile-row'
import type { TreeChange, TreeEdit } from '../changes/draft-change'
import { applyRockEdits, rockKey } from './rock-edits'
import {
  applyTreeEditsToTiles,
  mixSpeciesAfterEdits,
  treeCountAfterEdits,
  treeLookupAfterEdits,
} from './tree-tile-edits'

const tree = (lon: number, lat: number, fields: Partial<PlacedTree> = {}): PlacedTree => ({
  lon,
  lat,
  heightM: 10,
  crownM: 4,
  group: null,
  leafType: null,
  leafCycle: null,
  taxon: null,
  species: null,
  source: 'canopy',
  edited: false,
  removed: false,
  sizeFromCanopy: false,
  broadleafForm: false,
  osm: null,
  ...fields,
})

function tilesOf(...trees: PlacedTree[]): TreeTileRow[] {
  const rows = new Map<string, TreeTileRow>()
  for (const { tile, packed } of trees.map(packTree)) {
    const key = `${tile.y}:${tile.x}`
    const row = rows.get(key) ?? {
      tileY: tile.y,
      tileX: tile.x,
      trees: new Uint8Array(),
      osmIds: [],
    }
    const others = row.trees.length > 0 ? treesOfRow(row) : []
    rows.set(key, withTrees(row, [...others, packed]))
  }
  return [...rows.values()]
}

const edits = (...given: TreeEdit[]): TreeChange[] => given.map(edit => ({ op: 'tree', edit }))
const standing = (rows: readonly TreeTileRow[]) =>
  rows.flatMap(row => treesOfRow(row).map(one => unpackTree({ y: row.tileY, x: row.tileX }, one)))
const idAt = (lon: number, lat: number) => {
  const { tile, ...step } = treeTilePosition(lon, lat)
  return treeId(tile, step)
}
/** Trees stand on the steps of their tile. */
const onStep = ({ lon, lat }: LatLon) => {
  const { tile, xq, yq } = treeTilePosition(lon, lat)
  return treeLonLat(tile, xq, yq)
}

const [a, b, far] = [
  [8.9, 49.1],
  [8.9001, 49.1],
  [8.95, 49.15],
] as const

test('trees are moved across tiles, restyled, removed and added; other tiles stay as they are', () => {
  const rows = tilesOf(tree(...a), tree(...b), tree(...far))
  const oak = treeSpeciesIds[3]!
  const renames = new Map<string, string>()
  const edited = applyTreeEditsToTiles(
    rows,
    edits(
      { op: 'species', id: idAt(...a), species: oak, fromMix: true },
      { op: 'move', id: idAt(...a), lon: 8.92, lat: 49.12 },
      { op: 'remove', id: idAt(...b) },
      {
        op: 'add',
        ref: 'new:tree:1',
        tree: { lon: 8.9002, lat: 49.1, heightM: 7, species: 'None' },
      },
    ),
    null,
    renames,
  )!
  expect(edited).toContain(rows.at(-1))
  const trees = standing(edited)
  expect(trees).toHaveLength(3)
  const moved = trees.find(({ species }) => species === oak)!
  expect(moved).toMatchObject({ ...onStep({ lon: 8.92, lat: 49.12 }), edited: true })
  const record = edited.flatMap(treesOfRow).find(({ species }) => species > 0)!
  expect(record.flags & treeFlags.SPECIES_FROM_MIX).toBeTruthy()
  expect(trees.find(({ source }) => source === 'player')).toMatchObject({
    heightM: 7,
    species: null,
  })
  expect([...renames]).toEqual([
    [idAt(8.92, 49.12), idAt(...a)],
    [idAt(8.9002, 49.1), 'new:tree:1'],
  ])
  expect(applyTreeEditsToTiles(rows, [])).toBe(null)
})

test('the count has the trees of a drawn area, and not those it replaces or that were deleted', () => {
  const rows = tilesOf(tree(...a), tree(...b), tree(...far), tree(8.96, 49.15, { removed: true }))
  const [west, east, south, north] = [8.8999, 8.9004, 49.0999, 49.1002]
  const outline = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
  ] as [number, number][]
  const area: TreeEdit = {
    op: 'area',
    areaId: null,
    polygons: [[outline]],
    spacingM: 7,
    mix: null,
  }
  const laid = standing(applyTreeEditsToTiles([], edits(area))!).length
  expect(laid).toBeGreaterThan(10)
  const at = onStep({ lon: far[0], lat: far[1] })
  expect(treeCountAfterEdits(rows, [])).toBe(3)
  expect(treeCountAfterEdits(rows, edits(area))).toBe(laid + 1)
  expect(treeCountAfterEdits(rows, edits({ op: 'removeTraced', ...at, source: 'canopy' }))).toBe(2)
})

test('a shift of the canopy takes its trees along, save for those that somebody edited', () => {
  const rows = tilesOf(tree(...a), tree(...b, { edited: true }), tree(...far, { source: 'lidar' }))
  const changes = edits({ op: 'size', id: idAt(...far), heightM: 3, crownM: null })
  const [first, ...others] = standing(
    applyTreeEditsToTiles(rows, changes, { east: 0, north: 20 })!,
  ).sort((one, other) => one.lon - other.lon)
  expect((first!.lat - a[1]) * 110_574).toBeCloseTo(20, 0)
  expect(first!.edited).toBe(false)
  expect(others.map(({ lat }) => lat)).toEqual(
    [b, far].map(([lon, lat]) => onStep({ lon, lat }).lat),
  )
  expect(others[1]).toMatchObject({ heightM: 3, crownM: 4 })
})

test("the game's trees are found where the draft has them", () => {
  const rows = tilesOf(tree(...a), tree(...b))
  const { at, has } = treeLookupAfterEdits(
    rows,
    edits(
      { op: 'move', id: idAt(...a), lon: 8.91, lat: 49.1 },
      { op: 'remove', id: idAt(...b) },
      { op: 'add', ref: 'new:tree:1', tree: { lon: 8.93, lat: 49.1 } },
    ),
  )
  expect(at(8.91, 49.100001)).toBe(idAt(...a))
  expect([at(...a), at(...b), has(idAt(...b))]).toEqual([null, null, false])
  expect(at(8.93, 49.1)).toBe('new:tree:1')
})

test('the nearest standing tree is found within reach, across tiles too', () => {
  const { minLon, minLat } = treeTileBounds(treeTilePosition(10, 60).tile)
  const east = (metres: number) =>
    [minLon + metres / metresPerLonDegree(minLat), minLat + 1e-5] as const
  const rows = tilesOf(tree(...east(-1)), tree(...east(2)), tree(...east(0.1), { removed: true }))
  expect(rows).toHaveLength(2)
  const { at } = treeLookupAfterEdits(rows, [])
  const [west, other] = [idAt(...east(-1)), idAt(...east(2))]
  expect([0.3, 0.7, 3.45, 3.6].map(metres => at(...east(metres)))).toEqual([
    west,
    other,
    other,
    null,
  ])
  const unreadable = { ...rows[1]!, trees: new Uint8Array([7]) }
  expect(treeLookupAfterEdits([unreadable], []).at(minLon, minLat)).toBeNull()
})

test('the mix gives a type to the trees that have none of their own in the draft', () => {
  const [oak, yucca] = ['Tree_Red_Oak', 'Tree_Yucca']
  const rows = tilesOf(tree(...a), tree(...b, { species: yucca }))
  const mixGives = (id: string, ...given: TreeEdit[]) =>
    mixSpeciesAfterEdits(rows, edits(...given), null, [{ species: oak, weight: 1 }], null)(id)
  const type = (id: string, species: string | null): TreeEdit => ({ op: 'species', id, species })
  const [bare, own] = [idAt(...a), idAt(...b)]
  expect([mixGives(bare), mixGives(own)]).toEqual([oak, null])
  expect(mixGives(bare, type(bare, yucca))).toBeNull()
  expect(mixGives(own, type(own, null))).toBe(oak)
  const planted: TreeEdit = { op: 'add', ref: 'new:tree:1', tree: { lon: far[0], lat: far[1] } }
  expect(mixGives('new:tree:1', planted)).toBe(oak)
})

test('rocks, with and without an id', () => {
  const size = { diameterM: 2, heightM: 1, yawDeg: 0 }
  const laid = { ...size, id: null, lon: 1, lat: 2, source: 'osm' }
  const stored = { ...laid, id: 'r', lon: 3 }
  const [moved, added] = applyRockEdits(
    [laid, stored],
    [
      { op: 'rock', edit: { op: 'removeLaid', sourceRef: '', lon: 1, lat: 2, ...size } },
      { op: 'rock', edit: { op: 'move', id: 'r', lon: 5, lat: 6 } },
      { op: 'rock', edit: { op: 'add', ref: 'new:rock:1', lon: 1, lat: 3, ...size } },
      { op: 'rock', edit: { op: 'size', id: 'new:rock:1', diameterM: 4, heightM: 2 } },
    ],
  )
  expect(moved).toMatchObject({ id: 'r', lon: 5, lat: 6 })
  expect(added).toMatchObject({ id: 'new:rock:1', kind: 'boulder', diameterM: 4 })
  expect(rockKey(laid)).toBe('laid::1.0000000,2.0000000')
})

test('a tree that was moved away outlives an area laid where it stood', () => {
  const [lon, lat] = [8.9, 49.1]
  const around = [
    [lon - 1e-4, lat - 1e-4],
    [lon + 1e-4, lat - 1e-4],
    [lon, lat + 1e-4],
  ] satisfies [number, number][]
  const area: TreeEdit = { op: 'area', areaId: null, polygons: [[around]], spacingM: 50, mix: null }
  const moved: TreeEdit = { op: 'move', id: idAt(lon, lat), lon: lon + 0.01, lat }
  const heights = (...given: TreeEdit[]) =>
    standing(applyTreeEditsToTiles(tilesOf(tree(lon, lat)), edits(...given))!).map(
      ({ heightM }) => heightM,
    )
  expect(heights(area)).not.toContain(10)
  expect(heights(moved, area)).toContain(10)
})

/*
 * Checks that the two ways to a tree's mix species agree, and that the bundle's bytes lie where
 * expected. Rows are built from a few tree records in one home tile and go through
 * stampMixSpecies, which rewrites rows, and treeSpeciesForId, which answers for a single id. The
 * bundle test then reads the output of writeTreeBundle back at fixed offsets.
 */
import { expect, test } from 'vitest'
import { speciesIdOf, speciesNumberOf, treeSpeciesIds } from '../../catalogs/trees/tree-numbers'
import { treeFlags } from './placed-tree'
import { writeTreeBundle } from './tree-bundle'
import { stampMixSpecies, treeSpeciesForId } from './tree-lookups'
import { testRecord } from './tree-record.fixture'
import type { TreeRecord } from './tree-tile-codec'
import { treeId, treeTileBounds, treeTilePosition } from './tree-tile-grid'
import { treesOfRow, withTrees, withTreeTileAffines } from './tree-tile-row'

const home = treeTilePosition(10, 60).tile
/**
 * The projection is the identity, so canvas points equal longitude and latitude. That lets one
 * turf test serve both functions, which otherwise expect different coordinates.
 */
const rowOf = (trees: TreeRecord[], tile = home) =>
  withTreeTileAffines(
    [withTrees({ tileY: tile.y, tileX: tile.x, trees: new Uint8Array(), osmIds: [] }, trees)],
    (lon, lat) => [lon, lat],
  )[0]!
/**
 * Trees differ by xq alone, which keeps their ids distinct within the tile.
 */
const record = (xq: number, changes: Partial<TreeRecord> = {}) =>
  testRecord({ xq, yq: 5, ...changes })

const oak = speciesNumberOf('Tree_Red_Oak')
const yucca = speciesNumberOf('Tree_Yucca')
const fromMix = treeFlags.SPECIES_FROM_MIX
/**
 * One tree for each case: no species, a species of its own, a mix species still in the mix, a mix
 * species no longer in it, and a removed tree.
 */
const trees = {
  bare: record(1),
  own: record(2, { species: yucca }),
  held: record(3, { species: oak, flags: fromMix }),
  dropped: record(4, { species: yucca, flags: fromMix }),
  removed: record(5, { flags: treeFlags.REMOVED }),
}
const mix = [{ species: 'Tree_Red_Oak', weight: 1 }]

test('the mix gives a species to trees that have none or lost it', () => {
  const row = rowOf(Object.values(trees))
  const [stamped] = stampMixSpecies([row], mix, null)
  expect(treesOfRow(stamped!)).toEqual([
    { ...trees.bare, species: oak },
    trees.own,
    trees.held,
    { ...trees.dropped, species: oak },
    trees.removed,
  ])
  // A second pass finds nothing to change and must hand back the very same row object, not a copy.
  expect(stampMixSpecies([stamped!], mix, null)[0]).toBe(stamped)

  // The lookup answers null for a tree with its own species and for a removed one, where stamping
  // leaves the record as it is.
  const shown = (tree: TreeRecord) => treeSpeciesForId([row], treeId(home, tree), mix, null)
  expect(Object.values(trees).map(shown)).toEqual([
    'Tree_Red_Oak',
    null,
    'Tree_Red_Oak',
    'Tree_Red_Oak',
    null,
  ])
  expect(treeSpeciesForId([row], '1:2:3:4', mix, null)).toBeNull()
  expect(
    treeSpeciesForId(
      [{ ...row, trees: new Uint8Array() }],
      `${treeId(home, trees.bare)}`,
      mix,
      null,
    ),
  ).toBeNull()
})

test('stamped trees are those that the lookup shows, on turf and off it', () => {
  const desert = ['Tree_Saguaro', 'Tree_Mesquite', 'Tree_Yucca'].map(species => ({
    species,
    weight: 1,
  }))
  // Positions run from xq 0 to 15600, spreading the trees over both halves of the tile.
  const row = rowOf(Array.from({ length: 40 }, (_, index) => record(index * 400)))
  const { minLon, maxLon } = treeTileBounds(home)
  // The western half of the tile counts as turf; the trees below xq 8000 lie there and must all
  // become mesquite.
  const onTurf = ([lon]: readonly [number, number]) => lon < (minLon + maxLon) / 2
  const stamped = treesOfRow(stampMixSpecies([row], desert, onTurf)[0]!)
  for (const tree of stamped) {
    const species = speciesIdOf(tree.species)
    expect(treeSpeciesForId([row], treeId(home, tree), desert, onTurf)).toBe(species)
    if (tree.xq < 8000) expect(species).toBe('Tree_Mesquite')
  }
  expect(new Set(stamped.map(tree => tree.species)).size).toBe(3)
})

test('the bundle is laid out as the game reads it', () => {
  // A rename to the same id is dropped, so this bundle is only the header and species list, and
  // its length marks where tiles begin in the next one.
  const head = writeTreeBundle([], new Map([['same', 'same']]))
  const view = new DataView(head.buffer)
  expect(new TextDecoder().decode(head.slice(0, 4))).toBe('TGTR')
  expect([4, 8, 12].map(offset => view.getUint32(offset, true))).toEqual([4, 0, 89])
  // The header takes 16 bytes: four letters and three 32-bit numbers. Each species adds a 2-byte
  // length and its letters.
  expect(head).toHaveLength(16 + treeSpeciesIds.reduce((sum, id) => sum + 2 + id.length, 0))

  const osmTree = record(1, { source: 0, osmId: 42, osmTaxon: 'Ål' })
  const untitled = record(2, { source: 0, osmId: 43, osmTaxon: null })
  const row = rowOf([osmTree, untitled])
  const bundle = writeTreeBundle([row], new Map([['a', 'b']]))
  const tile = new DataView(bundle.buffer, head.length)
  expect([tile.getInt32(0, true), tile.getInt32(4, true)]).toEqual([home.y, home.x])
  expect(row.affine.map((_, index) => tile.getFloat64(8 + 8 * index, true))).toEqual(row.affine)
  // Two 4-byte tile numbers and six 8-byte affine values put the tree length at 56 and the trees
  // at 60.
  const size = tile.getUint32(56, true)
  expect(bundle.slice(head.length + 60, head.length + 60 + size)).toEqual(row.trees)
  const rest = String.fromCharCode(...bundle.slice(head.length + 60 + size))
  // "Ål" has the length 3 because Å takes two bytes in UTF-8; the missing taxon shows as a bare
  // zero length.
  expect(rest).toBe(
    '\x02\0\0\0\x02\x0042\x03\0Ã\x85l\x02\x0043\0\0' + 'TRID\x01\0\0\0\x01\0a\x01\0b',
  )
})

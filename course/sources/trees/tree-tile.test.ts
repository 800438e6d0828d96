/*
 * Checks the tree tile codec, the grid and the rows built on them, partly with random input and
 * partly with tiles set byte by byte. Records go through the encoder and back through the decoder,
 * and damaged bytes must end in an error that names the trouble. Positions go from degrees to a
 * tile and step and back to the step's centre. The later tests pack and unpack a whole placed
 * tree, then crop rows that have been given a place on the canvas.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { type PlacedTree, packTree, toDecimetres, treeFlags, unpackTree } from './placed-tree'
import { testRecord as record } from './tree-record.fixture'
import { decodeTreeTile, encodeTreeTile, type TreeRecord } from './tree-tile-codec'
import { treeLonLat, treeTileBounds, treeTileColumns, treeTilePosition } from './tree-tile-grid'
import {
  cropTreeTiles,
  treeCanvasPosition,
  treesOfRow,
  withTrees,
  withTreeTileAffines,
} from './tree-tile-row'

const upTo = (max: number) => fc.integer({ min: 0, max })
/**
 * The OSM fields are kept only where the source is 0, because the decoder returns them only there
 * and a stray id would spoil the comparison. By code units the taxa sort as Quercus, acer, Ålder,
 * which is not their alphabetical order.
 */
const anyRecord = fc
  .record({
    xq: upTo(16383),
    yq: upTo(16383),
    heightDm: upTo(65535),
    crownDm: upTo(65535),
    group: upTo(255),
    leaf: upTo(3),
    cycle: upTo(4),
    source: upTo(7),
    species: upTo(65535),
    flags: upTo(63),
    osmId: fc.integer({ min: 1, max: Number.MAX_SAFE_INTEGER }),
    osmTaxon: fc.option(fc.constantFrom('Quercus', 'Ålder', 'acer')),
  })
  .map(({ osmId, osmTaxon, ...tree }) => (tree.source === 0 ? { ...tree, osmId, osmTaxon } : tree))

test('a tile holds its trees to the bit, whatever their order', () => {
  fc.assert(
    fc.property(fc.array(anyRecord, { maxLength: 30 }), trees => {
      const tile = encodeTreeTile(trees)
      const decoded = decodeTreeTile(tile.bytes, tile.osmIds.map(String), tile.osmTaxa)
      expect(decoded).toHaveLength(trees.length)
      expect(decoded).toEqual(expect.arrayContaining(trees))
      expect(encodeTreeTile([...trees].reverse())).toEqual(tile)
      expect(encodeTreeTile(decoded)).toEqual(tile)
    }),
  )
})

test('the bytes are those of format 2', () => {
  expect([...encodeTreeTile([]).bytes]).toEqual([2, ...Array(34).fill(0)])
  const { bytes } = encodeTreeTile([
    record({ xq: 3, heightDm: 300 }),
    record({ xq: 1, heightDm: 305 }),
  ])
  // xq takes two bits and heightDm three; the other fields do not vary.
  expect([...bytes.slice(0, 14)]).toEqual([2, 2, 0, 0, 0, 1, 0, 2, 0, 0, 0, 44, 1, 3])
  // The tree with xq 1 is stored first: 1 - 1 = 0 in bits 0 and 1, then 305 - 300 = 5 in bits 2 to
  // 4. The other puts 3 - 1 = 2 in bits 5 and 6, so the byte is 20 + 64 = 84, and its height of 0
  // runs over into the last byte.
  expect([...bytes.slice(35)]).toEqual([0b00_10_101_00 & 0xff, 0])
})

test('format 1 has no species', () => {
  const bytes = new Uint8Array(33)
  bytes.set([1, 2])
  bytes.set([7, 0, 1], 5)
  // Source is the eighth field. A minimum of 4 with no bits gives both trees source 4, so no OSM
  // ids are needed.
  bytes.set([4, 0, 0], 5 + 3 * 7)
  bytes[32] = 0b10
  expect(decodeTreeTile(bytes)).toEqual([record({ xq: 7 }), record({ xq: 8 })])
})

test.each<[Partial<TreeRecord>, string]>([
  [{ heightDm: 65536 }, 'tree heightDm 65536 is outside 0..65535'],
  [{ xq: 16384 }, 'tree xq 16384 is outside 0..16383'],
  [{ yq: 1.5 }, 'tree yq 1.5 is outside 0..16383'],
  [{ flags: -1 }, 'tree flags -1 is outside 0..63'],
  [{ source: 0 }, 'an osm tree with no OSM id'],
  [{ source: 0, osmId: 2 ** 53 }, 'an osm tree with no OSM id'],
])('a tree with %o is refused', (changes, message) => {
  expect(() => encodeTreeTile([record(), record(changes)])).toThrow(message)
})

test('broken tiles are refused by name', () => {
  const osmTile = (count: number) =>
    encodeTreeTile(Array.from({ length: count }, () => record({ source: 0, osmId: 5 }))).bytes
  const crowd = encodeTreeTile([]).bytes
  // With every width 0 the trees need no bytes, so the length cannot contradict the count and only
  // the bound of 65536 trees refuses it.
  crowd.fill(255, 1, 5)
  const cut = encodeTreeTile([record(), record({ xq: 9 })]).bytes.slice(0, -1)
  const wide = encodeTreeTile([record()]).bytes
  const wideTile = new Uint8Array(200)
  wideTile.set(wide)
  // Byte 7 is the width of xq. One tree of 200 bits needs 25 bytes, and 35 + 25 fits into 200, so
  // the tile passes the length check and reaches the width check.
  wideTile[7] = 200
  const cases: [() => unknown, string][] = [
    [() => decodeTreeTile(new Uint8Array()), 'a tree tile of 0 bytes has no header'],
    [() => decodeTreeTile(new Uint8Array([3])), 'tree tile format 3 is not 1 or 2'],
    [() => decodeTreeTile(new Uint8Array(34).fill(2, 0, 1)), 'of 34 bytes has no header'],
    [() => decodeTreeTile(cut), 'a tree tile of 2 trees is cut short'],
    // 35 bytes that ask for four billion trees.
    [() => decodeTreeTile(crowd), 'a tree tile of 4294967295 trees is cut short'],
    [() => decodeTreeTile(wideTile), 'a tree tile has 200 bits for xq'],
    [() => decodeTreeTile(osmTile(2), ['5']), 'a tree tile has more osm trees than OSM ids'],
    [() => decodeTreeTile(osmTile(1), ['5', '6']), 'a tree tile has 2 OSM ids for 1 osm trees'],
    [() => decodeTreeTile(osmTile(1), ['5'], []), 'a tree tile has 0 OSM taxa for 1 osm trees'],
  ]
  for (const [decode, message] of cases) expect(decode).toThrow(message)
})

test('any bytes either fail or read as trees that can be written again', () => {
  const header = fc.uint8Array({ minLength: 0, maxLength: 120 })
  fc.assert(
    fc.property(header, fc.constantFrom(1, 2), fc.boolean(), (bytes, format, few) => {
      if (bytes.length > 0) bytes[0] = format
      // Clears the upper three bytes of the count, which leaves at most 255 trees. An unrestricted
      // random count is mostly far too large for 120 bytes and would fail before a tree is read.
      if (few) bytes.fill(0, 2, 5)
      let trees: TreeRecord[]
      try {
        trees = decodeTreeTile(bytes, [])
      } catch (error) {
        // The codec's own messages mention a tree; a RangeError from reading past the end would
        // not.
        expect(String(error)).toMatch(/tree/)
        return
      }
      expect(() => encodeTreeTile(trees)).not.toThrow()
    }),
  )
})

test('tiles cover the globe', () => {
  expect(treeTileColumns(0)).toBe(432000)
  expect(treeTilePosition(180, 10.5).tile).toEqual({ y: 12600, x: 0 })
  // 90 * 1200 = 108000 is one past the last row, so the pole goes to the top step of row 107999.
  expect(treeTilePosition(0, 90)).toMatchObject({ tile: { y: 107999 }, yq: 16383 })
  expect(treeTilePosition(0, 1 / 1200)).toMatchObject({ tile: { y: 1 }, yq: 0 })
  fc.assert(
    fc.property(
      fc.double({ min: -180, max: 180, noNaN: true }),
      fc.double({ min: -89.9, max: 89.9, noNaN: true }),
      (lon, lat) => {
        const { tile, xq, yq } = treeTilePosition(lon, lat)
        const { minLon, maxLon, minLat, maxLat } = treeTileBounds(tile)
        const centre = treeLonLat(tile, xq, yq)
        // A longitude of 180 can come back near -180, almost 360 apart by subtraction, so the
        // shorter way round is compared.
        const turned = Math.abs(centre.lon - lon) % 360
        // Half a step is 1/32768 of the tile; dividing by 32767 leaves a little room for rounding.
        expect(Math.min(turned, 360 - turned)).toBeLessThanOrEqual((maxLon - minLon) / 32767)
        expect(Math.abs(centre.lat - lat)).toBeLessThanOrEqual((maxLat - minLat) / 32767)
      },
    ),
  )
})

const oak: PlacedTree = {
  lon: 10.01,
  lat: 47.02,
  heightM: 12.34,
  crownM: null,
  group: 'oak',
  leafType: 'broadleaved',
  leafCycle: 'deciduous',
  taxon: 'Quercus robur',
  species: 'Tree_English_Oak',
  source: 'osm',
  edited: true,
  removed: false,
  sizeFromCanopy: true,
  broadleafForm: true,
  osm: { type: 'way', id: 77 },
}

test('a placed tree comes back from its record, on the nearest step', () => {
  const { tile, packed } = packTree(oak)
  const { id, lon, lat, ...rest } = unpackTree(tile, packed)
  const { lon: _, lat: __, ...expected } = oak
  expect(rest).toEqual({ ...expected, heightM: 12.3 })
  expect(id).toBe(`${tile.y}:${tile.x}:${packed.yq}:${packed.xq}`)
  expect([lon, lat]).toEqual([expect.closeTo(10.01, 6), expect.closeTo(47.02, 6)])
  expect(unpackTree(tile, { ...packed, source: 6 }).source).toBe('generated')
  // One centimetre becomes 1, not 0, since 0 means unknown; 10000 m is held at the greatest value
  // the field can store.
  expect([0.01, 0, -3, Number.NaN, 10000].map(toDecimetres)).toEqual([1, 0, 0, 0, 65535])
})

// The source osm and an OSM element must come together: either one without the other is refused
// with the same message.
test.each<[Partial<PlacedTree>, string]>([
  [{ species: 'Tree_Unknown' }, 'no species Tree_Unknown'],
  [{ osm: null }, 'an OSM tree needs its OSM element'],
  [{ source: 'canopy' }, 'an OSM tree needs its OSM element'],
  [{ source: 'moon' as never }, 'unknown tree source moon'],
])('a tree with %o cannot be packed', (changes, message) => {
  expect(() => packTree({ ...oak, ...changes })).toThrow(message)
})

test('a crop keeps the trees of the box and leaves whole rows alone', () => {
  // Canvas metres run east and south; each tile is 100 m wide and high.
  const empty = { tileY: 0, tileX: 0, trees: new Uint8Array(), osmIds: [] }
  const bounds = treeTileBounds({ y: 0, x: 0 })
  const [row] = withTreeTileAffines(
    [withTrees(empty, [record({ xq: 100 }), record({ xq: 16000, flags: treeFlags.REMOVED })])],
    (lon, lat) => [
      ((lon - bounds.minLon) / (bounds.maxLon - bounds.minLon)) * 100,
      100 - (lat / bounds.maxLat) * 100,
    ],
  )
  expect(treeCanvasPosition(row!.affine, 8191.5, 8191.5)).toEqual([
    expect.closeTo(50),
    expect.closeTo(50),
  ])
  // Format 9 is refused by the decoder, and the crop must drop this row without losing its
  // neighbour.
  const broken = { ...row!, trees: new Uint8Array([9]) }
  const crop = (maxX: number) =>
    cropTreeTiles([broken, row!], { minX: 0, minY: 0, maxX, maxY: 100 })
  expect(crop(100)).toEqual([row])
  // When no tree drops out, the very same object comes back, not encoded again. Only the place
  // counts, so the tree flagged as removed is kept too.
  expect(crop(100)[0]).toBe(row)
  // Step 100 lies at 100.5 / 16384 * 100 = 0.61 m and step 16000 at 97.7 m, so a box of 50 m keeps
  // the first tree and one of 0.1 m keeps neither.
  expect(crop(50).map(treesOfRow)).toEqual([[record({ xq: 100 })]])
  expect(crop(0.1)).toEqual([])
})

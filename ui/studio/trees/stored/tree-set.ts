/**
 * Trees on the canvas, held as columns: a course and its surroundings have some 100,000. A set is
 * never changed. Whatever is worked out for one is kept with it.
 */
import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import { speciesIdOf, treeGroups } from '../../../../course/catalogs/trees/tree-numbers'
import { boxesMeet } from '../../../../course/geometry/canvas-geometry'
import type { AxisBox, Projector } from '../../../../course/geometry/point'
import { treeFlags } from '../../../../course/sources/trees/placed-tree'
import type { TreeRecord } from '../../../../course/sources/trees/tree-tile-codec'
import { treeId, treeLonLat, treeTileKey } from '../../../../course/sources/trees/tree-tile-grid'
import { type TreeTileRow, treesOfRow } from '../../../../course/sources/trees/tree-tile-row'

export type TreeSet = {
  count: number
  /** Canvas metres. */
  x: Float32Array
  y: Float32Array
  /** The crown's diameter, and whether it is known. */
  crown: Float32Array
  crownKnown?: Uint8Array
  /** 0 where it is unknown. */
  height: Float32Array
  /** Places in `treeSources`. */
  source: Uint8Array
  group: (string | null)[]
  /** The id in the tiles, or the draft's own. */
  ids: string[]
  lon: Float64Array
  lat: Float64Array
  species: (string | null)[]
  /** The species was picked from a tree mix. */
  mixPick?: Uint8Array
  /** From 1, places in `leafTypes`. */
  leaf: Uint8Array
  osm: ({ type: 'node' | 'way'; id: number } | null)[]
  /** The tiles that the ids are of. Copies have the very same set of them. */
  tiles: ReadonlySet<string>
}

export const unknownCrownM = 4
/** No crown of any source is wider. */
export const widestCrownM = 80

export function emptyTreeSet(count: number, tiles: ReadonlySet<string> = new Set()): TreeSet {
  return {
    count,
    x: new Float32Array(count),
    y: new Float32Array(count),
    crown: new Float32Array(count).fill(unknownCrownM),
    crownKnown: new Uint8Array(count),
    height: new Float32Array(count),
    source: new Uint8Array(count),
    group: Array(count).fill(null),
    ids: Array(count).fill(''),
    lon: new Float64Array(count),
    lat: new Float64Array(count),
    species: Array(count).fill(null),
    leaf: new Uint8Array(count),
    osm: Array(count).fill(null),
    tiles,
  }
}

/** The trees that stand in the tiles. A tile that cannot be read is left out alone. */
export function treeSetFromTiles(rows: readonly TreeTileRow[], toCanvas: Projector): TreeSet {
  const tiles = rows.map(row => ({ tile: { y: row.tileY, x: row.tileX }, trees: standing(row) }))
  const count = tiles.reduce((sum, { trees }) => sum + trees.length, 0)
  const set = emptyTreeSet(count, new Set(tiles.map(({ tile }) => treeTileKey(tile))))
  const mixPick = new Uint8Array(count)
  let index = 0
  for (const { tile, trees } of tiles) {
    for (const tree of trees) {
      const { lon, lat } = treeLonLat(tile, tree.xq, tree.yq)
      const [x, y] = toCanvas(lon, lat)
      set.x[index] = x
      set.y[index] = y
      set.lon[index] = lon
      set.lat[index] = lat
      if (tree.crownDm > 0) {
        set.crown[index] = tree.crownDm / 10
        set.crownKnown![index] = 1
      }
      set.height[index] = tree.heightDm / 10
      set.source[index] = tree.source
      set.group[index] = treeGroups[tree.group - 1] ?? null
      set.ids[index] = treeId(tile, tree)
      set.species[index] = speciesIdOf(tree.species)
      set.leaf[index] = tree.leaf
      if (tree.flags & treeFlags.SPECIES_FROM_MIX) mixPick[index] = 1
      if (tree.osmId) {
        const type = tree.flags & treeFlags.OSM_WAY ? 'way' : 'node'
        set.osm[index] = { type, id: tree.osmId }
      }
      index++
    }
  }
  return { ...set, mixPick }
}

function standing(row: TreeTileRow): TreeRecord[] {
  try {
    return treesOfRow(row).filter(({ flags }) => !(flags & treeFlags.REMOVED))
  } catch {
    return []
  }
}

/** By a copy, the set that it was taken from and the place there of each of its trees. */
const origins = new WeakMap<TreeSet, { from: TreeSet; places: Int32Array }>()

/** Where unchanged trees of a copy are found, with what was worked out for them. */
export const originOf = (set: TreeSet) => origins.get(set)

/** Neighbours that stay together are copied at once: most copies leave out a few trees. */
function runsOf(places: Int32Array): [from: number, to: number][] {
  const runs: [number, number][] = []
  for (const place of places) {
    const last = runs.at(-1)
    if (last?.[1] === place) last[1]++
    else runs.push([place, place + 1])
  }
  return runs
}

/** A copy without the flags of mix picks, which only edits carry on. */
export function copyTrees(set: TreeSet, places: Int32Array): TreeSet {
  const count = places.length
  const runs = runsOf(places)
  const numbers = <Column extends Float32Array | Float64Array | Uint8Array>(column: Column) => {
    const copy = new (column.constructor as new (length: number) => Column)(count)
    let at = 0
    for (const [from, to] of runs) {
      copy.set(column.subarray(from, to), at)
      at += to - from
    }
    return copy
  }
  const list = <Value>(column: readonly Value[]) =>
    runs.length === 1
      ? column.slice(...runs[0]!)
      : runs.flatMap(([from, to]) => column.slice(from, to))
  const copy: TreeSet = {
    count,
    x: numbers(set.x),
    y: numbers(set.y),
    crown: numbers(set.crown),
    ...(set.crownKnown && { crownKnown: numbers(set.crownKnown) }),
    height: numbers(set.height),
    source: numbers(set.source),
    group: list(set.group),
    ids: list(set.ids),
    lon: numbers(set.lon),
    lat: numbers(set.lat),
    species: list(set.species),
    leaf: numbers(set.leaf),
    osm: list(set.osm),
    tiles: set.tiles,
  }
  origins.set(copy, { from: set, places })
  return copy
}

export function placesWhere(set: TreeSet, test: (index: number) => boolean): Int32Array {
  const places = new Int32Array(set.count)
  let kept = 0
  for (let index = 0; index < set.count; index++) if (test(index)) places[kept++] = index
  return places.slice(0, kept)
}

export const keepTreesWhere = (set: TreeSet, test: (index: number) => boolean): TreeSet =>
  copyTrees(set, placesWhere(set, test))

/** The same set when none is taken out. */
export function removeTreesAt(set: TreeSet, test: (x: number, y: number) => boolean): TreeSet {
  const places = placesWhere(set, index => !test(set.x[index]!, set.y[index]!))
  return places.length === set.count ? set : copyTrees(set, places)
}

/** The boxes around all trees of a set; inside out when there are none. */
export const boxesOf = memoizePerRecord(({ x, y, lon, lat }: TreeSet) => ({
  canvas: boxAround(x, y),
  lonLat: boxAround(lon, lat),
}))

type Column = Float32Array | Float64Array

function boxAround(xs: Column, ys: Column): AxisBox {
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity]
  for (let index = 0; index < xs.length; index++) {
    const x = xs[index]!
    const y = ys[index]!
    if (x < minX) minX = x
    if (x > maxX) maxX = x
    if (y < minY) minY = y
    if (y > maxY) maxY = y
  }
  return { minX, minY, maxX, maxY }
}

export type TreePlace = { set: TreeSet; index: number }

/** The nearest tree whose crown, or the reach around its middle, holds the point. */
export function pickTreeAt(
  sets: readonly TreeSet[],
  x: number,
  y: number,
  reach: number,
): TreePlace | null {
  const widest = Math.max(widestCrownM / 2, reach)
  let picked: TreePlace | null = null
  let least = Infinity
  const box = { minX: x - widest, minY: y - widest, maxX: x + widest, maxY: y + widest }
  for (const set of sets) {
    if (!boxesMeet(boxesOf(set).canvas, box)) continue
    for (let index = 0; index < set.count; index++) {
      const dx = set.x[index]! - x
      const dy = set.y[index]! - y
      const squared = dx * dx + dy * dy
      const within = Math.max(set.crown[index]! / 2, reach)
      if (squared > within * within || squared >= least) continue
      least = squared
      picked = { set, index }
    }
  }
  return picked
}

import { treeSources } from '../../../../course/sources/trees/placed-tree'
import { emptyTreeSet, type TreeSet } from './tree-set'

type Tree = {
  x: number
  y: number
  id?: string
  crown?: number
  height?: number
  source?: (typeof treeSources)[number]
  species?: string
  mixPick?: true
}

/** A degree is a metre here, and north is up. */
export const toCanvas = (lon: number, lat: number): [number, number] => [lon, -lat]
export const toLonLat = (x: number, y: number): [number, number] => [x, -y]

export function treeSet(...trees: Tree[]): TreeSet {
  const set = emptyTreeSet(trees.length, new Set(['0:0']))
  set.mixPick = new Uint8Array(trees.length)
  for (const [index, tree] of trees.entries()) {
    const { x, y, id = `0:0:${y}:${x}`, crown, height = 0, source = 'canopy' } = tree
    set.x[index] = x
    set.y[index] = y
    set.lon[index] = x
    set.lat[index] = -y
    set.ids[index] = id
    set.height[index] = height
    set.source[index] = treeSources.indexOf(source)
    set.species[index] = tree.species ?? null
    if (tree.mixPick) set.mixPick[index] = 1
    if (!crown) continue
    set.crown[index] = crown
    set.crownKnown![index] = 1
  }
  return set
}

/** Trees by longitude and latitude, and their records in tree tiles. */
import { speciesIdOf, speciesNumberOf, treeGroups } from '../../catalogs/trees/tree-numbers'
import type { TreeRecord } from './tree-tile-codec'
import { type TreeTileKey, treeId, treeLonLat, treeTilePosition } from './tree-tile-grid'

// A record keeps a name as its place in these lists: from 0 for sources, from 1 for the others.
export const treeSources = ['osm', 'canopy', 'lidar', 'player', 'generated'] as const
export const leafTypes = ['broadleaved', 'needleleaved', 'leafless'] as const
export const leafCycles = ['deciduous', 'evergreen', 'semi_deciduous', 'semi_evergreen'] as const

export type TreeSource = (typeof treeSources)[number]
export type LeafType = (typeof leafTypes)[number]
export type LeafCycle = (typeof leafCycles)[number]

export const treeFlags = {
  /** Added, moved, resized or given a species in the studio. */
  EDITED: 1,
  /** Kept so that the removal is remembered; readers that list trees skip it. */
  REMOVED: 2,
  /** The OpenStreetMap element is a way, not a node. */
  OSM_WAY: 4,
  /** Height or crown was lent by a canopy crown. */
  SIZE_FROM_CANOPY: 8,
  BROADLEAF_FORM: 16,
  /** Drawn from the course's mix, so drawn again when the mix drops the species. */
  SPECIES_FROM_MIX: 32,
} as const

export interface OsmTreeElement {
  type: 'node' | 'way'
  id: number
}

export interface PlacedTree {
  /** Only on trees read from a tile. */
  id?: string
  lon: number
  lat: number
  heightM: number | null
  crownM: number | null
  group: string | null
  leafType: LeafType | null
  leafCycle: LeafCycle | null
  taxon: string | null
  species: string | null
  source: TreeSource
  edited: boolean
  removed: boolean
  sizeFromCanopy: boolean
  broadleafForm: boolean
  osm: OsmTreeElement | null
}

/** A positive size never becomes 0, which stands for unknown. */
export function toDecimetres(metres: number | null | undefined): number {
  if (!metres || !Number.isFinite(metres) || metres < 0) return 0
  return Math.min(65535, Math.max(1, Math.round(metres * 10)))
}

function numberOfName(names: readonly string[], name: string | null): number {
  return name === null ? 0 : names.indexOf(name) + 1
}

export function packTree(tree: PlacedTree): { tile: TreeTileKey; packed: TreeRecord } {
  const source = treeSources.indexOf(tree.source)
  if (source < 0) throw new Error(`unknown tree source ${tree.source}`)
  const species = speciesNumberOf(tree.species)
  if (tree.species && !species) throw new Error(`no species ${tree.species}`)
  if ((tree.source === 'osm') !== !!tree.osm) {
    throw new Error('an OSM tree needs its OSM element, and only an OSM tree has one')
  }
  const { tile, xq, yq } = treeTilePosition(tree.lon, tree.lat)
  const packed: TreeRecord = {
    xq,
    yq,
    heightDm: toDecimetres(tree.heightM),
    crownDm: toDecimetres(tree.crownM),
    group: numberOfName(treeGroups, tree.group),
    leaf: numberOfName(leafTypes, tree.leafType),
    cycle: numberOfName(leafCycles, tree.leafCycle),
    source,
    species,
    flags:
      (tree.edited ? treeFlags.EDITED : 0) |
      (tree.removed ? treeFlags.REMOVED : 0) |
      (tree.osm?.type === 'way' ? treeFlags.OSM_WAY : 0) |
      (tree.sizeFromCanopy ? treeFlags.SIZE_FROM_CANOPY : 0) |
      (tree.broadleafForm ? treeFlags.BROADLEAF_FORM : 0),
  }
  if (tree.osm) {
    packed.osmId = tree.osm.id
    packed.osmTaxon = tree.taxon
  }
  return { tile, packed }
}

export function unpackTree(tile: TreeTileKey, record: TreeRecord): PlacedTree & { id: string } {
  const has = (flag: number) => (record.flags & flag) !== 0
  return {
    id: treeId(tile, record),
    ...treeLonLat(tile, record.xq, record.yq),
    heightM: record.heightDm / 10 || null,
    crownM: record.crownDm / 10 || null,
    group: treeGroups[record.group - 1] ?? null,
    leafType: leafTypes[record.leaf - 1] ?? null,
    leafCycle: leafCycles[record.cycle - 1] ?? null,
    taxon: record.osmTaxon ?? null,
    species: speciesIdOf(record.species),
    source: treeSources[record.source] ?? 'generated',
    edited: has(treeFlags.EDITED),
    removed: has(treeFlags.REMOVED),
    sizeFromCanopy: has(treeFlags.SIZE_FROM_CANOPY),
    broadleafForm: has(treeFlags.BROADLEAF_FORM),
    osm: record.osmId ? { type: has(treeFlags.OSM_WAY) ? 'way' : 'node', id: record.osmId } : null,
  }
}

/** Reads a tree from its map tags. */
import { parseOsmHeight } from '../../catalogs/buildings/osm-height'
import type { OsmTags } from '../../catalogs/osm-element'
import { familyOfTags } from '../../catalogs/trees/tree-families'
import { type TreeGroup, treeGroups } from '../../catalogs/trees/tree-numbers'
import {
  type LeafCycle,
  type LeafType,
  leafCycles,
  leafTypes,
  type OsmTreeElement,
  type PlacedTree,
} from '../trees/placed-tree'

type Tags = OsmTags | null | undefined

export function treeGroupOfTags(tags: Tags): TreeGroup | null {
  const family = familyOfTags(tags)
  return treeGroups.find(group => family === `family:${group}`) ?? null
}

export function leafTypeOfTags(tags: Tags): LeafType | null {
  return knownWord(leafTypes, tags?.leaf_type)
}

export function leafCycleOfTags(tags: Tags): LeafCycle | null {
  return knownWord(leafCycles, tags?.leaf_cycle)
}

function knownWord<Word extends string>(words: readonly Word[], text = ''): Word | null {
  const wanted = text.trim().toLowerCase()
  return words.find(word => word === wanted) ?? null
}

/** The tree's botanical name as the map gives it. */
export function taxonOfTags(tags: Tags): string | null {
  const names = [tags?.species, tags?.genus, tags?.taxon].map(name => name?.trim())
  const name = names.find(Boolean)
  return name ? name.replace(/\s+/g, ' ').slice(0, 120) : null
}

/** Only nodes and ways can be trees. */
export function parseOsmRef(text: string | null | undefined): OsmTreeElement | null {
  const [, type, digits] = /^(node|way)\/(\d+)$/.exec(text ?? '') ?? []
  const id = Number(digits)
  if (!type || !Number.isSafeInteger(id) || id === 0) return null
  return { type: type === 'way' ? 'way' : 'node', id }
}

function sizeOfTag(text: string | undefined): number | null {
  const metres = parseOsmHeight(text ?? '') ?? 0
  return Number.isFinite(metres) && metres > 0 ? metres : null
}

export function osmTreeOfTags(
  lon: number,
  lat: number,
  tags: Tags,
  osm: OsmTreeElement | null,
): PlacedTree {
  return {
    ...unknownTree,
    lon,
    lat,
    source: osm ? 'osm' : 'generated',
    osm,
    heightM: sizeOfTag(tags?.height),
    crownM: sizeOfTag(tags?.diameter_crown),
    group: treeGroupOfTags(tags),
    leafType: leafTypeOfTags(tags),
    leafCycle: leafCycleOfTags(tags),
    taxon: osm ? taxonOfTags(tags) : null,
  }
}

/** A tree of which only the place and source are still to be filled in. */
export const unknownTree: Readonly<Omit<PlacedTree, 'id' | 'lon' | 'lat' | 'source'>> = {
  heightM: null,
  crownM: null,
  group: null,
  leafType: null,
  leafCycle: null,
  taxon: null,
  species: null,
  edited: false,
  removed: false,
  sizeFromCanopy: false,
  broadleafForm: false,
  osm: null,
}

/*
 * Builds a valid tree record whose source, 4, spares tests an OSM id.
 */
import type { TreeRecord } from './tree-tile-codec'

export const testRecord = (changes: Partial<TreeRecord> = {}): TreeRecord => ({
  xq: 0,
  yq: 0,
  heightDm: 0,
  crownDm: 0,
  group: 0,
  leaf: 0,
  cycle: 0,
  source: 4,
  species: 0,
  flags: 0,
  ...changes,
})

import { expect, test } from 'vitest'
import type { LayerChange } from '../../../course/draft/draft-change'
import { testRecord } from '../../../course/sources/trees/tree-record.fixture'
import { treeId, treeTilePosition } from '../../../course/sources/trees/tree-tile-grid'
import { withTrees } from '../../../course/sources/trees/tree-tile-row'
import { treeLookups } from './tree-lookups'

test('a tree with a type of its own in the draft is not given one by the mix', () => {
  const { tile } = treeTilePosition(10, 60)
  const tree = testRecord({ xq: 1, yq: 5 })
  const row = withTrees({ tileY: tile.y, tileX: tile.x, trees: new Uint8Array(), osmIds: [] }, [
    tree,
  ])
  const id = treeId(tile, tree)
  const speciesAfter = (...species: (string | null)[]) => {
    const changes = species.map((one): LayerChange => {
      return { op: 'tree', edit: { op: 'species', id, species: one } }
    })
    return treeLookups([row], changes, { treePreset: 'pines' }).assignedSpeciesOf(id)
  }
  expect(speciesAfter()).not.toBeNull()
  expect(speciesAfter('Tree_Yucca')).toBeNull()
  expect(speciesAfter('Tree_Yucca', null)).toBe(speciesAfter())
})

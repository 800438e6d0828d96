/**
 * Takes back what a version did to trees, tree areas and rocks. One change may have felled what another had
 * planted. So the version is made again without the changes taken back, and the course gets what comes out
 * otherwise.
 */
import type {
  CanopyOffset,
  DraftChange,
  RockEdit,
  TreeEdit,
} from '../../../course/draft/changes/draft-change'
import { rockKey } from '../../../course/draft/plants/rock-edits'
import { treeEditsOf } from '../../../course/draft/plants/tree-tile-edits'
import { treeTile } from '../../../course/sources/trace/row-source-provider'
import type { TreeTileText } from '../../../course/sources/trace/trace-input'
import { treeIdAt } from '../../../course/sources/trees/tree-tile-grid'
import { treesOfRow, withTrees } from '../../../course/sources/trees/tree-tile-row'
import type { HistoryChange } from '../../../server/types/course-history'
import type { Course, FormerPlants, Plants } from '../world/course/course'
import { placeOfTree, plant, setRocks, textOf } from '../world/course/placed-things'

function plantChange({ table, after }: HistoryChange): DraftChange[] {
  if (table === 'course.canopyOffset') {
    return [{ ...(after as CanopyOffset), op: 'canopyOffset' }]
  }
  if (table === 'directory.tree_tiles') return [{ op: 'tree', edit: after as TreeEdit }]
  if (table === 'directory.scenery_pieces') return [{ op: 'rock', edit: after as RockEdit }]
  return []
}

export function putPlantsBack(
  course: Course,
  version: number,
  changes: readonly HistoryChange[],
  takenBack: readonly HistoryChange[],
) {
  const gone = new Set(takenBack)
  if (!changes.some(change => gone.has(change) && plantChange(change).length > 0)) return
  const made = changes.filter(change => gone.has(change) || !change.reverted)
  const former = course.formerPlants.get(version) ?? beforeStorm(course, made.flatMap(plantChange))
  const madeOf = (some: readonly HistoryChange[]): Plants => {
    const plants = { ...former }
    plant(plants, some.flatMap(plantChange), former.ids)
    return plants
  }
  const [before, after] = [madeOf(made), madeOf(made.filter(change => !gone.has(change)))]
  course.treeAreas = exchange(course.treeAreas, before.treeAreas, after.treeAreas, ({ id }) => id)
  setRocks(course, exchange(course.rocks, before.rocks, after.rocks, rockKey))
  const treeTiles = exchangeTrees(
    course.rows.treeTiles,
    before.rows.treeTiles,
    after.rows.treeTiles,
  )
  course.rows = { ...course.rows, treeTiles }
}

type Tiles = readonly TreeTileText[]

function exchangeTrees(now: Tiles, before: Tiles, after: Tiles): TreeTileText[] {
  const treesOf = (tile: TreeTileText | undefined) =>
    tile ? treeTile(tile).flatMap(treesOfRow) : []
  return now.map(tile => {
    const isSame = ({ tileY, tileX }: TreeTileText) => tileY === tile.tileY && tileX === tile.tileX
    const [was, next] = [before.find(isSame), after.find(isSame)]
    const [row] = treeTile(tile)
    if (was === next || !row) return tile
    const place = ({ xq, yq }: { xq: number; yq: number }) => `${xq}:${yq}`
    return textOf(withTrees(row, exchange(treesOf(tile), treesOf(was), treesOf(next), place)))
  })
}

/** Whatever differs between `before` and `after` becomes as it is in `after`. */
function exchange<Thing>(
  now: readonly Thing[] = [],
  before: readonly Thing[] = [],
  after: readonly Thing[] = [],
  keyOf: (thing: Thing) => string,
): Thing[] {
  const byKey = (list: readonly Thing[]) => {
    const known = new Map<string, Thing>()
    for (const thing of list) {
      let key = keyOf(thing)
      // A tree that goes back may meet the one that has taken its place, until that goes back, too.
      while (known.has(key)) key += ' again'
      known.set(key, thing)
    }
    return known
  }
  const [things, was, next] = [byKey(now), byKey(before), byKey(after)]
  for (const key of new Set([...was.keys(), ...next.keys()])) {
    const thing = next.get(key)
    if (JSON.stringify(was.get(key)) === JSON.stringify(thing)) continue
    if (thing) things.set(key, thing)
    else things.delete(key)
  }
  return [...things.values()]
}

/** The history that a world begins with tells of trees that nobody felled, moved or planted. */
function beforeStorm(
  { rows, treeAreas, rocks }: Plants,
  changes: readonly DraftChange[],
): FormerPlants {
  const former = { rows, treeAreas, rocks, ids: new Map<string, string>() }
  const opposite = treeEditsOf(changes).flatMap((edit): TreeEdit[] => {
    if (edit.op === 'remove') return [{ op: 'add', ref: edit.id, tree: placeOfTree(edit.id) }]
    if (edit.op === 'add') return [{ op: 'remove', id: treeIdAt(edit.tree.lon, edit.tree.lat) }]
    if (edit.op !== 'move') return []
    return [{ op: 'move', id: treeIdAt(edit.lon, edit.lat), ...placeOfTree(edit.id) }]
  })
  plant(
    former,
    opposite.map(edit => ({ op: 'tree', edit })),
    former.ids,
  )
  return former
}

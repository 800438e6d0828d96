/** Finds the trees of a course for those who only know a place or an id. */
import { type CourseStyle, lookTreeMix } from '../../../course/catalogs/look/course-look'
import { treePresetMix } from '../../../course/catalogs/trees/regional-planting-mixes'
import type { LayerChange, LonLat } from '../../../course/draft/draft-change'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import { treeFlags } from '../../../course/sources/trees/placed-tree'
import { nearestTreeId, treeSpeciesForId } from '../../../course/sources/trees/tree-lookups'
import { type TreeTileRow, treesOfRow } from '../../../course/sources/trees/tree-tile-row'
import type { CourseMapEditor } from './course-map-editor'

/** Metres within which a tree of the draft is taken for the one meant. */
const addedTreeReach = 0.5

export function treeLookups(
  rows: readonly TreeTileRow[] | undefined,
  changes: readonly LayerChange[],
  look: CourseStyle,
): Pick<CourseMapEditor, 'treeCount' | 'treeAt' | 'assignedSpeciesOf'> {
  return {
    treeCount: rows?.reduce((sum, row) => sum + standingTrees(row), plantedTrees(changes)),
    treeAt: (lon, lat) =>
      (rows && nearestTreeId(rows, lon, lat)) ?? addedTreeNear(changes, { lon, lat }),
    assignedSpeciesOf(treeId) {
      const mix = lookTreeMix(look) ?? treePresetMix(look.treePreset ?? '')
      return rows ? treeSpeciesForId(rows, treeId, mix, null) : null
    },
  }
}

const counts = new WeakMap<TreeTileRow, number>()

function standingTrees(row: TreeTileRow): number {
  let count = counts.get(row)
  if (count === undefined) {
    try {
      count = treesOfRow(row).filter(({ flags }) => (flags & treeFlags.REMOVED) === 0).length
    } catch {
      count = 0
    }
    counts.set(row, count)
  }
  return count
}

/** How many more trees stand with the draft's changes, or fewer. */
function plantedTrees(changes: readonly LayerChange[]): number {
  let count = 0
  for (const change of changes) {
    if (change.op !== 'tree') continue
    const { edit } = change
    if (edit.op === 'add') count++
    else if (edit.op === 'fill') count += edit.trees.length
    else if (edit.op === 'remove') count--
  }
  return count
}

function addedTreeNear(changes: readonly LayerChange[], { lon, lat }: LonLat): string | null {
  const added = new Map<string, LonLat>()
  for (const change of changes) {
    if (change.op !== 'tree') continue
    const { edit } = change
    if (edit.op === 'add') added.set(edit.ref, edit.tree)
    else if (edit.op === 'move' && added.has(edit.id)) added.set(edit.id, edit)
    else if (edit.op === 'remove') added.delete(edit.id)
  }
  let nearest: string | null = null
  let least = addedTreeReach
  for (const [ref, at] of added) {
    const east = (at.lon - lon) * metresPerLonDegree(lat)
    const distance = Math.hypot(east, (at.lat - lat) * metresPerDegree)
    if (distance > least) continue
    nearest = ref
    least = distance
  }
  return nearest
}

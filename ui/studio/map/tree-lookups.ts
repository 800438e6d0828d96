/** Finds the trees of a course for those who only know a place or an id. */
import { type CourseStyle, lookTreeMix } from '../../../course/catalogs/look/course-look'
import { treePresetMix } from '../../../course/catalogs/trees/regional-planting-mixes'
import type { LayerChange } from '../../../course/draft/draft-change'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import type { LatLon } from '../../../course/geometry/point'
import { nearestTreeId, treeSpeciesForId } from '../../../course/sources/trees/tree-lookups'
import type { TreeTileRow } from '../../../course/sources/trees/tree-tile-row'
import type { CourseMapEditor } from './course-map-editor'

/** Metres within which a tree of the draft is taken for the one meant. */
const addedTreeReach = 0.5

export function treeLookups(
  rows: readonly TreeTileRow[] | undefined,
  changes: readonly LayerChange[],
  look: CourseStyle,
): Pick<CourseMapEditor, 'treeAt' | 'assignedSpeciesOf'> {
  return {
    treeAt: (lon, lat) =>
      (rows && nearestTreeId(rows, lon, lat)) ?? addedTreeNear(changes, { lon, lat }),
    assignedSpeciesOf(treeId) {
      if (isGivenSpecies(changes, treeId)) return null
      const mix = lookTreeMix(look) ?? treePresetMix(look.treePreset ?? '')
      return rows ? treeSpeciesForId(rows, treeId, mix, null) : null
    },
  }
}

/** In the draft, whose trees are no longer the mix's pick. */
function isGivenSpecies(changes: readonly LayerChange[], treeId: string): boolean {
  const last = changes.findLast(
    ({ op, edit }: LayerChange & { edit?: { op?: string; id?: string } }) =>
      op === 'tree' && edit?.op === 'species' && edit.id === treeId,
  )
  return last?.op === 'tree' && last.edit.op === 'species' && last.edit.species !== null
}

function addedTreeNear(changes: readonly LayerChange[], { lon, lat }: LatLon): string | null {
  const added = new Map<string, LatLon>()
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

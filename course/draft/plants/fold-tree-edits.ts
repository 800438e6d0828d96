/** Sums up what the edits of a draft, taken in their order, come to for each tree. */
import { treeSpeciesOf } from '../../catalogs/trees/tree-species-choice'
import type { LatLon, Point } from '../../geometry/point'
import { sameSpot } from '../../geometry/same-spot'
import { treeIdAt } from '../../sources/trees/tree-tile-grid'
import { isNewRef } from '../changes/card-draft-keys'
import type { TreeEdit } from '../changes/draft-change'
import { type AreaPolygon, areaTest, sampleAreaPoints } from './tree-areas'

export type AddedTree = LatLon & {
  heightM: number | null
  crownM: number | null
  group: string | null
  species: string | null
  /** The species is what the course's mix had picked. */
  fromMix?: boolean
}

export type TreeEditFold = {
  /** What became of the trees that the server has, by id. */
  removed: Set<string>
  moved: Map<string, LatLon>
  species: Map<string, string | null>
  /** Of those with a species, the ones that keep what the course's mix had picked. */
  speciesFromMix: Set<string>
  sized: Map<string, { heightM: number | null; crownM: number | null }>
  /** Told by their place and where they came from. */
  removedTraced: (LatLon & { source: string })[]
  added: Map<string, AddedTree>
  /** Outlines whose trees are laid anew, one entry for each change of an area. */
  cleared: AreaPolygon[][]
}

/** Written out: an area lays thousands, and spreading a template takes ten times as long. */
const bareTree = ([lon, lat]: Point, species: string | null = null): AddedTree => ({
  lon,
  lat,
  heightM: null,
  crownM: null,
  group: null,
  species,
})

const emptyTreeFold = (): TreeEditFold => ({
  removed: new Set(),
  moved: new Map(),
  species: new Map(),
  speciesFromMix: new Set(),
  sized: new Map(),
  removedTraced: [],
  added: new Map(),
  cleared: [],
})

let latest = { edits: [] as readonly TreeEdit[], fold: emptyTreeFold() }

/**
 * Read the answer before you ask again: it goes on growing. Most edits only follow those before, and a
 * long draft takes a while from its start.
 */
export function foldTreeEdits(edits: readonly TreeEdit[]): TreeEditFold {
  if (latest.edits.some((edit, index) => edit !== edits[index])) {
    latest = { edits: [], fold: emptyTreeFold() }
  }
  for (const edit of edits.slice(latest.edits.length)) foldTreeEdit(latest.fold, edit)
  latest.edits = edits
  return latest.fold
}

/**
 * Tells which of the server's trees are gone, by where it has them. A tree that was moved no longer
 * stands there: an area fells it by its new place, as that was when the area was laid.
 */
export function felledTest({
  removed,
  moved,
  cleared,
  removedTraced,
}: Pick<TreeEditFold, 'removed' | 'moved' | 'cleared' | 'removedTraced'>) {
  const isCleared = areaTest(cleared.flat())
  return (id: string, at: LatLon, source: string | undefined): boolean =>
    removed.has(id) ||
    (!moved.has(id) && isCleared(at)) ||
    removedTraced.some(gone => gone.source === source && sameSpot(gone, at))
}

/** Takes one more edit into the fold. */
function foldTreeEdit(fold: TreeEditFold, edit: TreeEdit) {
  const { added } = fold
  switch (edit.op) {
    case 'add': {
      const { lon, lat, heightM = null, crownM = null, group = null, species = null } = edit.tree
      added.set(edit.ref, { lon, lat, heightM, crownM, group, species })
      return
    }
    case 'fill':
      for (const [index, point] of edit.trees.entries()) {
        added.set(`${edit.ref}:${index}`, bareTree(point, edit.species?.[index]))
      }
      return
    case 'areaTitle':
      return
    case 'removeTraced':
      fold.removedTraced.push({ lon: edit.lon, lat: edit.lat, source: edit.source })
      return
    case 'area':
    case 'areaRemove': {
      const outlines = [...((edit.op === 'area' && edit.polygons) || []), ...(edit.was ?? [])]
      const isCleared = areaTest(outlines)
      fold.cleared.push(outlines)
      for (const [key, tree] of added) if (isCleared(tree)) added.delete(key)
      for (const [id, place] of fold.moved) if (isCleared(place)) fold.removed.add(id)
      if (edit.op === 'areaRemove') return
      const area = `area:${edit.areaId ?? edit.ref ?? 'area'}:${fold.cleared.length}`
      for (const [index, point] of sampleAreaPoints(
        edit.polygons ?? edit.was ?? [],
        edit.spacingM,
      ).entries()) {
        // The course's mix would give them other species than the area's own.
        const species = edit.mix && treeSpeciesOf({ id: treeIdAt(...point) }, edit.mix)
        added.set(`${area}:${index}`, bareTree(point, species ?? null))
      }
      return
    }
    default:
      if (added.has(edit.id)) changeAdded(added, edit)
      else if (!isNewRef(edit.id)) changeStored(fold, edit)
  }
}

type EditOfOne = Extract<TreeEdit, { id: string }>

function changeAdded(added: TreeEditFold['added'], edit: EditOfOne) {
  const tree = added.get(edit.id)!
  if (edit.op === 'move') added.set(edit.id, { ...tree, lon: edit.lon, lat: edit.lat })
  else if (edit.op === 'species') {
    const { species, fromMix = false } = edit
    added.set(edit.id, { ...tree, species, fromMix })
  } else if (edit.op === 'size') {
    const { heightM, crownM } = edit
    added.set(edit.id, { ...tree, heightM, crownM: crownM ?? tree.crownM })
  } else added.delete(edit.id)
}

function changeStored(fold: TreeEditFold, edit: EditOfOne) {
  const { id } = edit
  if (edit.op === 'move') fold.moved.set(id, { lon: edit.lon, lat: edit.lat })
  else if (edit.op === 'size') {
    const crownM = edit.crownM ?? fold.sized.get(id)?.crownM ?? null
    fold.sized.set(id, { heightM: edit.heightM, crownM })
  } else if (edit.op === 'species') {
    fold.species.set(id, edit.species)
    if (edit.fromMix && edit.species !== null) fold.speciesFromMix.add(id)
    else fold.speciesFromMix.delete(id)
  } else fold.removed.add(id)
}

/** Sums up what the edits of a draft, taken in their order, come to for each tree. */
import type { LatLon, Point } from '../geometry/point'
import { isNewRef } from './card-draft-keys'
import type { TreeEdit } from './draft-change'
import { type AreaPolygon, insideAreaPolygon, sampleAreaPoints } from './tree-areas'

export type AddedTree = LatLon & {
  heightM: number | null
  crownM: number | null
  group: string | null
  species: string | null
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
  /**
   * Outlines whose trees are laid anew, one entry for each change of an area. Trees that were moved no
   * longer stand where the server has them, and are among `removed` if they stood within one.
   */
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

export function foldTreeEdits(edits: readonly TreeEdit[]): TreeEditFold {
  const fold = emptyTreeFold()
  for (const edit of edits) foldTreeEdit(fold, edit)
  return fold
}

export const emptyTreeFold = (): TreeEditFold => ({
  removed: new Set(),
  moved: new Map(),
  species: new Map(),
  speciesFromMix: new Set(),
  sized: new Map(),
  removedTraced: [],
  added: new Map(),
  cleared: [],
})

/** Takes one more edit into the fold. */
export function foldTreeEdit(fold: TreeEditFold, edit: TreeEdit) {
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
      fold.cleared.push(outlines)
      for (const [key, { lon, lat }] of added) {
        if (insideAreaPolygon(outlines, lon, lat)) added.delete(key)
      }
      for (const [id, { lon, lat }] of fold.moved) {
        if (insideAreaPolygon(outlines, lon, lat)) fold.removed.add(id)
      }
      if (edit.op === 'areaRemove') return
      const area = `area:${edit.areaId ?? edit.ref ?? 'area'}:${fold.cleared.length}`
      for (const [index, point] of sampleAreaPoints(
        edit.polygons ?? edit.was ?? [],
        edit.spacingM,
      ).entries()) {
        added.set(`${area}:${index}`, bareTree(point))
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
  else if (edit.op === 'species') added.set(edit.id, { ...tree, species: edit.species })
  else if (edit.op === 'size') {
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

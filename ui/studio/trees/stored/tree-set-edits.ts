/**
 * Shows a draft's tree edits on the trees of the course. Each set that an edit does not reach stays
 * the same, and so does one that earlier edits changed: then only a small part of the map has to be
 * drawn again.
 */
import type { LayerChange } from '../../../../course/draft/changes/draft-change'
import {
  type AddedTree,
  felledTest,
  foldTreeEdits,
  type TreeEditFold,
} from '../../../../course/draft/plants/fold-tree-edits'
import type { AreaPolygon } from '../../../../course/draft/plants/tree-areas'
import { treeEditsOf } from '../../../../course/draft/plants/tree-tile-edits'
import { boxesMeet, ringBounds } from '../../../../course/geometry/canvas-geometry'
import type { AxisBox, Projector } from '../../../../course/geometry/point'
import { treeSources } from '../../../../course/sources/trees/placed-tree'
import { boxesOf, copyTrees, emptyTreeSet, placesWhere, type TreeSet } from './tree-set'

const playerSource = treeSources.indexOf('player')

/** Whatever tells one state of a set from another. */
type Signature = readonly unknown[]

const isSame = (a: Signature, b: Signature) =>
  a.length === b.length && a.every((part, index) => part === b[index])

type AddedGroup = { keys: string[]; trees: AddedTree[] }

const addedFields = ['lon', 'lat', 'heightM', 'crownM', 'group', 'species', 'fromMix'] as const

const isSameGroup = (a: AddedGroup, b: AddedGroup) =>
  a.keys.length === b.keys.length &&
  a.trees.every((tree, index) => {
    const other = b.trees[index]!
    return (
      a.keys[index] === b.keys[index] &&
      (tree === other || addedFields.every(field => tree[field] === other[field]))
    )
  })

export function treeSetEditor() {
  const edited = new WeakMap<TreeSet, { signature: Signature; result: TreeSet }>()
  let planted = new Map<string, AddedGroup & { toCanvas: Projector; result: TreeSet }>()

  return (
    sets: readonly TreeSet[],
    changes: readonly LayerChange[],
    toCanvas: Projector,
  ): TreeSet[] => {
    const edits = treeEditsOf(changes)
    if (edits.length === 0) return [...sets]
    const now = foldTreeEdits(edits)
    const idsOf = editedIdsByTile(now)
    const cleared = now.cleared
      .flat()
      .flatMap(polygon => (polygon[0] ? [{ polygon, box: ringBounds(polygon[0]) }] : []))
    const changed = sets.map(set => {
      const reach = reachOf(set, cleared, now.removedTraced, idsOf)
      const signature = [toCanvas, ...signatureOf(reach, now)]
      if (signature.length === 1) return set
      const known = edited.get(set)
      if (known && isSame(known.signature, signature)) return known.result
      const result = withEdits(set, reach, now, toCanvas)
      edited.set(set, { signature, result })
      return result
    })

    const groups = new Map<string, AddedGroup>()
    for (const [key, tree] of now.added) {
      // Trees of one area or filling are numbered, and change together.
      const name = key.slice(0, key.lastIndexOf(':'))
      const group = groups.get(name) ?? { keys: [], trees: [] }
      groups.set(name, group)
      group.keys.push(key)
      group.trees.push(tree)
    }
    const before = planted
    planted = new Map()
    for (const [name, group] of groups) {
      const known = before.get(name)
      planted.set(
        name,
        known?.toCanvas === toCanvas && isSameGroup(known, group)
          ? known
          : { ...group, toCanvas, result: addedSet(group, toCanvas, known?.result.tiles) },
      )
    }
    return [...changed, ...[...planted.values()].map(({ result }) => result)]
  }
}

function editedIdsByTile({ removed, moved, species, sized }: TreeEditFold) {
  const byTile = new Map<string, string[]>()
  for (const id of new Set([removed, moved, species, sized].flatMap(ids => [...ids.keys()]))) {
    const tile = id.split(':', 2).join(':')
    const ids = byTile.get(tile)
    if (ids) ids.push(id)
    else byTile.set(tile, [id])
  }
  return byTile
}

type Cleared = { polygon: AreaPolygon; box: AxisBox }
type Reach = { ids: string[]; cleared: AreaPolygon[]; traced: TreeEditFold['removedTraced'] }

/** What of the edits may concern the set's trees. */
function reachOf(
  set: TreeSet,
  cleared: readonly Cleared[],
  removedTraced: TreeEditFold['removedTraced'],
  idsByTile: ReadonlyMap<string, string[]>,
): Reach {
  const { lonLat: box } = boxesOf(set)
  const ids: string[] = []
  if (idsByTile.size > 0) for (const tile of set.tiles) ids.push(...(idsByTile.get(tile) ?? []))
  return {
    ids,
    cleared: cleared.flatMap(({ polygon, box: around }) =>
      boxesMeet(around, box) ? [polygon] : [],
    ),
    traced: removedTraced.filter(
      ({ lon, lat }) =>
        lon > box.minX - 1e-6 &&
        lon < box.maxX + 1e-6 &&
        lat > box.minY - 1e-6 &&
        lat < box.maxY + 1e-6,
    ),
  }
}

function signatureOf({ ids, cleared, traced }: Reach, fold: TreeEditFold): unknown[] {
  return [
    ...ids.flatMap(id => {
      const place = fold.moved.get(id)
      const size = fold.sized.get(id)
      return [
        id,
        fold.removed.has(id),
        place?.lon,
        place?.lat,
        fold.species.get(id),
        fold.speciesFromMix.has(id),
        size?.heightM,
        size?.crownM,
      ]
    }),
    ...cleared,
    ...traced.flatMap(({ lon, lat, source }) => [lon, lat, source]),
  ]
}

function withEdits(
  set: TreeSet,
  { ids, cleared, traced }: Reach,
  fold: TreeEditFold,
  toCanvas: Projector,
): TreeSet {
  const { moved, species, speciesFromMix, sized } = fold
  const edited = new Set(ids)
  const isFelled = felledTest({ ...fold, cleared: [cleared], removedTraced: traced })
  const places = placesWhere(set, index => {
    const at = { lon: set.lon[index]!, lat: set.lat[index]! }
    return !isFelled(set.ids[index]!, at, treeSources[set.source[index]!])
  })
  if (places.length === set.count && edited.size === 0) return set

  const copy = copyTrees(set, places)
  const mixPick = Uint8Array.from(places, place => set.mixPick?.[place] ?? 0)
  for (let index = 0; edited.size > 0 && index < copy.count; index++) {
    const id = copy.ids[index]!
    if (!edited.has(id)) continue
    // What was worked out for the tree as it was no longer holds.
    places[index] = -1
    if (species.has(id)) {
      copy.species[index] = species.get(id) ?? null
      mixPick[index] = speciesFromMix.has(id) ? 1 : 0
    }
    const size = sized.get(id)
    if (size) {
      copy.height[index] = size.heightM ?? 0
      if (size.crownM !== null) {
        copy.crown[index] = size.crownM
        if (copy.crownKnown) copy.crownKnown[index] = 1
      }
    }
    const at = moved.get(id)
    if (at) {
      copy.lon[index] = at.lon
      copy.lat[index] = at.lat
      ;[copy.x[index], copy.y[index]] = toCanvas(at.lon, at.lat)
    }
  }
  return Object.assign(copy, { mixPick })
}

function addedSet(
  { keys, trees }: AddedGroup,
  toCanvas: Projector,
  tiles?: TreeSet['tiles'],
): TreeSet {
  const set = emptyTreeSet(trees.length, tiles)
  set.mixPick = Uint8Array.from(trees, tree => Number(tree.fromMix ?? false))
  set.ids = keys
  set.source.fill(playerSource)
  for (const [index, { lon, lat, heightM, crownM, group, species }] of trees.entries()) {
    set.lon[index] = lon
    set.lat[index] = lat
    ;[set.x[index], set.y[index]] = toCanvas(lon, lat)
    set.height[index] = heightM ?? 0
    if (crownM && crownM > 0) {
      set.crown[index] = crownM
      set.crownKnown![index] = 1
    }
    set.group[index] = group
    set.species[index] = species
  }
  return set
}

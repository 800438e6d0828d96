/** Trees and rocks that a player planted, moved, changed or took away in the game. */
import { speciesOptions } from '../../catalogs/trees/vegetation-catalog'
import type { DraftChange, RockEdit, TreeEdit } from '../../draft/changes/draft-change'
import { newNumber } from '../../draft/changes/new-number'
import { treeHeightRange } from '../../draft/plants/placed-object-limits'
import type { LatLon } from '../../geometry/point'
import { type GameEditContext, type GameRock, refuse, type Taken } from './edit-context'
import { type GameEdit, gamePlace, gamePlaces, numberOf, textOf } from './game-edit'

const tree = (edit: TreeEdit): DraftChange => ({ op: 'tree', edit })
const rock = (edit: RockEdit): DraftChange => ({ op: 'rock', edit })

export function plantChanges(edit: GameEdit, context: GameEditContext): Taken {
  const { category, kind, worldLocation, fromWorldLocation } = edit
  const place = gamePlace(worldLocation)
  if (!place || (category !== 'Trees' && category !== 'Rocks')) {
    return refuse(`${category} placed in the game can't go into the draft yet`)
  }
  const { toLonLat } = gamePlaces(context.projection, null)
  const lonLat = (at: typeof place): LatLon => {
    const [lon, lat] = toLonLat(at, 'source')
    return { lon, lat }
  }
  const to = lonLat(place)
  const from = kind === 'move' ? lonLat(gamePlace(fromWorldLocation) ?? place) : to
  const isRock = category === 'Rocks'
  const ref = `new:${isRock ? 'rock' : 'tree'}:game-${edit.seq}-${newNumber()}`
  return isRock
    ? rockEditChanges(edit, { from, to }, context, ref)
    : treeEditChanges(edit, { from, to }, context, ref)
}

const movedAsTheyAre = new Set(['boulder', 'slab'])

function rockEditChanges(
  { kind, sourceId }: GameEdit,
  { from, to }: { from: LatLon; to: LatLon },
  context: GameEditContext,
  ref: string,
): Taken {
  if (kind === 'add') return refuse("A rock placed in the game can't go into the draft yet")
  const id = textOf(sourceId)
  const found = id ? context.rockOf(id) : context.rockAt(from.lon, from.lat)
  if (!found) return refuse("That rock isn't one of the map's any more")
  if (found.id) {
    return [
      rock(
        kind === 'remove' ? { op: 'remove', id: found.id } : { op: 'move', id: found.id, ...to },
      ),
    ]
  }
  if (kind === 'remove') return [removeLaidRockChange(found)]
  const { diameterM, heightM, yawDeg, kind: rockKind = 'boulder' } = found
  if (!movedAsTheyAre.has(rockKind)) return refuse("Wood laid on the course can't be moved yet")
  return [
    removeLaidRockChange(found),
    rock({ op: 'add', ref, ...to, diameterM, heightM, yawDeg, kind: rockKind }),
  ]
}

const removeLaidRockChange = ({ lon, lat, sourceRef, diameterM, heightM, yawDeg }: GameRock) =>
  rock({ op: 'removeLaid', lon, lat, sourceRef: sourceRef ?? '', diameterM, heightM, yawDeg })

const placeableSpeciesIds = new Set(speciesOptions.map(({ id }) => id))

function treeEditChanges(
  edit: GameEdit,
  { from, to }: { from: LatLon; to: LatLon },
  context: GameEditContext,
  ref: string,
): Taken {
  const { kind } = edit
  const species = placeableSpeciesIds.has(String(edit.species)) ? String(edit.species) : null
  const givenM = numberOf(edit.heightM) ?? 0
  const isHigh = givenM >= treeHeightRange.min && givenM <= treeHeightRange.max
  const heightM = isHigh ? Math.round(givenM * 10) / 10 : null
  if (kind === 'add') {
    const planted = { ...to, ...(heightM !== null && { heightM }), ...(species && { species }) }
    return [tree({ op: 'add', ref, tree: planted })]
  }
  const id = findTree(edit, from, context)
  if (!id) return refuse("That tree isn't one of the map's any more")
  if (kind === 'remove') return [tree({ op: 'remove', id })]
  if (edit.restyle) {
    return [
      ...(species ? [tree({ op: 'species', id, species })] : []),
      ...(heightM !== null ? [tree({ op: 'size', id, heightM, crownM: null })] : []),
    ]
  }
  // The mix picks by place, and a moved tree stays what it is.
  const assigned = context.assignedSpeciesOf(id)
  return [
    ...(assigned ? [tree({ op: 'species', id, species: assigned, fromMix: true })] : []),
    tree({ op: 'move', id, ...to }),
  ]
}

function findTree(edit: GameEdit, from: LatLon, context: GameEditContext): string | null {
  const id = textOf(edit.sourceId)
  const isKnown = id !== null && (context.hasTree?.(id) ?? true)
  const found = isKnown ? id : context.treeAt(from.lon, from.lat)
  if (!found) {
    const draftHas = id ? ' (the draft has no tree by it)' : ''
    const place = `${from.lon.toFixed(7)}, ${from.lat.toFixed(7)}`
    console.warn(
      `gameEdits: tree edit ${edit.seq} (${edit.kind}) put back: id ${id ?? 'none'}${draftHas}, stood at ${place}`,
    )
  }
  return found
}

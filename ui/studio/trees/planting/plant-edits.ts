/** What is done with picked trees and rocks, as edits of the draft. */
import type { LayerChange, RockEdit, TreeEdit } from '../../../../course/draft/changes/draft-change'
import type { RockRecord } from '../../../../course/draft/plants/rock-edits'
import type { Point } from '../../../../course/geometry/point'
import type { ShownSpecies } from '../species/shown-species'
import { crownDiameter, rockHeight } from './plant-sizes'

export type TreeKey = { kind: 'tree'; id: string }
export type RockKey = {
  kind: 'rock'
  /** Null for a rock that was laid with the course, which is found by its place. */
  id: string | null
  lon: number
  lat: number
  sourceRef: string | null
}
export type PlantKey = TreeKey | RockKey

type Picked = { x: number; y: number /** Diameter. */; d: number; title: string; origin: string }

export type PickedTree = Picked &
  ShownSpecies & {
    kind: 'tree'
    id: string
    heightM: number
    crownM: number
    /** The tile knows the crown; measured ones stay as they are. */
    crownSet: boolean
    crownMeasured: boolean
    group: string | null
  }
export type PickedRock = Picked & { kind: 'rock'; rock: RockRecord }
export type PickedPlant = PickedTree | PickedRock

/** The changes of one operation, and what is picked after it. */
export type PlantEdit = { changes: LayerChange[]; next?: PlantKey }

export type Places = {
  toLonLat(x: number, y: number): Point
  newRef(kind: 'tree' | 'rock'): string
}

const treeEdits = (...edits: TreeEdit[]): LayerChange[] => edits.map(edit => ({ op: 'tree', edit }))
const rockEdits = (...edits: RockEdit[]): LayerChange[] => edits.map(edit => ({ op: 'rock', edit }))

const treeKey = ({ id }: PickedTree): TreeKey => ({ kind: 'tree', id })

export const rockPlantKey = ({ id, lon, lat, sourceRef = null }: RockRecord): RockKey => ({
  kind: 'rock',
  id,
  lon,
  lat,
  sourceRef,
})

export const keyText = (key: PlantKey): string =>
  key.kind === 'tree'
    ? `tree ${key.id}`
    : `rock ${[key.id, key.lon, key.lat, key.sourceRef].join(' ')}`

const removeLaid = ({ lon, lat, sourceRef, diameterM, heightM, yawDeg }: RockRecord): RockEdit => ({
  op: 'removeLaid',
  lon,
  lat,
  sourceRef: sourceRef ?? '',
  diameterM,
  heightM,
  yawDeg,
})

const stones = new Set(['boulder', 'slab'])

/** A log would become a boulder: an added rock has no length. */
export const isLaidWood = (plant: PickedPlant): boolean =>
  plant.kind === 'rock' && plant.rock.id === null && !stones.has(plant.rock.kind ?? 'boulder')

/** Another rock like this one. */
function rockCopy(
  { diameterM, heightM, yawDeg, kind = 'boulder' }: RockRecord,
  ref: string,
  [lon, lat]: Point,
): Extract<RockEdit, { op: 'add' }> {
  const look = kind === 'boulder' ? {} : { kind }
  return { op: 'add', ref, lon, lat, diameterM, heightM, yawDeg, ...look }
}

export function movePlant(plant: PickedPlant, [x, y]: Point, places: Places): PlantEdit | null {
  const at = places.toLonLat(x, y)
  const [lon, lat] = at
  if (plant.kind === 'tree') {
    const { id, species, own, kept } = plant
    // Its place decides what the mix picks, and the tree is to stay what it was.
    const pinned: TreeEdit[] =
      species && !own && !kept ? [{ op: 'species', id, species, fromMix: true }] : []
    return { changes: treeEdits(...pinned, { op: 'move', id, lon, lat }), next: treeKey(plant) }
  }
  const { rock } = plant
  if (rock.id !== null) {
    return {
      changes: rockEdits({ op: 'move', id: rock.id, lon, lat }),
      next: rockPlantKey({ ...rock, lon, lat }),
    }
  }
  if (isLaidWood(plant)) return null
  const ref = places.newRef('rock')
  return {
    changes: rockEdits(removeLaid(rock), rockCopy(rock, ref, at)),
    next: { kind: 'rock', id: ref, lon, lat, sourceRef: null },
  }
}

/** Gives a tree its height, and a rock its diameter. */
export function resizePlant(plant: PickedPlant, size: number, places: Places): PlantEdit | null {
  if (plant.kind === 'tree') {
    const { id, heightM, crownM, crownSet, crownMeasured } = plant
    const grows = crownSet && !crownMeasured && heightM > 0
    const crown = grows ? crownDiameter((crownM * size) / heightM) : null
    return {
      changes: treeEdits({ op: 'size', id, heightM: size, crownM: crown }),
      next: treeKey(plant),
    }
  }
  const { rock } = plant
  const heightM = rockHeight((rock.heightM * size) / rock.diameterM)
  if (rock.id !== null) {
    return {
      changes: rockEdits({ op: 'size', id: rock.id, diameterM: size, heightM }),
      next: rockPlantKey(rock),
    }
  }
  if (isLaidWood(plant)) return null
  const ref = places.newRef('rock')
  return {
    changes: rockEdits(removeLaid(rock), rockCopy(rock, ref, [rock.lon, rock.lat]), {
      op: 'size',
      id: ref,
      diameterM: size,
      heightM,
    }),
    next: { kind: 'rock', id: ref, lon: rock.lon, lat: rock.lat, sourceRef: null },
  }
}

/** Without a species, the course picks it again. */
export const retypeTree = (plant: PickedPlant, species: string | null): PlantEdit | null =>
  plant.kind === 'tree'
    ? { changes: treeEdits({ op: 'species', id: plant.id, species }), next: treeKey(plant) }
    : null

export function copyPlant(plant: PickedPlant, [x, y]: Point, places: Places): PlantEdit | null {
  const at = places.toLonLat(x, y)
  const [lon, lat] = at
  if (plant.kind === 'tree') {
    const { heightM, crownM, group, species, own } = plant
    const tree = {
      lon,
      lat,
      heightM: heightM || 10,
      crownM,
      ...(group && { group }),
      ...(own && { species }),
    }
    return { changes: treeEdits({ op: 'add', ref: places.newRef('tree'), tree }) }
  }
  if (isLaidWood(plant)) return null
  return { changes: rockEdits(rockCopy(plant.rock, places.newRef('rock'), at)) }
}

export function deletePlant(plant: PickedPlant): PlantEdit {
  if (plant.kind === 'tree') return { changes: treeEdits({ op: 'remove', id: plant.id }) }
  const { rock } = plant
  return {
    changes: rockEdits(rock.id === null ? removeLaid(rock) : { op: 'remove', id: rock.id }),
  }
}

/** Finds the picked trees and rocks among those that stand now; what is gone drops out. */
import type { TurfTest } from '../../../../course/catalogs/surfaces/turf-test'
import { sameSpot } from '../../../../course/geometry/same-spot'
import { treeSources } from '../../../../course/sources/trees/placed-tree'
import { assignTreeSpecies, type Mix } from '../species/shown-species'
import type { ShownRock } from '../stored/plant-scene'
import type { TreePlace, TreeSet } from '../stored/tree-set'
import {
  keyText,
  type PickedPlant,
  type PickedTree,
  type PlantKey,
  type RockKey,
} from './plant-edits'
import { rockSourceLabel, rockTitle, treeSourceLabel, treeTitle } from './plant-sizes'

const surveyed = new Set<string>(['lidar', 'canopy', 'osm'])

export function pickedPlants(
  keys: readonly PlantKey[],
  sets: readonly TreeSet[],
  rocks: readonly ShownRock[],
  mix: Mix,
  onTurf: TurfTest | null,
): PickedPlant[] {
  if (keys.length === 0) return []
  const trees = treesById(keys, sets)
  return keys.flatMap((key): PickedPlant[] => {
    if (key.kind === 'tree') {
      const place = trees.get(key.id)
      return place ? [pickedTree(place, mix, onTurf)] : []
    }
    const found = rocks.find(({ rock }) => isRock(key, rock))
    if (!found) return []
    const { x, y, d, rock } = found
    const title = rockTitle(rock.diameterM)
    return [{ kind: 'rock', rock, x, y, d, title, origin: rockSourceLabel(rock.source) }]
  })
}

const isRock = (key: RockKey, rock: ShownRock['rock']) =>
  key.id === null
    ? rock.id === null && (rock.sourceRef ?? null) === key.sourceRef && sameSpot(rock, key)
    : rock.id === key.id

function treesById(keys: readonly PlantKey[], sets: readonly TreeSet[]): Map<string, TreePlace> {
  const ids = new Set(keys.flatMap(key => (key.kind === 'tree' ? [key.id] : [])))
  const tiles = new Set([...ids].map(id => id.split(':', 2).join(':')))
  const found = new Map<string, TreePlace>()
  for (const set of sets) {
    const mayHold = set.tiles.size === 0 || [...tiles].some(tile => set.tiles.has(tile))
    for (let index = 0; mayHold && found.size < ids.size && index < set.count; index++) {
      const id = set.ids[index]!
      if (ids.has(id)) found.set(id, { set, index })
    }
  }
  return found
}

function pickedTree({ set, index }: TreePlace, mix: Mix, onTurf: TurfTest | null): PickedTree {
  const source = treeSources[set.source[index]!] ?? 'unknown'
  const crownSet = set.crownKnown?.[index] === 1
  // Stored as short numbers, which would show as 4.300000190734863.
  const metres = (column: Float32Array) => Math.round(column[index]! * 100) / 100
  const heightM = metres(set.height)
  return {
    kind: 'tree',
    id: set.ids[index]!,
    x: set.x[index]!,
    y: set.y[index]!,
    d: metres(set.crown),
    ...assignTreeSpecies(set, index, mix, onTurf),
    heightM,
    crownM: metres(set.crown),
    crownSet,
    crownMeasured: crownSet && surveyed.has(source),
    group: set.group[index]!,
    title: treeTitle(heightM),
    origin: treeSourceLabel(source),
  }
}

export const pickText = (plants: readonly PickedPlant[], keys: readonly PlantKey[]) =>
  plants.length === 0 ? '' : keys.map(keyText).join()

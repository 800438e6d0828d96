/** The species that trees show on the map and are built with in the game. */

import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import type { TurfTest } from '../../../../course/catalogs/surfaces/turf-test'
import type { MixShare } from '../../../../course/catalogs/trees/regional-planting-mixes'
import { pickWeighted } from '../../../../course/catalogs/trees/tree-mix'
import { treeGroups } from '../../../../course/catalogs/trees/tree-numbers'
import { mixHasSpecies, treeSpeciesOf } from '../../../../course/catalogs/trees/tree-species-choice'
import { boxesMeet, isInBox, ringBounds } from '../../../../course/geometry/canvas-geometry'
import type { Point } from '../../../../course/geometry/point'
import { pointInRing } from '../../../../course/geometry/point-in-ring'
import { leafTypes, treeSources } from '../../../../course/sources/trees/placed-tree'
import { treeId, treeTilePosition } from '../../../../course/sources/trees/tree-tile-grid'
import { boxesOf, keepTreesWhere, originOf, type TreeSet } from '../stored/tree-set'

/** Keep the same list while the mix stays the same: all that is remembered here hangs on it. */
export type Mix = readonly Readonly<MixShare>[]

export type ShownSpecies = {
  species: string | null
  /** What the mix gives the tree, or would. */
  assigned: string | null
  /** Set for this tree alone. */
  own: boolean
  /** Picked from the mix once, and still in it. */
  kept: boolean
}

function drawnSpecies(set: TreeSet, index: number, mix: Mix, onTurf: TurfTest | null) {
  const { tile, ...step } = treeTilePosition(set.lon[index]!, set.lat[index]!)
  const species = treeSpeciesOf(
    {
      // By the name that the course will have for it, also while the draft has another.
      id: treeId(tile, step),
      species: null,
      group: set.group[index],
      leafType: leafTypes[set.leaf[index]! - 1] ?? null,
      osm: set.osm[index],
      heightM: set.height[index]! || null,
      crownM: set.crownKnown?.[index] ? set.crown[index]! : null,
      onTurf: onTurf?.([set.x[index]!, set.y[index]!]) ?? false,
    },
    mix,
  )
  return species ?? null
}

/** The species a tree keeps; null when the mix draws one for it. */
function keptSpecies(set: TreeSet, index: number, mix: Mix): string | null {
  const species = set.species[index]!
  return species && (!set.mixPick?.[index] || mixHasSpecies(species, mix)) ? species : null
}

export function assignTreeSpecies(
  set: TreeSet,
  index: number,
  mix: Mix,
  onTurf: TurfTest | null = null,
): ShownSpecies {
  const species = keptSpecies(set, index, mix)
  if (species && set.mixPick?.[index]) return { species, assigned: species, own: false, kept: true }
  const assigned = drawnSpecies(set, index, mix, onTurf)
  return { species: species ?? assigned, assigned, own: species !== null, kept: false }
}

/** Drawing a species takes long: a copy takes over what was drawn for the trees it shares. */
export const speciesOfSet = memoizePerRecord(
  (set: TreeSet, mix: Mix, onTurf: TurfTest | null = null): (string | null)[] => {
    const origin = originOf(set)
    const drawnBefore: readonly (string | null)[] | null = origin
      ? speciesOfSet(origin.from, mix, onTurf)
      : null
    return set.species.map((_, index) => {
      const kept = keptSpecies(set, index, mix)
      if (kept) return kept
      const place = origin?.places[index] ?? -1
      return place >= 0 ? drawnBefore![place]! : drawnSpecies(set, index, mix, onTurf)
    })
  },
)

export type TreeFilter = { species: string | null; source: string | null }
export const noTreeFilter: TreeFilter = { species: null, source: null }
export const treeFilterActive = ({ species, source }: TreeFilter) =>
  species !== null || source !== null

const sources: readonly string[] = treeSources

const filteredSet = memoizePerRecord(
  (
    set: TreeSet,
    species: string | null,
    source: string | null,
    mix: Mix,
    onTurf: TurfTest | null,
  ) => {
    const shown = species === null ? null : speciesOfSet(set, mix, onTurf)
    const wanted = source === null ? null : sources.indexOf(source)
    return keepTreesWhere(
      set,
      index =>
        (wanted === null || set.source[index] === wanted) && (!shown || shown[index] === species),
    )
  },
)

export function filterTreeSets(
  sets: readonly TreeSet[],
  filter: TreeFilter,
  mix: Mix,
  onTurf: TurfTest | null = null,
): TreeSet[] {
  if (!treeFilterActive(filter)) return [...sets]
  return sets.map(set => filteredSet(set, filter.species, filter.source, mix, onTurf))
}

export type NameCount = { name: string; count: number }
export type TreeCounts = { species: readonly NameCount[]; sources: readonly NameCount[] }

const countsOfSet = memoizePerRecord((set: TreeSet, mix: Mix, onTurf: TurfTest | null) => {
  const bySpecies = new Map<string, number>()
  for (const species of speciesOfSet(set, mix, onTurf)) {
    if (species) bySpecies.set(species, (bySpecies.get(species) ?? 0) + 1)
  }
  const bySource = new Map<string, number>()
  for (const place of set.source) {
    const source = sources[place] ?? 'unknown'
    bySource.set(source, (bySource.get(source) ?? 0) + 1)
  }
  return { bySpecies, bySource }
})

export function countSpeciesAndSources(
  sets: readonly TreeSet[],
  mix: Mix,
  onTurf: TurfTest | null = null,
): TreeCounts {
  const counts = sets.map(set => countsOfSet(set, mix, onTurf))
  return {
    species: mostFirst(counts.map(({ bySpecies }) => bySpecies)),
    sources: mostFirst(counts.map(({ bySource }) => bySource)),
  }
}

function mostFirst(parts: readonly ReadonlyMap<string, number>[]): NameCount[] {
  const sums = new Map<string, number>()
  for (const part of parts) {
    for (const [name, count] of part) sums.set(name, (sums.get(name) ?? 0) + count)
  }
  return [...sums]
    .map(([name, count]) => ({ name, count }))
    .sort((a, b) => b.count - a.count || (a.name < b.name ? -1 : 1))
}

/** The trees that stand in any of the outlines. */
export function speciesInside(
  sets: readonly TreeSet[],
  outlines: readonly { points: readonly Point[] }[],
  mix: Mix,
  onTurf: TurfTest | null,
): NameCount[] {
  const rings = outlines.map(({ points }) => ({ box: ringBounds(points), points }))
  const counts = new Map<string, number>()
  for (const set of sets) {
    const near = rings.filter(({ box }) => boxesMeet(box, boxesOf(set).canvas))
    if (near.length === 0) continue
    const species = speciesOfSet(set, mix, onTurf)
    for (let index = 0; index < set.count; index++) {
      const at: Point = [set.x[index]!, set.y[index]!]
      const name = species[index]
      if (!name || !near.some(({ box, points }) => isInBox(at, box) && pointInRing(at, points))) {
        continue
      }
      counts.set(name, (counts.get(name) ?? 0) + 1)
    }
  }
  return mostFirst([counts])
}

/** The longest family word in the species' id. */
function groupOfSpecies(species: string): string | null {
  const id = species.toLowerCase()
  return treeGroups.reduce<string | null>(
    (longest, group) =>
      id.includes(group) && group.length > (longest?.length ?? 0) ? group : longest,
    null,
  )
}

/** The family that a tree placed without a species becomes, by the shares of the mix. */
export function pickSpeciesGroup(mix: Mix, random: () => number = Math.random): string | null {
  const groups = mix.flatMap(({ species, weight }) => {
    const group = weight > 0 ? groupOfSpecies(species) : null
    return group ? [{ species: group, weight }] : []
  })
  return groups.length > 0 ? (pickWeighted(groups, random()) ?? null) : null
}

/** The trees that a course's prepared sources show: single ones, crowns and woods. */

import type { OsmTags } from '../../catalogs/osm-element'
import { roadWidths } from '../../catalogs/surfaces/surface-widths'
import { speciesNumberOf } from '../../catalogs/trees/tree-numbers'
import { chooseSpecies, lonLatSeed } from '../../catalogs/trees/tree-species-choice'
import type { Point } from '../../geometry/point'
import type { ForestRing, OsmCtx, OsmGolf, TreePoint } from '../map/map-context'
import {
  leafCycleOfTags,
  leafTypeOfTags,
  osmTreeOfTags,
  parseOsmRef,
  treeGroupOfTags,
  unknownTree,
} from '../map/osm-tree'
import type { PlacedTree } from './placed-tree'
import { type IndexedPlantingObstacles, indexPlantingObstacles } from './planting-obstacles'
import { plantingPoints } from './planting-points'
import { crownsForForest, forestTypeAt, lendCanopySizes } from './tree-matching'

/** The lists of the prepared sources that trees are read from. */
export interface TreeSources {
  osmCtx: Pick<
    OsmCtx,
    | 'osmTreePoints'
    | 'osmForestRings'
    | 'houseRings'
    | 'landcoverRings'
    | 'roadLines'
    | 'waterRings'
  >
  /**
   * Null or missing golf shapes add no obstacles, so woods may then be planted across them.
   */
  osmGolf?: Pick<OsmGolf, 'tees' | 'greens' | 'fringes' | 'fairways' | 'bunkers'> | null
  /**
   * When present, even as an empty list, these rings take the place of osmCtx.osmForestRings and
   * are not added to them.
   */
  osmForestRingsWithDensity?: ForestRing[] | null
  canopyForestRings?: ForestRing[] | null
  canopyTreePoints?: TreePoint[] | null
}

/** From the canvas to longitude and latitude. */
export type Unprojector = (point: Point) => Point

/**
 * Input points lie on the canvas, while the trees returned carry longitude and latitude. Map trees
 * come last in the result, after the crowns and wood trees that matched none of them.
 */
export function tracedTreesOf(sources: TreeSources, unproject: Unprojector): PlacedTree[] {
  const osmTrees = sources.osmCtx.osmTreePoints.map(({ point, tags, osmRef, treeType }) => {
    const [lon, lat] = unproject(point)
    const tree = osmTreeOfTags(lon, lat, tags, parseOsmRef(osmRef))
    // The species comes from the canvas point's own tree type and overrides whatever the tags
    // gave, even when that choice is null.
    return { ...tree, species: ringSpeciesAt(treeType, point) }
  })
  const canopyTrees = (sources.canopyTreePoints ?? []).map(({ point, tags }): PlacedTree => {
    const [lon, lat] = unproject(point)
    const heightM = leadingSize(tags?.height)
    const crownM = leadingSize(tags?.diameter_crown)
    return { ...unknownTree, lon, lat, heightM, crownM, source: 'canopy' }
  })
  const forestTrees = treesOfForests(sources, unproject)

  // Crowns are thinned by their heights, so trees of unknown height join only after that.
  const candidates = [...canopyTrees, ...forestTrees.filter(tree => tree.heightM)]
  // The first candidate's position decides the forest type for the whole course. Without a
  // candidate, or in a region without a forest type, the crowns pass through unthinned.
  const [reference] = candidates
  const forest = reference && forestTypeAt(reference.lat, reference.lon)
  // With a usable crown table this also replaces each kept tree's crownM by the crown of its
  // height, so a measured canopy diameter does not survive it.
  const crowns = forest ? crownsForForest(candidates, forest).crowns : candidates
  const unmeasured = forestTrees.filter(tree => !tree.heightM)
  // Trees that pair with a map tree are dropped here and lend it their sizes. One without a crown
  // counts as 0 m wide, so it pairs only within 1.5 m; a 6 m crown reaches 4 m.
  return lendCanopySizes(osmTrees, [...crowns, ...unmeasured]).trees
}

function treesOfForests(sources: TreeSources, unproject: Unprojector): PlacedTree[] {
  const rings = [
    ...(sources.osmForestRingsWithDensity ?? sources.osmCtx.osmForestRings),
    ...(sources.canopyForestRings ?? []),
  ]
  // Leaving early saves building the obstacle index when there is nothing to plant.
  if (rings.length === 0) return []
  const obstacles = obstaclesOfSources(sources)
  return rings.flatMap(ring => forestRingTrees(ring, obstacles, unproject))
}

const pavedLandcover = new Set(['concrete', 'asphalt', 'gravel'])
/**
 * The full width, halved below: a road whose surface has no listed width keeps 3.5 m on either
 * side of its line.
 */
const defaultRoadWidthM = 7

/**
 * Everything here stays in canvas coordinates, as do the rings to be planted. Land cover counts
 * only if paved, and the map's own trees are included because they are placed separately.
 */
function obstaclesOfSources({ osmCtx, osmGolf }: TreeSources): IndexedPlantingObstacles {
  const golfRings = osmGolf
    ? [osmGolf.tees, osmGolf.greens, osmGolf.fringes, osmGolf.fairways, osmGolf.bunkers].flat()
    : []
  const paved = osmCtx.landcoverRings.filter(({ surface }) => pavedLandcover.has(surface))
  return indexPlantingObstacles({
    houses: osmCtx.houseRings.map(house => house.points),
    areas: [...golfRings, ...paved.map(ring => ring.points)],
    water: osmCtx.waterRings,
    lines: osmCtx.roadLines.map(({ surface, points }) => ({
      points,
      halfWidthM: (roadWidths.get(surface) ?? defaultRoadWidthM) / 2,
    })),
    trees: osmCtx.osmTreePoints.map(tree => tree.point),
  })
}

function forestRingTrees(
  { points, tags, treeSpacingCm, treeType }: ForestRing,
  obstacles: IndexedPlantingObstacles,
  unproject: Unprojector,
): PlacedTree[] {
  // The ring's source tag decides both the source of its trees and whether they get a group;
  // canopy rings get none.
  const isCanopy = tags?.source === 'canopy'
  // These values are the same for the whole ring; position and species are set for each point
  // below.
  const shared = {
    ...unknownTree,
    heightM: leadingSize(tags?.height),
    group: isCanopy ? null : treeGroupOfTags(tags),
    leafType: leafTypeOfTags(tags),
    leafCycle: leafCycleOfTags(tags),
    source: isCanopy ? ('canopy' as const) : ('generated' as const),
  }
  // A spacing of 450 cm becomes 4.5 m. Zero or none becomes null, which leaves the distance to
  // plantingPoints.
  const spacing = treeSpacingCm ? treeSpacingCm / 100 : null
  return plantingPoints(points, spacing, obstacles).map(point => {
    const [lon, lat] = unproject(point)
    return { ...shared, lon, lat, species: ringSpeciesAt(treeType, point) }
  })
}

/** The number at the start of a tag. */
function leadingSize(text: OsmTags[string] | undefined): number | null {
  // Text after the number is ignored, so "12.5 m" gives 12.5, while "about 12" gives null. Zero
  // and negative sizes also become null, which lets callers test a height by truthiness.
  const size = Number.parseFloat(text ?? '')
  return Number.isFinite(size) && size > 0 ? size : null
}

/** The species that a tree area's own choice gives; a family leaves it to the course's mix. */
function ringSpeciesAt(treeType: string | null | undefined, [x, y]: Point): string | null {
  const choice = treeType?.trim()
  // Blank choices count as no choice.
  if (!choice || choice.startsWith('family:')) return null
  // The seed is made from canvas x and y, despite the helper's name, so the draw depends on where
  // the point lies on the canvas.
  const species = chooseSpecies({ seed: lonLatSeed(x, y), choice }, [])
  // A species without a catalogue number is dropped, since trees are later stored by that number.
  return species && speciesNumberOf(species) ? species : null
}

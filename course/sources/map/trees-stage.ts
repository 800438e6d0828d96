/*
 * Reads single trees, tree rows and forests in longitude and latitude, then projects them.
 * readTrees sorts the elements and gives each its tags and reference; projectTrees takes that
 * result, turns the rows into single trees and cuts the holes out of the forests. Rows are planted
 * only after projection, because their spacing is a distance in projected units.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import {
  type LayerSource,
  type OsmElement,
  type OsmTags,
  osmPoints,
} from '../../catalogs/osm-element'
import { subtractRingsOrKeep } from '../../geometry/hole-cutting'
import type { AxisBox, Line, Point, Projector } from '../../geometry/point'
import { copyRingProvenance } from '../document/shape-provenance'
import { type AreaRing, areaRings, projectHoles } from './area-rings'
import type { ForestRing, TreePoint } from './map-context'
import { elementOsmRef } from './osm-ref'
import { projectLine } from './project-ring'

type Origin = { tags?: OsmTags; osmRef?: string }

/** In longitude and latitude. */
export type TreesRead = {
  trees: TreePoint[]
  rows: (Origin & { line: Line })[]
  forests: (AreaRing & Omit<ForestRing, 'points'>)[]
}

const treeRowSpacingM = 8

/** No avenue is as long: one of its nodes lies astray, and trees along it would fill the memory. */
const longestTreeRowM = 100_000

export async function readTrees(source: LayerSource): Promise<TreesRead> {
  const read: TreesRead = { trees: [], rows: [], forests: [] }
  const { elements } = await source('trees')
  for (const element of elements) {
    const { type, tags = {} } = element
    const osmRef = elementOsmRef(element)
    const origin: Origin = { tags: meaningfulOsmTags(tags), ...(osmRef && { osmRef }) }
    if (type === 'node') {
      // The point is undefined when osmPoints gives back an empty list, and the node is then
      // passed over.
      const [point] = osmPoints([{ lon: element.lon!, lat: element.lat! }])
      if (point && tags.natural === 'tree') read.trees.push({ point, ...origin })
    } else if (type === 'way' && tags.natural === 'tree_row') {
      read.rows.push({ line: osmPoints(element.geometry), ...origin })
    } else if (isForest(tags)) {
      read.forests.push(...forestsOf(element, origin))
    }
  }
  return read
}

const isForest = ({ natural, landuse, landcover }: OsmTags) =>
  natural === 'wood' || landuse === 'forest' || landcover === 'trees'

function forestsOf(element: OsmElement, origin: Origin): TreesRead['forests'] {
  // A missing tag becomes NaN and is dropped below. '250.4' gives 250, while '0.4' rounds to 0 and
  // is dropped too.
  const spacing = Math.round(Number(element.tags?.['teskgolf:tree_spacing_cm']))
  const mix = element.tags?.['teskgolf:tree_mix']
  return areaRings(element).map(area => ({
    ...area,
    ...origin,
    ...(Number.isFinite(spacing) && spacing > 0 && { treeSpacingCm: spacing }),
    ...(mix?.startsWith('mix:') && { treeType: mix }),
  }))
}

export function projectTrees(
  { trees, rows, forests }: TreesRead,
  project: Projector,
  clipBox: AxisBox,
): { trees: TreePoint[]; forests: ForestRing[] } {
  const single = trees.map(tree => ({ ...tree, point: project(tree.point[0], tree.point[1]) }))
  const planted = rows.flatMap(({ line, ...origin }) =>
    pointsAlong(projectLine(line, project)).map(point => ({ point, ...origin })),
  )
  return {
    trees: [...single, ...planted],
    forests: forests.flatMap(({ ring, holes, ...forest }) => {
      const projected = projectLine(ring, project)
      // Cutting holes changes the outline, so the ring's provenance is carried over only when
      // there are none.
      if (holes.length === 0) copyRingProvenance(projected, ring)
      const pieces = subtractRingsOrKeep(projected, projectHoles(holes, project), clipBox)
      // A forest cut into several pieces gives its tags and tree settings to each of them.
      return pieces.map(points => ({ points, ...forest }))
    }),
  }
}

function pointsAlong(line: Line): Point[] {
  const [first] = line
  if (!first) return []
  // The first node gets a tree even when the line has no other.
  const points: Point[] = [[first[0], first[1]]]
  let walked = 0
  for (let index = 1; index < line.length; index++) {
    const [x1, y1] = line[index - 1]!
    const [x2, y2] = line[index]!
    const length = Math.hypot(x2 - x1, y2 - y1)
    if (length === 0) continue
    // The whole row is given up, with the trees already placed on earlier segments.
    if (walked + length > longestTreeRowM) return []
    // Marks count from the start of the row, not from each node, so the spacing carries on around
    // corners. With two segments of 10, the first holds the mark at 8; the second holds 16, at (16
    // - 10) / 10 = 0.6 of its length, and 24 lies past the end.
    for (let mark = points.length * treeRowSpacingM; mark <= walked + length; ) {
      const along = (mark - walked) / length
      points.push([x1 + (x2 - x1) * along, y1 + (y2 - y1) * along])
      mark = points.length * treeRowSpacingM
    }
    walked += length
  }
  return points
}

import { isCartPath, meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import { type LayerSource, type OsmTags, osmPoints } from '../../catalogs/osm-element'
import { osmSurfaceClass, stepsKindOf } from '../../catalogs/surfaces/surface-classes'
import type { Projector } from '../../geometry/point'
import { attachRingOrigin } from '../document/shape-provenance'
import type { RoadLine } from './map-context'
import { elementOsmRef } from './osm-ref'
import { projectRing } from './project-ring'

const pavedPaths = new Set(['footway', 'pedestrian', 'cycleway'])
const groundPaths = new Set(['path', 'bridleway'])

const highwayClasses = new Map([
  ['motorway', 'motorway'],
  ['trunk', 'motorway'],
  ['motorway_link', 'motorway'],
  ['trunk_link', 'motorway'],
  ['primary', 'boulevard'],
  ['secondary', 'boulevard'],
  ['primary_link', 'boulevard'],
  ['secondary_link', 'boulevard'],
  ['tertiary', 'street'],
  ['tertiary_link', 'street'],
  ['unclassified', 'street'],
  ['residential', 'street'],
  ['living_street', 'street'],
  ['service', 'service_road'],
  ['track', 'track'],
])

export function roadSurfaceOf(highway: string, tags: OsmTags): string {
  if (highway === 'steps') return stepsKindOf(tags)
  if (isCartPath(tags) || pavedPaths.has(highway)) return osmSurfaceClass(tags, 'concrete')
  if (groundPaths.has(highway)) return osmSurfaceClass(tags, 'dirt')
  return highwayClasses.get(highway) ?? 'road'
}

export const isBridgeRoad = ({ bridge }: OsmTags) => !!bridge && bridge !== 'no'

/** The lines are in longitude and latitude still. */
export async function readRoads(source: LayerSource): Promise<RoadLine[]> {
  const { elements } = await source('roads')
  return elements.flatMap(element => {
    const { type, tags, geometry } = element
    const points = osmPoints(geometry)
    if (type !== 'way' || !tags?.highway || points.length === 0) return []
    const osmRef = elementOsmRef(element)
    return [
      {
        surface: roadSurfaceOf(tags.highway, tags),
        isBridge: isBridgeRoad(tags),
        tags: meaningfulOsmTags(tags),
        ...(osmRef && { osmRef }),
        points: attachRingOrigin(points, element, 'line'),
      },
    ]
  })
}

export function projectRoads(roads: readonly RoadLine[], project: Projector): RoadLine[] {
  return roads.map(road => ({ ...road, points: projectRing(road.points, project) }))
}

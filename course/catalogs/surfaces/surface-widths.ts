import { isCartPath } from '../buildings/osm-tags'
import type { OsmTags } from '../osm-element'

/** Widths in metres of everything that is drawn as a line or strip. */

export const roadWidths: ReadonlyMap<string, number> = new Map(
  Object.entries({
    motorway: 14,
    boulevard: 10,
    street: 6.5,
    service_road: 4,
    track: 3,
    road: 7,
    pedestrian: 4,
    cycleway: 2.5,
    bridleway: 2,
    footway: 1.8,
    path: 1.8,
    cart_path: 2,
    concrete: 2,
    asphalt: 2,
    gravel: 2,
    dirt: 2,
  }),
)

/** By the value of a path's map `highway` tag. */
const pathWidths: ReadonlyMap<string, number> = new Map(
  Object.entries({ pedestrian: 4, cycleway: 2.5, bridleway: 2, footway: 1.8, path: 1.8 }),
)

export const lineSurfaceWidths: ReadonlyMap<string, number> = new Map(
  Object.entries({
    fence: 0.3,
    chainlink: 0.3,
    wood: 0.3,
    picket: 0.3,
    railing: 0.3,
    guard_rail: 0.3,
    wall: 0.4,
    stone_wall: 0.4,
    hedge: 0.8,
    railway: 3,
    power_line: 0.5,
    sidewalk: 1.65,
    steps: 1.5,
    steps_metal: 1.5,
    steps_wood: 1.5,
  }),
)

/** By a bridge shape's `bridgeType`. */
export const bridgeWidths: ReadonlyMap<string, number> = new Map(
  Object.entries({ road_bridge: 7, path_bridge: 2 }),
)

export const semiRoughWidthM = 1.5

/** Two feet. */
export const collarWidthM = 0.6096

export function pathWidthOf(tags: OsmTags): number {
  if (isCartPath(tags)) return 2
  return pathWidths.get(tags.highway ?? '') ?? 2
}

/** The radius, in metres, of shapes that are single points. */
export const defaultPointRadius = (surface: string) => (surface === 'trees' ? 2.5 : 3)

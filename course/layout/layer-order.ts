/**
 * The layers of a course in the order in which they are painted, bottom first. The builder makes
 * them in this order; a shape that is the first of its kind finds its layer's place by it.
 */

import type { LayoutLayer } from './layout-document'
import { roadLayerNames } from './lines/road-layers'

const ground = [
  'Course Background',
  'Course Ground',
  'Course Rough',
  'Course Building Rough',
  'Tree Ground',
  'OSM Beaches',
  'OSM Rock',
]

/** These are painted once more after the water, for the golf on islands. */
const belowPineStraw = ['OSM Roughs', 'OSM Dirt', 'OSM Gravel', 'OSM Fairway Semi Rough']
const onPineStraw = [
  'OSM Fairways',
  'OSM Fringes',
  'OSM Green Collars',
  'OSM Tees',
  'OSM Bunkers',
  'OSM Greens',
  'OSM Cart Path Areas',
]
const golf = [...belowPineStraw, ...onPineStraw]
const secondTime = (name: string) => `${name}#2`

const layerOrder = [
  ...ground,
  ...belowPineStraw,
  'Pine Straw',
  'Tree Pine Straw',
  ...onPineStraw,
  'OSM Parking',
  'Parking Tiers',
  ...roadLayerNames.values(),
  'OSM Water',
  'OSM Water Islands',
  ...golf.map(secondTime),
  'OSM Bridges',
  'OSM Houses',
  'OSM Landmarks',
  'OSM Infrastructure',
  'OSM Sidewalk Ways',
  'OSM Hazards',
  'Water Penalty Areas',
  'Auto Hazards',
  'Out of Bounds',
]

const heights = new Map(layerOrder.map((name, height) => [name, height]))

const openings = ' Islands'

/** Higher numbers are painted later; undefined for layers that have no place of their own. */
export function layerHeight({ id, name }: Pick<LayoutLayer, 'id' | 'name'>): number | undefined {
  const own = heights.get(name)
  if (own === undefined && name.endsWith(openings)) {
    // Openings lie on the surface that they are in.
    const around = layerHeight({ id, name: name.slice(0, -openings.length) })
    return around === undefined ? undefined : around + 0.5
  }
  const isSecond = id.endsWith('#2')
  return (isSecond ? heights.get(secondTime(name)) : undefined) ?? own
}

/** Fairways and what lies on them are painted over the pine straw. */
export const isOnPineStraw = (name: string) => onPineStraw.includes(name)

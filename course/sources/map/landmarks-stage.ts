/*
 * Turns the elements of the landmarks layer into points with a type, and in a second step projects
 * them. The type comes from the tags, with objects placed by players recognised before the map's
 * own. Reading leaves the points in longitude and latitude, so projectLandmarks has to run before
 * they can be used on the canvas, and only once.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import {
  type LayerSource,
  type OsmElement,
  type OsmTags,
  osmPoints,
} from '../../catalogs/osm-element'
import { ringCentroid } from '../../geometry/canvas-geometry'
import type { Point, Projector } from '../../geometry/point'
import { isUuidText } from '../document/uuid-text'
import type { Landmark } from './map-context'
import { elementOsmRef } from './osm-ref'
import { isCustomAssetTags, isPlacedObjectTags, libraryObjectOf } from './placed-objects'

export type LandmarkKind = { type: string; source: string }

/**
 * Keys are whole "key=value" texts, so one table serves several tag keys and its key doubles as
 * the source.
 */
const landmarkTypes = new Map([
  ['man_made=communications_tower', 'radio_tower'],
  ['man_made=water_tower', 'water_tower'],
  ['man_made=mast', 'mast'],
  ['man_made=lighthouse', 'lighthouse'],
  ['man_made=windmill', 'windmill'],
  ['man_made=silo', 'silo'],
  ['man_made=storage_tank', 'storage_tank'],
  ['power=tower', 'power_tower'],
  ['highway=traffic_signals', 'traffic_signal'],
  ['highway=give_way', 'give_way'],
  ['highway=bus_stop', 'bus_stop'],
  ['highway=street_lamp', 'lamp_post'],
  ['highway=stop', 'stop'],
  ['highway=crossing', 'crossing'],
  ['highway=motorway_junction', 'motorway_junction'],
])

/**
 * Player objects are asked first, so map tags they also carry cannot change their type.
 * man_made=tower is handed over entirely to towerTypeOf, which always finds a type. Undefined
 * means that the element is no landmark.
 */
export function landmarkKindOf(tags: OsmTags | undefined): LandmarkKind | undefined {
  if (!tags) return undefined
  if (isCustomAssetTags(tags)) return { type: 'customAsset', source: 'player custom asset' }
  const objectType = libraryObjectOf(tags)
  if (objectType) return { type: objectType, source: 'player library object' }
  if (tags.man_made === 'tower') return towerTypeOf(tags)
  // In this order: a water tower that carries a lamp is a water tower.
  for (const key of ['man_made', 'power', 'highway']) {
    const source = `${key}=${tags[key]}`
    const type = landmarkTypes.get(source)
    if (type) return { type, source }
  }
  return tags.power === 'generator' && tags['generator:source'] === 'wind'
    ? { type: 'wind_turbine', source: 'power=generator+wind' }
    : undefined
}

const towerTypes = new Map([
  ['communication', 'radio_tower'],
  ['observation', 'observation_tower'],
  ['watchtower', 'observation_tower'],
  ['cooling', 'cooling_tower'],
  ['bell_tower', 'bell_tower'],
  ['minaret', 'bell_tower'],
  ['campanile', 'bell_tower'],
])

function towerTypeOf(tags: OsmTags): LandmarkKind {
  const use = tags['tower:type'] ?? ''
  // A service tag counts only on a tower whose type is "communication". Television is asked before
  // mobile phones, so a mast tower carrying both is a tv_tower, and one carrying neither falls
  // through to radio_tower.
  const carries = (service: string) =>
    use === 'communication' && tags[`communication:${service}`] === 'yes'
  if (carries('television')) {
    return { type: 'tv_tower', source: 'man_made=tower+communication:television' }
  }
  if (carries('mobile_phone')) {
    return { type: 'cell_tower', source: 'man_made=tower+communication:mobile_phone' }
  }
  // tower:type=minaret gives bell_tower; an unknown or missing type gives a plain tower.
  const type = towerTypes.get(use)
  return type
    ? { type, source: `man_made=tower+tower:type=${use}` }
    : { type: 'tower', source: 'man_made=tower' }
}

/** The points are in longitude and latitude still. */
export async function readLandmarks(source: LayerSource): Promise<Landmark[]> {
  const { elements } = await source('landmarks')
  return elements.flatMap(element => {
    const kind = landmarkKindOf(element.tags)
    const point = placeOf(element)
    if (!kind || !point) return []
    // Only a number at the start is read: "12.5 m" gives 12.5, while "about 20" gives NaN and the
    // height is left out.
    const heightM = Number.parseFloat(/^\s*([\d.]+)/.exec(element.tags?.height ?? '')?.[1] ?? '')
    return [
      {
        ...kind,
        point,
        ...(Number.isFinite(heightM) && { heightM }),
        tags: meaningfulOsmTags(element.tags),
        ...identityOf(element),
      },
    ]
  })
}

/**
 * A node stands where it is and a way at the centroid of its points. Other element types, and ways
 * without points, have no place, and readLandmarks then skips them.
 */
function placeOf({ type, lon, lat, geometry }: OsmElement): Point | undefined {
  if (type === 'node') return osmPoints([{ lon: lon!, lat: lat! }])[0]
  const points = type === 'way' ? osmPoints(geometry) : []
  return points.length > 0 ? ringCentroid(points) : undefined
}

/**
 * A UUID becomes the landmark's own id, in lower case so that spellings compare equal. A numeric
 * id becomes a map reference instead, and any other id gives neither.
 */
function identityOf({ type, id }: OsmElement): Pick<Landmark, 'id' | 'osmRef'> {
  if (isUuidText(id)) return { id: id.toLowerCase() }
  const osmRef = typeof id === 'number' ? elementOsmRef({ type, id }) : undefined
  return osmRef ? { osmRef } : {}
}

/** The map's offset does not apply to what players placed themselves. */
export function projectLandmarks(
  landmarks: readonly Landmark[],
  project: Projector,
  projectGround: Projector,
): Landmark[] {
  // Each landmark is copied, so the list that was read keeps its longitude and latitude.
  return landmarks.map(landmark => {
    const [lon, lat] = landmark.point
    const place = isPlacedObjectTags(landmark.tags) ? projectGround : project
    return { ...landmark, point: place(lon, lat) }
  })
}

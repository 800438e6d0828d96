/*
 * Turns the elements of the "houses" layer into projected house records, one for each outer ring.
 * A building record stored in the tags takes precedence over what the map says, and the tags that
 * carry it are not passed on. Footprints below a minimum area can be left out at the end, with a
 * line in the log when that happens.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import type { LayerSource, OsmElement } from '../../catalogs/osm-element'
import type { Projector } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import { setRingTitle } from '../document/shape-provenance'
import { outerRings } from './area-rings'
import { readBuildingRecord } from './building-record'
import { buildingTypeOf } from './building-type'
import { buildingTypes, type HouseRecord } from './map-context'
import { elementOsmRef } from './osm-ref'
import { projectRing } from './project-ring'
import { projectRoofFaces, readRoofFaces } from './roof-faces'

export async function houseStage(
  source: LayerSource,
  project: Projector,
  minAreaM2 = 0,
): Promise<HouseRecord[]> {
  const { elements } = await source('houses')
  const houses = elements.flatMap(element => housesOf(element, project))
  // Written as a negation so that NaN, like zero or a negative number, turns the filter off.
  // Otherwise a footprint of exactly the minimum is kept.
  if (!(minAreaM2 > 0)) return houses
  const kept = houses.filter(({ points }) => ringArea(points) >= minAreaM2)
  const dropped = houses.length - kept.length
  if (dropped > 0) {
    console.log(
      `[osmHouses] filtered ${dropped}/${houses.length} building(s) below ${minAreaM2} m² (kept ${kept.length})`,
    )
  }
  return kept
}

function housesOf(element: OsmElement, project: Projector): HouseRecord[] {
  const elementTags = element.tags ?? {}
  const { building } = elementTags
  // Mappers write "no" where something looks like a building and is none.
  if (!building || building === 'no') return []
  // The two stored texts are parsed below, so they are taken out here and do not show up among the
  // house's tags.
  const {
    'teskgolf:roof_faces': facesText,
    'teskgolf:building': recordText,
    ...others
  } = meaningfulOsmTags(elementTags) ?? {}
  const faces = readRoofFaces(facesText)
  const record = readBuildingRecord(recordText)
  // The record's type counts only if it is in the known list; otherwise the type is worked out
  // from the map tags.
  const type = buildingTypes.find(known => known === record?.type)
  const osmRef = elementOsmRef(element)
  return outerRings(element).map(ring => {
    // Projected anew for each ring, just as the record is cloned for each, so that houses from one
    // element do not share them.
    const roofFaces = faces && projectRoofFaces(faces, project)
    return {
      points: setRingTitle(projectRing(ring, project), record?.title),
      type: type ?? buildingTypeOf(building, elementTags),
      source: `building=${building}`,
      ...(Object.keys(others).length > 0 && { tags: others }),
      ...(osmRef && { osmRef }),
      ...(roofFaces && { roofFaces }),
      ...(record && buildingFields(structuredClone(record))),
    }
  })
}

/**
 * Mesh, scheme and spacing move up to the house itself, and what is left stays under `building`.
 * The type is taken out because housesOf has already decided it.
 */
function buildingFields({
  mesh,
  scheme,
  spacingCm,
  type: _type,
  ...building
}: NonNullable<ReturnType<typeof readBuildingRecord>>): Partial<HouseRecord> {
  return {
    building,
    ...(mesh && { mesh }),
    ...(scheme && { scheme }),
    ...(spacingCm && { spacingCm }),
  }
}

/*
 * Reads the landcover layer in two steps: readLandcover sorts elements into shore lines and areas
 * in longitude and latitude, and projectLandcover turns both into projected rings. Lines become
 * bands of fixed width; areas have their holes cut out. Title, plant and rock cover and shaping
 * travel in the tags until projection, where they move from the tags onto the ring.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import { isClosedRing, type LayerSource, type OsmTags, osmPoints } from '../../catalogs/osm-element'
import { subtractRingsOrKeep } from '../../geometry/hole-cutting'
import type { AxisBox, Line, Projector, Ring } from '../../geometry/point'
import { readShapingTag } from '../document/curve-tag'
import type { RingLook } from '../document/prepared-sources'
import { setRingLook, setRingOsmRef, setRingTitle } from '../document/shape-provenance'
import { type AreaRing, areaRings, projectHoles } from './area-rings'
import { type LandcoverClass, landcoverOf } from './landcover-class'
import type { LandcoverRing } from './map-context'
import { elementOsmRef } from './osm-ref'
import { projectLine, projectRing } from './project-ring'
import { shoreBand } from './shore-band'

type Entry = LandcoverClass & { tags?: OsmTags }

/** In longitude and latitude. */
export type LandcoverRead = {
  shores: (Entry & { line: Line })[]
  areas: (Entry & AreaRing & { osmRef?: string })[]
}

const shoreWidthM = 10

export async function readLandcover(source: LayerSource): Promise<LandcoverRead> {
  const read: LandcoverRead = { shores: [], areas: [] }
  const { elements } = await source('landcover')
  for (const element of elements) {
    const landcover = landcoverOf(element.tags)
    if (!landcover) continue
    const tags = meaningfulOsmTags(element.tags)
    const natural = element.tags?.natural
    const line = osmPoints(element.geometry)
    // A coastline counts as a line even when it closes on itself, while a closed cliff goes on to
    // become an area. Among open ways only coastlines and cliffs with two or more points are kept;
    // an open meadow, for one, is skipped.
    if (element.type === 'way' && (natural === 'coastline' || !isClosedRing(line))) {
      if ((natural === 'coastline' || natural === 'cliff') && line.length >= 2) {
        const source = `natural=${natural} (shore band)`
        read.shores.push({ surface: 'rocks', source, tags, line })
      }
      continue
    }
    const osmRef = elementOsmRef(element)
    read.areas.push(...areaRings(element).map(area => ({ ...landcover, tags, osmRef, ...area })))
  }
  return read
}

export function projectLandcover(
  { shores, areas }: LandcoverRead,
  project: Projector,
  clipBox: AxisBox,
): LandcoverRing[] {
  // Coastlines are read but get no band here; what remains of the shores is cliffs.
  const bands = shores
    .filter(({ tags }) => tags?.natural !== 'coastline')
    .map(({ line, ...entry }) => ({
      ...entry,
      points: shoreBand(projectLine(line, project), shoreWidthM),
    }))
  return [...bands, ...areas.flatMap(area => projectArea(area, project, clipBox))]
}

function projectArea(
  { ring, holes, osmRef, tags: allTags, surface, source }: LandcoverRead['areas'][number],
  project: Projector,
  clipBox: AxisBox,
): LandcoverRing[] {
  // These tags are taken out of what the ring shows as its tags. The shaping is read from the full
  // set below, so its value is not needed here.
  const {
    'tesk:title': title,
    'tesk:plantCover': plantCover,
    'tesk:rockCover': rockCover,
    'tesk:shaping': _shaping,
    ...others
  } = allTags ?? {}
  const tags = Object.keys(others).length > 0 ? others : undefined
  const shaping = readShapingTag(allTags)
  const look: RingLook = {
    ...numberUnder('plantCoverPct', plantCover),
    ...numberUnder('rockCoverPct', rockCover),
    ...(shaping && { shaping }),
  }
  const entry = (points: Ring) => ({ surface, source, tags, points: setRingTitle(points, title) })
  // On the ring as it was mapped, since what is later made of it looks there.
  if (holes.length === 0) return [entry(projectRing(setRingLook(ring, look), project))]
  // Cutting holes can yield several rings, so the map reference, the look and the title are set on
  // each piece after the cut.
  const pieces = subtractRingsOrKeep(
    projectLine(ring, project),
    projectHoles(holes, project),
    clipBox,
  )
  return pieces.map(points => entry(setRingLook(setRingOsmRef(points, osmRef), look)))
}

/**
 * Blank text is caught first because Number would turn it into 0. "40" gives 40; "40%" is no
 * number and leaves the key out, so a missing value and an unreadable one look the same.
 */
function numberUnder(key: string, text: string | undefined): Record<string, number> {
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? { [key]: value } : {}
}

/*
 * Turns the elements of the 'water' layer into projected lakes, seas, islands and waterway lines,
 * all collected in one result. For each element, waterOf reads the tags once and hands back a
 * function that gives every ring its own record. That record is attached to the ring while it is
 * still in longitude and latitude. projectWater comes last, because it reads the record back from
 * the projected ring and moves the stretches along with it.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import {
  isClosedRing,
  type LayerSource,
  type OsmElement,
  type OsmMember,
  type OsmTags,
  osmPoints,
} from '../../catalogs/osm-element'
import { samePoint } from '../../geometry/canvas-geometry'
import type { Line, Point, Projector, Ring } from '../../geometry/point'
import { readShapingTag } from '../document/curve-tag'
import type { RingLook, WaterKind, WaterRecord } from '../document/prepared-sources'
import {
  attachRingOrigin,
  ringWaterOf,
  setRingLook,
  setRingWater,
  setRingWaterKind,
} from '../document/shape-provenance'
import type { WaterResult, WaterwayLine } from './map-context'
import { elementOsmRef } from './osm-ref'
import { projectRing } from './project-ring'
import { ringMembers } from './ring-members'
import {
  parseWaterStretches,
  type WaterGeometry,
  waterKindFor,
  waterRecordFromTags,
  waterTagKeys,
  withoutWaterTags,
} from './water-tags'

const widthsKey = 'teskgolf:widths'

export async function waterStage(source: LayerSource, project: Projector): Promise<WaterResult> {
  const result: WaterResult = { rings: [], oceanRings: [], islands: [], lines: [] }
  const { elements } = await source('water')
  for (const element of elements) {
    if (element.type === 'way') addWay(result, element, project)
    else if (element.type === 'relation') addRelation(result, element, project)
  }
  return result
}

/** What the element's tags say of its rings. */
type Water = {
  kind: WaterKind
  look?: RingLook
  /**
   * For the ring that begins at the given place among all the element's points; without one, its
   * points lie anywhere among them.
   */
  recordOf: (ring: Line, from?: number) => WaterRecord | undefined
}

function waterOf(element: OsmElement, geometry: WaterGeometry, points: Line): Water {
  const tags = element.tags ?? {}
  const kind = waterKindFor(tags[waterTagKeys.kind], tags, geometry)
  const shaping = readShapingTag(tags)
  const look = shaping && { shaping }
  // Without a hazard tag the rings get a kind and perhaps a look, but no record.
  if (!tags[waterTagKeys.hazard]) return { kind, look, recordOf: () => undefined }
  const record = waterRecordFromTags(tags, elementOsmRef(element))
  const allStretches = parseWaterStretches(tags[waterTagKeys.stretches], points) ?? []
  // A place can occur more than once among the points, so the search by place looks only at
  // entries that have a bank; an empty entry can't hide one.
  const withBank = allStretches.filter(({ banks }) => banks.some(bank => bank !== null))
  const stretchAt = (at: Point) =>
    withBank.find(stretch => samePoint(stretch.at, at)) ?? { at, banks: [null] }
  return {
    kind,
    look,
    recordOf(ring, from) {
      // With a known start the entries are taken by position: from 4, a ring of three points gets
      // entries 4 to 6. Otherwise each point is looked up by its place, and one that isn't found
      // gets a single null bank.
      const stretches =
        from === undefined ? ring.map(stretchAt) : allStretches.slice(from, from + ring.length)
      const hasBank = stretches.some(({ banks }) => banks.some(bank => bank !== null))
      return { ...record, kind, ...(hasBank && { stretches }) }
    },
  }
}

function addWay(result: WaterResult, element: OsmElement, project: Projector) {
  const points = osmPoints(element.geometry)
  if (points.length === 0) return
  // Only the tags left over decide what the element is; waterOf goes back to element.tags for the
  // water's own keys.
  const tags = withoutWaterTags(element.tags ?? {})
  if (isWaterArea(tags)) {
    const water = waterOf(element, 'area', points)
    attachRingOrigin(points, element, 'polygon')
    addArea(result, points, water, 0, project)
  } else if (tags.waterway) {
    // A waterway is a single line, so its entries begin at 0.
    const water = waterOf(element, 'line', points)
    attachRingOrigin(points, element, 'line')
    setRingLook(setRingWater(points, water.recordOf(points, 0)), water.look)
    result.lines.push(waterwayLine(element, tags, points, project))
  }
}

function addArea(
  result: WaterResult,
  ring: Ring,
  water: Water,
  from: number | undefined,
  project: Projector,
) {
  // All of this must be set before projectWater runs, or the projected ring would lack it.
  setRingWater(ring, water.recordOf(ring, from))
  setRingWaterKind(setRingLook(ring, water.look), water.kind)
  const rings = water.kind === 'sea' ? result.oceanRings : result.rings
  rings.push(projectWater(ring, project))
}

function isWaterArea({ leisure, water, natural, landuse, waterway }: OsmTags): boolean {
  // A pool is no water area here, even when it is also tagged natural=water.
  if (leisure === 'swimming_pool' || water === 'swimming_pool') return false
  return (
    natural === 'water' ||
    landuse === 'reservoir' ||
    landuse === 'basin' ||
    waterway === 'riverbank' ||
    waterway === 'dock' ||
    waterway === 'boatyard'
  )
}

function waterwayLine(
  element: OsmElement,
  tags: OsmTags,
  line: Line,
  project: Projector,
): WaterwayLine {
  const { [widthsKey]: widthsText, ...others } = tags
  // Read from the element, because `tags` has been through withoutWaterTags. Any value but river
  // or stream gives way to the waterway tag.
  const ownKind = element.tags?.[waterTagKeys.kind]
  const widths = parseWidthsTag(widthsText)
  // Widths count only when there is one entry per node. On three nodes, '4;;6' gives samples at
  // the first and the last.
  const samples = (widths?.length === line.length ? widths : []).flatMap(
    (width, index): [number, number, number][] => {
      const [x, y] = project(line[index]![0], line[index]![1])
      return width !== undefined && Number.isFinite(x) && Number.isFinite(y) ? [[x, y, width]] : []
    },
  )
  return {
    surface: 'river',
    kind: ownKind === 'river' || ownKind === 'stream' ? ownKind : tags.waterway!,
    tags: meaningfulOsmTags(others),
    points: projectWater(line, project),
    ...(samples.length > 0 && { widthSamples: samples }),
  }
}

/** A width in metres per node, missing where the text has an empty entry. */
function parseWidthsTag(text: string | undefined): (number | undefined)[] | undefined {
  if (!text) return undefined
  // An empty entry must not reach Number, which would make it 0 and void the whole tag below.
  const widths = text.split(';').map(entry => (entry.trim() ? Number(entry) : undefined))
  // NaN fails the comparison too, so one bad entry, as in '4;x;6', discards all widths.
  const isValid = widths.every(width => width === undefined || (width > 0 && width < Infinity))
  return isValid ? widths : undefined
}

function addRelation(result: WaterResult, element: OsmElement, project: Projector) {
  const allPoints: Line = []
  const starts = new Map<OsmMember, number>()
  for (const member of element.members ?? []) {
    // Where the member's points begin in allPoints: members of 5 and 3 points start at 0 and 5. A
    // member absent from this map has no start, and recordOf then goes by place.
    starts.set(member, allPoints.length)
    for (const point of osmPoints(member.geometry)) allPoints.push(point)
  }
  const water = waterOf(element, 'area', allPoints)
  for (const member of ringMembers(element)) {
    const ring = osmPoints(member.geometry)
    const from = starts.get(member)
    // An outer ring needs only points, while an inner one must be closed and is left out of a sea.
    if (member.role === 'outer' && ring.length > 0) {
      attachRingOrigin(ring, element, 'polygon', member)
      addArea(result, ring, water, from, project)
    } else if (member.role === 'inner' && water.kind !== 'sea' && isClosedRing(ring)) {
      attachRingOrigin(ring, element, 'polygon', member)
      // An island gets the water's record, but neither its look nor its kind.
      setRingWater(ring, water.recordOf(ring, from))
      result.islands.push(projectWater(ring, project))
    }
  }
}

/** The shore's stretches name nodes by their place, so they move with the ring. */
function projectWater(ring: Line, project: Projector): Line {
  const projected = projectRing(ring, project)
  const water = ringWaterOf(projected)
  if (!water?.stretches) return projected
  // A stretch whose place has no finite projection is dropped.
  const stretches = water.stretches
    .map(({ at, banks }) => ({ at: project(at[0], at[1]), banks }))
    .filter(({ at }) => at.every(Number.isFinite))
  // The record is copied, so the one with stretches in longitude and latitude stays as it was.
  return setRingWater(projected, { ...water, stretches })
}

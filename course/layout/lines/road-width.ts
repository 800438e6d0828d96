/*
 * Turns a road class and its map tags into a drawing width in metres. Path classes go to the path
 * lookup, and a class without a lane row gets its steps width or the fallback. For the rest a
 * plausible width tag wins; otherwise lanes are counted, multiplied by the lane width and topped
 * up with a fixed extra.
 */
import type { OsmTags } from '../../catalogs/osm-element'
import { pathSurfaces, stepsSurfaces } from '../../catalogs/surfaces/surface-classes'
import { lineSurfaceWidths, pathWidthOf } from '../../catalogs/surfaces/surface-widths'

interface Lanes {
  laneM: number
  extraM: number
  usual: number
  least: number
  oneWay: number
}

const laneRows = new Map<string, Lanes>([
  ['motorway', { laneM: 3.7, extraM: 3.5, usual: 2, least: 2, oneWay: 2 }],
  ['boulevard', { laneM: 3.5, extraM: 3, usual: 2, least: 2, oneWay: 2 }],
  ['street', { laneM: 3.5, extraM: 2, usual: 2, least: 2, oneWay: 1 }],
  ['road', { laneM: 3.5, extraM: 2, usual: 2, least: 2, oneWay: 1 }],
  ['service_road', { laneM: 3, extraM: 1, usual: 1, least: 1, oneWay: 1 }],
  ['track', { laneM: 3, extraM: 0, usual: 1, least: 1, oneWay: 1 }],
])

const oneWayValues = new Set(['yes', 'true', '1', '-1', 'reversible'])
const openRoads = new Set(['motorway', 'boulevard', 'street', 'road'])
const unknownWidthM = 7
const metresPerFoot = 0.3048
const widthRange = { min: 2, max: 40 }

const wordOf = (tag: string | undefined) => tag?.trim().toLowerCase() ?? ''

/** The width in metres at which a road, path or flight of steps is drawn. */
export function roadWidthOf(surface: string, tags: OsmTags = {}): number {
  if (pathSurfaces.includes(surface)) return pathWidthOf(tags)
  const lanes = laneRows.get(surface)
  if (!lanes) {
    return (stepsSurfaces.includes(surface) && lineSurfaceWidths.get(surface)) || unknownWidthM
  }
  const tagged = taggedWidth(wordOf(tags.width))
  if (tagged !== undefined) return tagged

  const isOneWay = oneWayValues.has(wordOf(tags.oneway))
  const isLink = tags.highway?.endsWith('_link') ?? false
  const usual = isLink ? 1 : isOneWay ? lanes.oneWay : lanes.usual
  const least = isOneWay || isLink ? 1 : lanes.least
  const counted = Number.parseInt(tags.lanes ?? '', 10)
  // Absent or unreadable lanes parse to NaN, which fails the test and leaves the usual count. A
  // two-way street tagged with one lane is still drawn with two: 2 * 3.5 + 2 = 9 m.
  return Math.max(least, counted > 0 ? counted : usual) * lanes.laneM + lanes.extraM
}

function taggedWidth(text: string): number | undefined {
  const isFeet = text.includes('ft') || text.includes("'")
  // Only the leading number is read, so "24 ft" gives 24 * 0.3048 = 7.3 m. Text without one gives
  // NaN, which fails both comparisons below.
  const width = Number.parseFloat(text) * (isFeet ? metresPerFoot : 1)
  return width >= widthRange.min && width <= widthRange.max ? width : undefined
}

/** Roads above ground that bound a course. */
export function isOpenRoad(surface: string, tags?: OsmTags): boolean {
  return openRoads.has(surface) && (tags?.tunnel ?? 'no') === 'no'
}

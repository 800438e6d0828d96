/**
 * Objects that players place on a course: furniture from the catalog and models of their own.
 * Both are landmarks whose tags say what they are.
 */
import { furnitureTypeOf } from '../../catalogs/buildings/furniture'
import type { OsmTags } from '../../catalogs/osm-element'
import { ringBounds } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'

/** Metres between objects that are laid over an area or along a line. */
export const libraryObjectSpacing = { min: 1, max: 50, default: 4 } as const
export const placementScaleRange = { min: 0.01, max: 100 } as const
export const furnitureScaleRange = { min: 0.25, max: 4 } as const

const mostPlacements = 200
const triesPerPlacement = 30

export type Placement = { point: Point; yawDeg: number }

type PlacedObject = { key: string; yawDeg: number; scale: number; aboveGroundM?: number | null }

export function libraryObjectTags({
  objectType,
  ...placed
}: PlacedObject & { objectType: string }): OsmTags {
  return { 'teskgolf:library_object': objectType, key: placed.key, ...placementTags(placed) }
}

export function customAssetTags({
  assetId,
  contentHash,
  ...placed
}: PlacedObject & { assetId: string; contentHash: string }): OsmTags {
  return {
    'teskgolf:custom_asset': 'yes',
    key: placed.key,
    assetId,
    contentHash,
    ...placementTags(placed),
  }
}

export function placementTags({ yawDeg, scale, aboveGroundM }: Omit<PlacedObject, 'key'>): OsmTags {
  return {
    yaw: String(yawDeg),
    scale: String(scale),
    ...(typeof aboveGroundM === 'number' && {
      aboveGround: String(Math.round(aboveGroundM * 100) / 100),
    }),
  }
}

type MaybeTags = OsmTags | null | undefined

export function libraryObjectOf(tags: MaybeTags): string | null {
  const type = tags?.['teskgolf:library_object']
  return type && tags.key && furnitureTypeOf(type) ? type : null
}

export function isCustomAssetTags(tags: MaybeTags): boolean {
  return tags?.['teskgolf:custom_asset'] === 'yes' && !!tags.assetId && !!tags.contentHash
}

export function isPlacedObjectTags(tags: MaybeTags): boolean {
  return isCustomAssetTags(tags) || libraryObjectOf(tags) !== null
}

export function snapPlacement({ point: [x, y], yawDeg }: Placement): Placement {
  return { point: [toMultiple(x, 0.5), toMultiple(y, 0.5)], yawDeg: toMultiple(yawDeg, 15) }
}

const toMultiple = (value: number, step: number) => Math.round(value / step) * step

const usableSpacing = (spacingM: number) =>
  Math.min(Math.max(spacingM, libraryObjectSpacing.min), libraryObjectSpacing.max)

/** May give fewer than the area has room for: it tries at random, and not forever. */
export function scatterPlacements(
  ring: Ring,
  spacingM: number,
  random: () => number,
  snap: boolean,
): Placement[] {
  if (ring.length < 3) return []
  const spacing = usableSpacing(spacingM)
  const room = Math.round(ringArea(ring) / spacing ** 2)
  const target = Math.min(Math.max(room, 1), mostPlacements)
  const { minX, maxX, minY, maxY } = ringBounds(ring)

  const placements: Placement[] = []
  for (let tries = target * triesPerPlacement; tries > 0 && placements.length < target; tries--) {
    const x = minX + random() * (maxX - minX)
    const y = minY + random() * (maxY - minY)
    if (!pointInRing([x, y], ring)) continue
    const drawn: Placement = { point: [x, y], yawDeg: random() * 360 - 180 }
    const placement = snap ? snapPlacement(drawn) : { ...drawn, yawDeg: Math.round(drawn.yawDeg) }
    const [px, py] = placement.point
    const isFree = placements.every(
      ({ point }) => Math.hypot(point[0] - px, point[1] - py) >= spacing,
    )
    if (isFree) placements.push(placement)
  }
  return placements
}

/** The spacing runs on across corners; each object turns its side to the line. */
export function rowPlacements(line: Line, spacingM: number, snap: boolean): Placement[] {
  const spacing = usableSpacing(spacingM)
  const placements: Placement[] = []
  let distance = 0
  for (const [index, [x2, y2]] of line.entries()) {
    const [x1, y1] = line[index - 1] ?? [x2, y2]
    const length = Math.hypot(x2 - x1, y2 - y1)
    if (length === 0) continue
    const yaw = Math.round((Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI - 90)
    const yawDeg = ((yaw + 540) % 360) - 180
    for (; distance <= length && placements.length < mostPlacements; distance += spacing) {
      const along = distance / length
      placements.push({ point: [x1 + (x2 - x1) * along, y1 + (y2 - y1) * along], yawDeg })
    }
    distance -= length
  }
  return snap ? placements.map(snapPlacement) : placements
}

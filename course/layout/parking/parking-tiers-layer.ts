/*
 * Adds the tiers and ramps of the car parks to the layout as polygons on a layer of their own.
 * Shapes are gathered first: the stored ones, then ramps worked out between stored tiers, then
 * tiers and ramps read from the heightmap where nothing is stored. Each shape keeps the ring that
 * it stems from, and that ring is marked on the finished feature so that it can be traced back.
 */
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { ringCentroid } from '../../geometry/canvas-geometry'
import type { Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { markTracedRing, markTracedValue } from '../../sources/document/shape-provenance'
import type { RoadLine } from '../../sources/map/map-context'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'
import type { CarPark } from '../areas/landcover-layer'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import type { StoredParkingTier } from '../layout-options'
import { rampOfRectangle, rampRectangle } from './parking-ramp'
import { isParkingAisle, parkingRamps } from './parking-ramps'
import { parkingTiersOf } from './parking-tiers'

interface TierShape {
  points: Ring
  isRamp: boolean
  /** The stored shape, or the car park that this one follows from. */
  source: Ring
  isStored: boolean
}

interface ParkingTierInput {
  carParks: readonly CarPark[]
  storedTiers: readonly StoredParkingTier[]
  /** The course has its tiers as drawn, even when it has none. */
  isStored: boolean
  roadLines: readonly RoadLine[]
  heightmap?: CanvasHeightmap | null
}

export function addParkingTiersLayer(build: BuildContext, input: ParkingTierInput): void {
  const shapes = tierShapes(input)
  // Leaving here keeps an empty layer out of the layout.
  if (shapes.length === 0) return
  const layer = addLayer(build, 'Parking Tiers')
  for (const { points, isRamp, source, isStored } of shapes) {
    const surface = isRamp ? 'parking_ramp' : 'parking_tier'
    const prefix = isRamp ? 'ParkingRamp' : 'ParkingTier'
    // The points are copied because a stored shape uses one and the same ring as its points and
    // its source.
    const feature = addFeature(build, layer, number => `${prefix}_${number}`, {
      surface,
      color: surfacePalette.get(surface)!,
      points: points.map(([x, y]) => [x, y]),
      renderType: 'polygon',
      curveEnabled: false,
      curveTension: 0,
      curveSegments: 0,
    })
    if (isStored) markTracedRing(feature, source, 'stored-parking-tier')
    else markTracedValue(feature, source, 'parking-tier')
  }
}

function tierShapes(input: ParkingTierInput): TierShape[] {
  const { carParks, storedTiers, isStored, roadLines, heightmap } = input
  const aisles = roadLines
    .filter(({ points, tags }) => points.length >= 2 && isParkingAisle(tags))
    .map(({ points }) => points)
  // Ramps need heights and at least two tiers; without either the list is empty.
  const rampsBetween = (tiers: readonly { points: Ring }[], carPark: CarPark): TierShape[] =>
    heightmap && tiers.length >= 2
      ? parkingRamps(tiers, heightmap, carPark.points, aisles).map(ramp => ({
          points: rampRectangle(ramp),
          isRamp: true,
          source: carPark.source,
          // A ramp that was not drawn must not pass for the car park's own outline: editing or
          // deleting it would then change the car park.
          isStored: false,
        }))
      : []
  // The centre decides, so a tier that sticks out over the edge still belongs to its car park.
  const liesIn = ({ points }: StoredParkingTier, carPark: CarPark) =>
    pointInRing(ringCentroid(points), carPark.points)

  const flat = storedTiers.filter(({ points, ramp }) => !ramp && points.length >= 3)
  // A stored ramp that cannot be read as a rectangle is not drawn, nor does it count as a drawn
  // ramp below.
  const ramps = storedTiers.filter(({ points, ramp }) => ramp && rampOfRectangle(points))
  const shapes = [...flat, ...ramps].map(
    ({ points, ramp }): TierShape => ({
      points,
      isRamp: ramp === true,
      source: points,
      isStored: true,
    }),
  )
  // A single drawn ramp anywhere on the course turns off the ramps worked out between stored
  // tiers, in every car park.
  if (ramps.length === 0) {
    for (const carPark of carParks) {
      const own = flat.filter(tier => liesIn(tier, carPark))
      shapes.push(...rampsBetween(own, carPark))
    }
  }
  // Tiers stored as an empty list end here too, so none are derived in their place.
  if (isStored || !heightmap) return shapes

  for (const carPark of carParks) {
    // This looks at the whole stored list, so a stored ramp alone, or a shape left out above, also
    // keeps tiers from being derived here.
    if (storedTiers.some(tier => liesIn(tier, carPark))) continue
    const tiers = parkingTiersOf({ outer: carPark.points }, heightmap)
    for (const { points } of tiers) {
      shapes.push({ points, isRamp: false, source: carPark.source, isStored: false })
    }
    shapes.push(...rampsBetween(tiers, carPark))
  }
  return shapes
}

/**
 * Gives the layers and features of a fresh build ids that come out the same in every build of
 * the same sources, and tells for each feature what it was drawn from. Two builds of parts of a
 * course can therefore be laid together by id.
 */

import { memoizePerRecord } from '../basics/memoize-per-record'
import type { Ring } from '../geometry/point'
import type { DecodedSources } from '../sources/document/decode-sources'
import type { PreparedSources } from '../sources/document/prepared-sources'
import {
  derivedTraceRoles,
  type TraceRecord,
  tracedRecordOf,
} from '../sources/document/shape-provenance'
import { pointListUsers } from '../sources/document/source-refs'
import { isPlacedObjectTags } from '../sources/map/placed-objects'
import { landmarkTypeOf } from './areas/landmarks-layer'
import type { CourseLayout } from './build-course-layout'
import type { FeatureSource, LayoutDocument, LayoutFeature, LayoutLayer } from './layout-document'

/** Placed along roads by the game itself; the editor never shows them. */
const streetFurnitureTypes: ReadonlySet<string | undefined> = new Set([
  'traffic_signal',
  'give_way',
  'bus_stop',
  'lamp_post',
  'stop',
  'crossing',
  'motorway_junction',
  'traffic_light',
  'traffic_light_mast',
  'stop_sign',
  'yield_sign',
  'street_name_sign',
  'one_way_sign',
  'speed_sign',
  'hydrant',
  'bus_stop_sign',
  'bus_shelter',
  'mailbox',
  'garbage_bin',
  'recycling_bin',
  'car_sedan',
  'car_suv',
  'car_pickup',
])

/** What a player placed is the player's, lamp post or not. */
const isStreetFurniture = (feature: LayoutFeature) =>
  streetFurnitureTypes.has(landmarkTypeOf(feature)) && !isPlacedObjectTags(feature.osmTags)

/** Stands in the ids of ground that was worked out from no shape; never the id of an entry. */
const groundKey = 'worked-out-ground'

/** Stands for a car park whose ring is no entry of the sources. */
const unknownCarPark = 'lot'

type PointListUsers = ReturnType<typeof pointListUsers>

type SourceIds = Pick<DecodedSources, 'pointListIdOf' | 'unitIdOf'>

export function withStableIds(
  built: Pick<CourseLayout, 'layers' | 'features'>,
  sources: PreparedSources,
  ids: SourceIds,
): Pick<LayoutDocument, 'layers' | 'features' | 'sources'> {
  const usersOf = pointListUsers(sources.units)
  const { layers, layerOf } = renamedLayers(built.layers)
  const freeId = idKeeper()
  const countByLayer = new Map<string, number>()
  const features: LayoutFeature[] = []
  const sourceById = new Map<string, FeatureSource>()

  for (const feature of built.features) {
    if (isStreetFurniture(feature)) continue
    const origin = originOf(feature, ids, usersOf)
    let { source } = origin
    const layer = layerOf.get(feature.layerId)
    const layerId = layer?.id ?? feature.layerId
    let { id } = origin
    if (id === undefined) {
      const count = (countByLayer.get(layerId) ?? 0) + 1
      countByLayer.set(layerId, count)
      id = `generated:${layerId}:${count}`
      if (feature.surface === 'out_of_bounds') {
        source = derivedSource('course-boundary', { kind: 'boundary' })
      }
    }
    id = freeId(id)
    if (source) sourceById.set(id, source)
    layer?.featureIds.push(id)
    features.push(renamedFeature(feature, id, layerId))
  }
  return { layers, features, sources: sourceById }
}

/** A feature that was kept from the build before stays the same object here too. */
const renamedFeature = memoizePerRecord((built: LayoutFeature, id: string, layerId: string) => ({
  ...built,
  id,
  layerId,
}))

interface Origin {
  source?: FeatureSource
  /** Missing for a feature that was drawn from nothing in the sources. */
  id?: string
}

const origins = new WeakMap<LayoutFeature, Origin & { usersOf: PointListUsers }>()

/** The same record again for a feature that was kept, unless the units have changed. */
function originOf(built: LayoutFeature, ids: SourceIds, usersOf: PointListUsers): Origin {
  const known = origins.get(built)
  if (known?.usersOf === usersOf) return known
  const record = tracedRecordOf(built)
  const found = record && sourceOf(built, record, ids, usersOf)
  const source = known?.source && isSameSource(known.source, found) ? known.source : found
  const id = source && `${keyOf(source)}:${source.role}${record?.piece ? ':piece' : ''}`
  const origin = { source, id, usersOf }
  origins.set(built, origin)
  return origin
}

/** Of one feature only these can change. */
function isSameSource(known: FeatureSource, found: FeatureSource | undefined): boolean {
  return (
    known.pointsId === found?.pointsId &&
    known.unitIds.length === found.unitIds.length &&
    known.unitIds.every((id, index) => id === found.unitIds[index])
  )
}

function renamedLayers(built: readonly LayoutLayer[]) {
  const counts = new Map<string, number>()
  const layerOf = new Map<string, LayoutLayer>()
  const layers = built.map(layer => {
    const count = (counts.get(layer.name) ?? 0) + 1
    counts.set(layer.name, count)
    const renamed = { ...layer, id: `layer:${layer.name}#${count}`, featureIds: [] }
    layerOf.set(layer.id, renamed)
    return renamed
  })
  return { layers, layerOf }
}

/** Answers with the id, or with the next free one that is numbered like it. */
function idKeeper(): (wanted: string) => string {
  const taken = new Set<string>()
  const lastNumbers = new Map<string, number>()
  return wanted => {
    let id = wanted
    if (taken.has(id)) {
      const base = wanted.replace(/~\d+$/, '')
      let number = lastNumbers.get(base) ?? 1
      do id = `${base}~${++number}`
      while (taken.has(id))
      lastNumbers.set(base, number)
    }
    taken.add(id)
    return id
  }
}

function sourceOf(
  { name }: LayoutFeature,
  { source, traceRole: role, piece, pieceNodes }: TraceRecord,
  { pointListIdOf, unitIdOf }: SourceIds,
  usersOf: PointListUsers,
): FeatureSource | undefined {
  const pointsId = pointListIdOf.get(source as Ring)
  switch (role) {
    case 'tree-ground':
      return derivedSource(role, { kind: 'treeGround' })
    case 'rough-band':
    case 'native-band':
      return derivedSource(role, { kind: 'ground' })
    case 'tee-pad':
      return derivedSource(role, { kind: 'teePad', pad: name })
    case 'parking-tier':
      return derivedSource(role, { kind: 'parkingTiers', of: pointsId ?? unknownCarPark })
  }
  if (pointsId === undefined) {
    const unitId = unitIdOf.get(source)
    return unitId === undefined
      ? undefined
      : { pointsId: null, unitIds: [unitId], role, editable: true }
  }
  if (role === 'green-collar') return derivedSource(role, { kind: 'collars', of: pointsId })
  if (role === 'fairway-semi-rough')
    return derivedSource(role, { kind: 'semiRoughs', of: pointsId })
  const hasOwnNodes = !piece || (pieceNodes?.some(node => node !== null) ?? false)
  return {
    pointsId,
    unitIds: [...(usersOf.get(pointsId) ?? [])],
    role,
    editable: !derivedTraceRoles.has(role) && hasOwnNodes,
    ...(piece && { piece }),
    ...(pieceNodes && { pieceNodes: [...pieceNodes] }),
  }
}

function derivedSource(
  role: string,
  derived: NonNullable<FeatureSource['derived']>,
): FeatureSource {
  return { pointsId: null, unitIds: [], role, editable: true, derived }
}

function keyOf({ pointsId, unitIds, derived }: FeatureSource): string {
  if (derived?.kind === 'teePad') return derived.pad
  const origin = derived && 'of' in derived ? derived.of : undefined
  return pointsId ?? unitIds[0] ?? origin ?? groundKey
}

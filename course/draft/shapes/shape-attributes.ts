/** What of a shape, beside its outline, is kept in its entry of the sources. */
import { roofTagKeys, roofTagsDiffer } from '../../catalogs/buildings/roof-tags'
import { isGroundBandSurface } from '../../catalogs/surfaces/draw-targets'
import type { LayoutFeature } from '../../layout/layout-document'
import { isPlacedObjectTags } from '../../sources/map/placed-objects'
import { spacingDefaults } from '../changes/canonical-value'

/** Null takes a field out of the entry. */
export type AttributeChanges = Record<string, unknown>

type Fields = (shape: LayoutFeature) => Record<string, unknown>

const bandSurface = ({ surface }: LayoutFeature) =>
  isGroundBandSurface(surface) ? { surface } : {}

/** By the role that a shape was built in, its fields as the entry names them. */
const fieldsOfRole: ReadonlyMap<string, Fields> = new Map<string, Fields>([
  [
    'building-footprint',
    ({ houseType, houseMesh, houseScheme, houseSpacingCm }) => ({
      ...(houseType && { type: houseType }),
      mesh: houseMesh,
      scheme: houseScheme,
      spacingCm: houseSpacingCm,
    }),
  ],
  [
    'road-centerline',
    ({ roadType, stepsType, pathType }) => {
      const surface = roadType ?? stepsType ?? pathType
      return surface ? { surface } : {}
    },
  ],
  [
    'infrastructure-line',
    ({ surface, fenceType }) => (surface === 'fence' && fenceType ? { surface: fenceType } : {}),
  ],
  [
    'landcover-area',
    ({ surface, landcoverType }) => {
      const kind = surface === 'landcover' ? landcoverType : surface
      return kind ? { surface: kind } : {}
    },
  ],
  ['bridge', ({ bridgeType }) => (bridgeType ? { kind: bridgeType } : {})],
  ...['golf-hazard-outline', 'golf-hazard-cutout'].map((role): [string, Fields] => [
    role,
    ({ hazardType }) => (hazardType ? { hazardType } : {}),
  ]),
  ...['ground-band', 'native-band', 'rough-band', 'tree-ground', 'stored-tree-ground'].map(
    (role): [string, Fields] => [role, bandSurface],
  ),
])

const roleOfSlot: ReadonlyMap<string, string> = new Map([
  ['osmCtx.houseRings', 'building-footprint'],
  ['osmCtx.roadLines', 'road-centerline'],
  ['osmCtx.infrastructureLines', 'infrastructure-line'],
])

const copiedTags = new Set<string>(['building:levels', ...roofTagKeys])

/** The course finds these by itself, and a second clubhouse would take that from the first. */
const foundTypes = new Set<unknown>(['clubhouse', 'starter_shack'])

/**
 * What a copy, or a part of a split shape, has of the first one; names and measured roofs stay there. An heir takes
 * its place.
 */
export function copiedAttributes(
  slot: string,
  shape: LayoutFeature,
  isHeir: boolean,
): Record<string, unknown> {
  const fields = fieldsOfRole.get(roleOfSlot.get(slot) ?? '')?.(shape) ?? {}
  const own = Object.fromEntries(
    Object.entries(fields).filter(
      ([, value]) => value !== undefined && (isHeir || !foundTypes.has(value)),
    ),
  )
  if (slot !== 'osmCtx.houseRings') return own
  const tags = Object.entries(shape.osmTags ?? {}).filter(([key]) => copiedTags.has(key))
  return { ...own, tags: { building: 'yes', ...Object.fromEntries(tags) } }
}

export function featureAttributeChanges(
  role: string,
  before: LayoutFeature,
  after: LayoutFeature,
): AttributeChanges | null {
  const changes: AttributeChanges = {}
  const fieldsOf = fieldsOfRole.get(role)
  if (fieldsOf) {
    const old = fieldsOf(before)
    for (const [field, value] of Object.entries(fieldsOf(after))) {
      if (value === old[field]) continue
      changes[field] = value === spacingDefaults.get(field) ? null : (value ?? null)
    }
  }
  if (role === 'building-footprint' && roofTagsDiffer(before.osmTags, after.osmTags)) {
    changes.tags = after.osmTags ?? null
    // They were measured on the old roof.
    if (!after.roofFaces) changes.roofFaces = null
  }
  if (role === 'landmark' && isPlacedObjectTags(before.osmTags)) {
    const isTurned = ['yaw', 'scale'].some(tag => before.osmTags?.[tag] !== after.osmTags?.[tag])
    if (isTurned) changes.tags = after.osmTags ?? null
  }
  return Object.keys(changes).length > 0 ? changes : null
}

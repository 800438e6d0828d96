/**
 * The groups of shapes a player edits in one step of the studio's guide: which
 * built shapes belong to each, where they are stored and what can be drawn.
 */

import type { Point } from '../../geometry/point'
import type { edgeBandDefaults } from './ground-settings'
import { landcoverKinds } from './landcover-kinds'
import type { SourceSlot } from './source-slots'
import {
  fenceSurfaces,
  isFenceSurface,
  landcoverSurfaces,
  pathSurfaces,
  pathTypeSurfaces,
  roadSurfaces,
  stepsSurfaces,
} from './surface-classes'
import {
  lineSurfaceLabels,
  nativeBandSurfaces,
  pavingSurfaces,
  roughSurfaceLabels,
} from './surface-labels'

export type LayerGeometry = 'ring' | 'line' | 'point'

export interface LayerSlot {
  slot: SourceSlot
  geometry: LayerGeometry
  /** Where a stored value holds its point list: it is the reference itself, or has it as a member. */
  at: 'self' | 'points' | 'ring'
}

export interface LayerDraw {
  geometry: LayerGeometry
  slot: SourceSlot
  label: string
  /** Without it the new shape shows with its slot's own surface. */
  surface?: string
  /** The value to store for a new shape. */
  value: (pointsId: string, firstPoint: Point) => unknown
}

export interface LayerKind {
  id: string
  label: string
  surfaces: readonly string[]
  /** Only shapes built in one of these roles belong. */
  roles?: readonly string[]
  /** Shapes built in one of these roles belong whatever their surface. */
  alsoRoles?: readonly string[]
  band?: keyof typeof edgeBandDefaults
  slots: readonly LayerSlot[]
  draw: readonly LayerDraw[]
}

export const pointsValue = (pointsId: string) => ({ $pts: pointsId })

const pointMember = (pointsId: string) => ({ points: pointsValue(pointsId) })

const objectAtPoint = (_pointsId: string, point: Point) => ({ point })

const drawnSurface = (surface: string) => (pointsId: string) => ({
  surface,
  source: 'drawn',
  points: pointsValue(pointsId),
})

const drawnLines = lineSurfaceLabels
  .filter(({ drawn }) => drawn)
  .map(
    ({ surface, label }): LayerDraw => ({
      geometry: 'line',
      slot: 'osmCtx.infrastructureLines',
      label,
      surface,
      value: drawnSurface(surface),
    }),
  )

const isFence = ({ surface }: { surface?: string }) => isFenceSurface(surface ?? '')

const drawnLandcover = landcoverKinds.filter(({ drawn }) => drawn)

export const layerKinds: readonly LayerKind[] = [
  {
    id: 'greens',
    label: 'Greens',
    surfaces: ['green'],
    slots: [{ slot: 'osmGolf.greens', geometry: 'ring', at: 'self' }],
    draw: [{ geometry: 'ring', slot: 'osmGolf.greens', label: 'Green', value: pointsValue }],
  },
  {
    id: 'fringes',
    label: 'Fringe',
    surfaces: ['fringe'],
    alsoRoles: ['green-collar'],
    slots: [{ slot: 'osmGolf.fringes', geometry: 'ring', at: 'self' }],
    draw: [
      {
        geometry: 'ring',
        slot: 'osmGolf.fringes',
        label: 'Fringe',
        surface: 'fringe',
        value: pointsValue,
      },
    ],
  },
  {
    id: 'tees',
    label: 'Tees',
    surfaces: ['tee'],
    slots: [{ slot: 'osmGolf.tees', geometry: 'ring', at: 'self' }],
    draw: [{ geometry: 'ring', slot: 'osmGolf.tees', label: 'Tee', value: pointsValue }],
  },
  {
    id: 'fairways',
    label: 'Fairways',
    surfaces: ['fairway'],
    slots: [
      { slot: 'osmGolf.fairways', geometry: 'ring', at: 'self' },
      { slot: 'osmGolf.islands.fairways', geometry: 'ring', at: 'self' },
    ],
    draw: [{ geometry: 'ring', slot: 'osmGolf.fairways', label: 'Fairway', value: pointsValue }],
  },
  {
    id: 'semiRough',
    label: 'Semi-rough',
    surfaces: ['semi_rough'],
    roles: ['fairway-semi-rough', 'semi-rough'],
    band: 'semiRoughs',
    slots: [{ slot: 'osmGolf.semiRoughs', geometry: 'ring', at: 'points' }],
    draw: [
      {
        geometry: 'ring',
        slot: 'osmGolf.semiRoughs',
        label: 'Semi-rough',
        surface: 'semi_rough',
        value: pointMember,
      },
    ],
  },
  {
    id: 'bunkers',
    label: 'Bunkers',
    surfaces: ['sand'],
    slots: [{ slot: 'osmGolf.bunkers', geometry: 'ring', at: 'self' }],
    draw: [{ geometry: 'ring', slot: 'osmGolf.bunkers', label: 'Bunker', value: pointsValue }],
  },
  {
    id: 'water',
    label: 'Water',
    surfaces: ['lake', 'river', 'ocean', 'hazard'],
    alsoRoles: ['water-island'],
    slots: [
      { slot: 'osmCtx.waterRings', geometry: 'ring', at: 'self' },
      { slot: 'osmCtx.waterwayLines', geometry: 'line', at: 'points' },
      { slot: 'osmGolf.hazards', geometry: 'ring', at: 'ring' },
      { slot: 'osmCtx.waterIslandRings', geometry: 'ring', at: 'self' },
    ],
    draw: [
      { geometry: 'ring', slot: 'osmCtx.waterRings', label: 'Pond or lake', value: pointsValue },
      {
        geometry: 'line',
        slot: 'osmCtx.waterwayLines',
        label: 'Stream',
        value: pointsId => ({
          surface: 'river',
          kind: 'stream',
          points: pointsValue(pointsId),
          tags: { waterway: 'stream' },
        }),
      },
    ],
  },
  {
    id: 'boundary',
    label: 'Out of bounds',
    surfaces: ['out_of_bounds', 'course_area'],
    slots: [
      { slot: 'osmGolf.courseBoundary', geometry: 'ring', at: 'self' },
      { slot: 'osmGolf.otherBoundaries', geometry: 'ring', at: 'self' },
    ],
    draw: [
      {
        geometry: 'ring',
        slot: 'osmGolf.courseBoundary',
        label: 'Out-of-bounds line',
        value: pointsValue,
      },
    ],
  },
  {
    id: 'trees',
    label: 'Trees & rocks',
    surfaces: ['trees', 'rocks', 'dirt'],
    slots: [],
    draw: [],
  },
  {
    id: 'treeGround',
    label: 'Pine straw',
    surfaces: ['pine_straw'],
    roles: ['ground-band'],
    alsoRoles: ['tree-ground', 'stored-tree-ground'],
    slots: [
      { slot: 'groundBands', geometry: 'ring', at: 'points' },
      { slot: 'treeGroundBands', geometry: 'ring', at: 'points' },
    ],
    draw: [
      {
        geometry: 'ring',
        slot: 'groundBands',
        label: 'Pine straw',
        surface: 'pine_straw',
        value: pointsId => ({ surface: 'pine_straw', points: pointsValue(pointsId) }),
      },
    ],
  },
  {
    id: 'rough',
    label: 'Rough',
    surfaces: ['rough'],
    roles: ['golf-area', 'rough-band', 'ground-band'],
    slots: [
      { slot: 'osmGolf.roughs', geometry: 'ring', at: 'self' },
      { slot: 'groundBands', geometry: 'ring', at: 'points' },
    ],
    draw: [{ geometry: 'ring', slot: 'osmGolf.roughs', label: 'Rough', value: pointsValue }],
  },
  {
    id: 'native',
    label: 'Deep rough',
    surfaces: ['deep_rough', 'desert', 'rough'],
    roles: ['native-band', 'ground-band'],
    slots: [{ slot: 'groundBands', geometry: 'ring', at: 'points' }],
    draw: nativeBandSurfaces.map(surface => ({
      geometry: 'ring',
      slot: 'groundBands',
      label: roughSurfaceLabels[surface],
      surface,
      value: pointsId => ({ surface, points: pointsValue(pointsId) }),
    })),
  },
  {
    id: 'houses',
    label: 'Buildings',
    surfaces: ['houses', 'house_footprint', 'landmark'],
    slots: [{ slot: 'osmCtx.houseRings', geometry: 'ring', at: 'points' }],
    draw: [
      {
        geometry: 'ring',
        slot: 'osmCtx.houseRings',
        label: 'Building',
        value: pointsId => ({
          points: pointsValue(pointsId),
          type: 'house',
          source: 'yes',
          tags: { building: 'yes' },
        }),
      },
      {
        geometry: 'point',
        slot: 'osmCtx.landmarks',
        label: 'Object',
        surface: 'library_object',
        value: objectAtPoint,
      },
      {
        geometry: 'ring',
        slot: 'osmCtx.landmarks',
        label: 'Object scatter',
        surface: 'library_object_scatter',
        value: objectAtPoint,
      },
      {
        geometry: 'line',
        slot: 'osmCtx.landmarks',
        label: 'Object row',
        surface: 'library_object_row',
        value: objectAtPoint,
      },
    ],
  },
  {
    id: 'landcover',
    label: 'Land cover',
    surfaces: [...landcoverSurfaces, ...drawnLandcover.map(({ kind }) => kind)],
    slots: [{ slot: 'osmCtx.landcoverRings', geometry: 'ring', at: 'points' }],
    draw: drawnLandcover.map(({ kind, label }) => ({
      geometry: 'ring',
      slot: 'osmCtx.landcoverRings',
      label,
      surface: kind,
      value: drawnSurface(kind),
    })),
  },
  {
    id: 'fences',
    label: 'Fences',
    surfaces: fenceSurfaces,
    slots: [{ slot: 'osmCtx.infrastructureLines', geometry: 'line', at: 'points' }],
    draw: drawnLines.filter(isFence),
  },
  {
    id: 'roads',
    label: 'Roads & paths',
    surfaces: [
      ...new Set([
        'path',
        'bridge',
        'osm_sidewalk',
        'sidewalk',
        'parking_tier',
        'parking_ramp',
        ...pavingSurfaces.map(({ surface }) => surface),
        ...lineSurfaceLabels.filter(line => !isFence(line)).map(({ surface }) => surface),
        ...roadSurfaces,
        ...pathSurfaces,
        ...pathTypeSurfaces.keys(),
        ...stepsSurfaces,
      ]),
    ],
    alsoRoles: ['parking-tier', 'stored-parking-tier'],
    slots: [
      { slot: 'osmCtx.roadLines', geometry: 'line', at: 'points' },
      { slot: 'osmGolf.pathLines', geometry: 'line', at: 'self' },
      { slot: 'parkingTiers', geometry: 'ring', at: 'points' },
      { slot: 'osmCtx.bridges', geometry: 'line', at: 'points' },
      { slot: 'osmCtx.landcoverRings', geometry: 'ring', at: 'points' },
      { slot: 'osmCtx.infrastructureLines', geometry: 'line', at: 'points' },
    ],
    draw: [
      { geometry: 'line', slot: 'osmGolf.pathLines', label: 'Cart path', value: pointsValue },
      {
        geometry: 'line',
        slot: 'osmCtx.roadLines',
        label: 'Road',
        value: pointsId => ({
          surface: 'street',
          points: pointsValue(pointsId),
          tags: { highway: 'residential' },
        }),
      },
      ...pavingSurfaces
        .filter(({ drawn }) => drawn)
        .map(
          ({ surface, label }): LayerDraw => ({
            geometry: 'ring',
            slot: 'osmCtx.landcoverRings',
            label,
            surface,
            value: drawnSurface(surface),
          }),
        ),
      ...drawnLines.filter(line => !isFence(line)),
    ],
  },
]

const kindsById: ReadonlyMap<string, LayerKind> = new Map(layerKinds.map(kind => [kind.id, kind]))

export const layerKindById = (id: string): LayerKind | undefined => kindsById.get(id)

// A golf area can be any kind of shape, so that role alone claims none.
const claimedRoles = new Set(
  layerKinds
    .flatMap(kind => [...(kind.roles ?? []), ...(kind.alsoRoles ?? [])])
    .filter(role => role !== 'golf-area'),
)

/** Whether a built shape of this surface and role belongs to the kind; it may belong to several. */
export function layerKindMatches(kind: LayerKind, surface: string, role?: string | null): boolean {
  if (role && kind.alsoRoles?.includes(role)) return true
  if (!kind.surfaces.includes(surface)) return false
  if (kind.roles) return !!role && kind.roles.includes(role)
  return !role || !claimedRoles.has(role)
}

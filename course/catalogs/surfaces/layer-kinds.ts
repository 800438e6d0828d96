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

/** Where a new shape is stored, and how. */
export interface ShapeTarget {
  geometry: LayerGeometry
  slot: SourceSlot
  value: (pointsId: string, firstPoint: Point) => unknown
}

export interface LayerDraw extends ShapeTarget {
  surface: string
  label: string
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
  draw: readonly LayerDraw[]
}

export const pointsValue = (pointsId: string) => ({ $pts: pointsId })

const drawnAs =
  (geometry: LayerGeometry) =>
  (
    slot: SourceSlot,
    surface: string,
    label: string,
    value: LayerDraw['value'] = pointsValue,
  ): LayerDraw => ({ geometry, slot, surface, label, value })

const ring = drawnAs('ring')
const line = drawnAs('line')
const point = drawnAs('point')

const withPoints = (fields: object) => (pointsId: string) => ({
  ...fields,
  points: pointsValue(pointsId),
})

const objectAtPoint = (_pointsId: string, point: Point) => ({ point })

const drawnSurface = (surface: string) => withPoints({ surface, source: 'drawn' })

const drawnLines = lineSurfaceLabels
  .filter(({ drawn }) => drawn)
  .map(({ surface, label }) =>
    line('osmCtx.infrastructureLines', surface, label, drawnSurface(surface)),
  )

const isFence = ({ surface }: { surface: string }) => isFenceSurface(surface)

const drawnLandcover = landcoverKinds.filter(({ drawn }) => drawn)

export const layerKinds: readonly LayerKind[] = [
  {
    id: 'greens',
    label: 'Greens',
    surfaces: ['green'],
    draw: [ring('osmGolf.greens', 'green', 'Green')],
  },
  {
    id: 'fringes',
    label: 'Fringe',
    surfaces: ['fringe'],
    alsoRoles: ['green-collar'],
    draw: [ring('osmGolf.fringes', 'fringe', 'Fringe')],
  },
  {
    id: 'tees',
    label: 'Tees',
    surfaces: ['tee'],
    draw: [ring('osmGolf.tees', 'tee', 'Tee')],
  },
  {
    id: 'fairways',
    label: 'Fairways',
    surfaces: ['fairway'],
    draw: [ring('osmGolf.fairways', 'fairway', 'Fairway')],
  },
  {
    id: 'semiRough',
    label: 'Semi-rough',
    surfaces: ['semi_rough'],
    roles: ['fairway-semi-rough', 'semi-rough'],
    band: 'semiRoughs',
    draw: [ring('osmGolf.semiRoughs', 'semi_rough', 'Semi-rough', withPoints({}))],
  },
  {
    id: 'bunkers',
    label: 'Bunkers',
    surfaces: ['sand'],
    draw: [ring('osmGolf.bunkers', 'sand', 'Bunker')],
  },
  {
    id: 'water',
    label: 'Water',
    surfaces: ['lake', 'river', 'ocean', 'hazard'],
    alsoRoles: ['water-island'],
    draw: [
      ring('osmCtx.waterRings', 'lake', 'Pond or lake'),
      line('osmCtx.waterwayLines', 'river', 'Stream', pointsId => ({
        surface: 'river',
        kind: 'stream',
        points: pointsValue(pointsId),
        tags: { waterway: 'stream' },
      })),
    ],
  },
  {
    id: 'boundary',
    label: 'Out of bounds',
    surfaces: ['out_of_bounds', 'course_area'],
    draw: [ring('osmGolf.courseBoundary', 'out_of_bounds', 'Out-of-bounds line')],
  },
  {
    id: 'trees',
    label: 'Trees & rocks',
    surfaces: ['trees', 'rocks', 'dirt'],
    draw: [],
  },
  {
    id: 'treeGround',
    label: 'Pine straw',
    surfaces: ['pine_straw'],
    roles: ['ground-band'],
    alsoRoles: ['tree-ground', 'stored-tree-ground'],
    draw: [ring('groundBands', 'pine_straw', 'Pine straw', withPoints({ surface: 'pine_straw' }))],
  },
  {
    id: 'rough',
    label: 'Rough',
    surfaces: ['rough'],
    roles: ['golf-area', 'rough-band', 'ground-band'],
    draw: [ring('osmGolf.roughs', 'rough', 'Rough')],
  },
  {
    id: 'native',
    label: 'Deep rough',
    surfaces: ['deep_rough', 'desert', 'rough'],
    roles: ['native-band', 'ground-band'],
    draw: nativeBandSurfaces.map(surface =>
      ring('groundBands', surface, roughSurfaceLabels[surface], withPoints({ surface })),
    ),
  },
  {
    id: 'houses',
    label: 'Buildings',
    surfaces: ['houses', 'house_footprint', 'landmark'],
    draw: [
      ring('osmCtx.houseRings', 'houses', 'Building', pointsId => ({
        points: pointsValue(pointsId),
        type: 'house',
        source: 'yes',
        tags: { building: 'yes' },
      })),
      point('osmCtx.landmarks', 'library_object', 'Object', objectAtPoint),
      ring('osmCtx.landmarks', 'library_object_scatter', 'Object scatter', objectAtPoint),
      line('osmCtx.landmarks', 'library_object_row', 'Object row', objectAtPoint),
    ],
  },
  {
    id: 'landcover',
    label: 'Land cover',
    surfaces: [...landcoverSurfaces, ...drawnLandcover.map(({ kind }) => kind)],
    draw: drawnLandcover.map(({ kind, label }) =>
      ring('osmCtx.landcoverRings', kind, label, drawnSurface(kind)),
    ),
  },
  {
    id: 'fences',
    label: 'Fences',
    surfaces: fenceSurfaces,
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
    draw: [
      line('osmGolf.pathLines', 'path', 'Cart path'),
      line('osmCtx.roadLines', 'road', 'Road', pointsId => ({
        surface: 'street',
        points: pointsValue(pointsId),
        tags: { highway: 'residential' },
      })),
      ...pavingSurfaces
        .filter(({ drawn }) => drawn)
        .map(({ surface, label }) =>
          ring('osmCtx.landcoverRings', surface, label, drawnSurface(surface)),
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

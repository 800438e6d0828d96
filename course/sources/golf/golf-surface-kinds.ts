/** Which kind of golf shape belongs to a slot or a ground surface. */

import { isPlainObject } from '../../catalogs/json-value'
import type { GroundBandSource } from '../map/map-context'
import type { GolfShape, GolfShapeKind } from './golf-shape'

/**
 * The literal types are kept so that GroundKind can be derived from the keys, while satisfies
 * checks both the kinds and the surface names.
 */
export const groundKinds = {
  rough: 'rough',
  deepRough: 'deep_rough',
  desert: 'desert',
  pineStraw: 'pine_straw',
} as const satisfies Partial<Record<GolfShapeKind, GroundBandSource['surface']>>

export type GroundKind = keyof typeof groundKinds

function isGroundKind(kind: string): kind is GroundKind {
  // Looks at own keys, so a stored kind such as "toString" is not mistaken for ground.
  return Object.hasOwn(groundKinds, kind)
}

/** Ground drawn or generated for the course; a rough that the map drew stays a golf surface. */
export function isGroundShape(shape: GolfShape): shape is GolfShape & { kind: GroundKind } {
  // A rough with sourceRef "way/1" is refused, but a deepRough with the same ref passes.
  return isGroundKind(shape.kind) && !(shape.kind === 'rough' && shape.sourceRef)
}

/**
 * Inverts groundKinds, which works as long as no two kinds share a surface name.
 */
const kindOfGround = new Map<string, GroundKind>(
  Object.entries(groundKinds).map(([kind, surface]) => [surface, kind as GroundKind]),
)

export function groundKindOfSurface(surface: string): GroundKind | null {
  return kindOfGround.get(surface) ?? null
}

const kindOfSlot = new Map<string, GolfShapeKind>([
  ['osmGolf.tees', 'tee'],
  ['osmGolf.teePads', 'tee'],
  ['osmGolf.greens', 'green'],
  ['osmGolf.fairways', 'fairway'],
  ['osmGolf.bunkers', 'bunker'],
  ['osmGolf.roughs', 'rough'],
  ['osmGolf.fringes', 'fringe'],
  ['osmGolf.paths', 'path'],
  ['osmGolf.pathLines', 'path'],
  ['osmGolf.hazards', 'waterHazard'],
  ['osmGolf.pins', 'pin'],
  ['osmGolf.semiRoughs', 'semiRough'],
  ['osmGolf.courseBoundary', 'outOfBounds'],
  ['osmGolf.otherBoundaries', 'outOfBounds'],
])

export function slotSurfaceKind(slot: string, value: unknown): GolfShapeKind | null {
  // The slot name settles the kind except for groundBands, whose entries differ: there the value's
  // own surface decides, and "pine_straw" gives "pineStraw". Unknown slots and surfaces give null.
  if (slot !== 'groundBands') return kindOfSlot.get(slot) ?? null
  const surface = isPlainObject(value) ? value.surface : null
  return typeof surface === 'string' ? groundKindOfSurface(surface) : null
}

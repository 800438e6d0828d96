/** What a player can draw, and where a shape drawn with a surface is stored. */
import { isPlainObject } from '../json-value'
import { groundBandSurfaces } from './ground-settings'
import {
  type LayerGeometry,
  type LayerKind,
  layerKinds,
  pointsValue,
  type ShapeTarget,
} from './layer-kinds'
import type { SourceSlot } from './source-slots'

/**
 * `satisfies` demands an entry for each geometry, yet keeps the literal values from which
 * `DrawnAs` is made.
 */
const renderTypes = { ring: 'polygon', line: 'line', point: 'point' } as const satisfies Record<
  LayerGeometry,
  string
>

export type DrawnAs = (typeof renderTypes)[LayerGeometry]

export type DrawChoice = { surface: string; label: string; renderType: DrawnAs }

/**
 * Slot names are checked by `satisfies`, while the map takes any string, so unknown slots can be
 * looked up and give undefined. Each surface may appear once only, because the map below is this
 * one turned round.
 */
const golfSlotSurfaces: ReadonlyMap<string, string> = new Map([
  ['osmGolf.greens', 'green'],
  ['osmGolf.fringes', 'fringe'],
  ['osmGolf.tees', 'tee'],
  ['osmGolf.fairways', 'fairway'],
  ['osmGolf.semiRoughs', 'semi_rough'],
  ['osmGolf.bunkers', 'sand'],
  ['osmGolf.roughs', 'rough'],
] satisfies [SourceSlot, string][])

/** The slot that holds each golf surface. */
export const golfSlotOfSurface: ReadonlyMap<string, SourceSlot> = new Map(
  [...golfSlotSurfaces].map(([slot, surface]) => [surface, slot as SourceSlot]),
)

/** The choices of one kind; the band that the course's ground is made of comes first. */
export function drawChoicesOf(
  { draw }: LayerKind,
  ground: 'parkland' | 'desert' = 'parkland',
): DrawChoice[] {
  const choices = draw.map(({ surface, label, geometry }) => ({
    surface,
    label,
    renderType: renderTypes[geometry],
  }))
  const band = ground === 'desert' ? 'desert' : 'deep_rough'
  // Kinds without that band keep their order. Otherwise the found object is moved, not copied: on
  // desert ground, Deep rough and Desert become Desert and Deep rough.
  const first = choices.find(({ surface }) => surface === band)
  return first ? [first, ...choices.filter(choice => choice !== first)] : choices
}

const drawTargets = layerKinds.flatMap(({ draw }) => draw)

/**
 * The first match in the order of `layerKinds` wins; undefined means the surface cannot be drawn
 * that way.
 */
export const drawTargetFor = (surface: string, renderType: DrawnAs = 'polygon') =>
  drawTargets.find(
    target => target.surface === surface && renderTypes[target.geometry] === renderType,
  )

export const parkingTierTarget: ShapeTarget = {
  geometry: 'ring',
  slot: 'parkingTiers',
  value: pointsId => ({ points: pointsValue(pointsId) }),
}

/**
 * Ramps share the tiers' slot, so `ramp: true` in the value is what tells them apart.
 */
export const parkingRampTarget: ShapeTarget = {
  geometry: 'ring',
  slot: 'parkingTiers',
  value: pointsId => ({ points: pointsValue(pointsId), ramp: true }),
}

export const pathTarget = (surface: string): ShapeTarget => ({
  geometry: 'line',
  slot: 'osmCtx.roadLines',
  value: pointsId => ({ surface, points: pointsValue(pointsId) }),
})

export const isGroundBandSurface = (surface: unknown): surface is string =>
  groundBandSurfaces.some(band => band.surface === surface)

/** The golf surface that an entry of the prepared sources is drawn as. */
export function unitGolfSurface({ slot, value }: { slot: string; value: unknown }) {
  // A golf slot stands for one surface. The ground bands' slot holds several, so there the entry's
  // own value decides, and one with a surface that is no band, such as sand, gives undefined.
  if (slot !== 'groundBands') return golfSlotSurfaces.get(slot)
  const surface = isPlainObject(value) ? value.surface : undefined
  return isGroundBandSurface(surface) ? surface : undefined
}

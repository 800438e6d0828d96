/** What a player can draw, and where a shape drawn with a surface is stored. */
import { isPlainObject } from '../json-value'
import { groundBandSurfaces } from './ground-settings'
import {
  type LayerDraw,
  type LayerGeometry,
  type LayerKind,
  layerKinds,
  pointsValue,
} from './layer-kinds'
import type { SourceSlot } from './source-slots'

const renderTypes = { ring: 'polygon', line: 'line', point: 'point' } as const satisfies Record<
  LayerGeometry,
  string
>

export type DrawnAs = (typeof renderTypes)[LayerGeometry]

export type DrawChoice = { surface: string; label: string; renderType: DrawnAs }

/** What is drawn into a slot when the entry names no surface. */
const slotSurfaces: Partial<Record<SourceSlot, string>> = {
  'osmGolf.greens': 'green',
  'osmGolf.tees': 'tee',
  'osmGolf.fairways': 'fairway',
  'osmGolf.bunkers': 'sand',
  'osmCtx.waterRings': 'lake',
  'osmCtx.waterwayLines': 'river',
  'osmCtx.osmForestRings': 'trees',
  'osmCtx.osmTreePoints': 'trees',
  'osmCtx.houseRings': 'houses',
  'osmGolf.pathLines': 'path',
  'osmCtx.roadLines': 'road',
  'osmGolf.courseBoundary': 'out_of_bounds',
  'osmGolf.roughs': 'rough',
}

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

const drawnSurfaceOf = ({ surface, slot }: LayerDraw) => surface ?? slotSurfaces[slot]

/** The choices of one kind; the band that the course's ground is made of comes first. */
export function drawChoicesOf(
  { draw }: LayerKind,
  ground: 'parkland' | 'desert' = 'parkland',
): DrawChoice[] {
  const choices = draw.flatMap((entry): DrawChoice[] => {
    const surface = drawnSurfaceOf(entry)
    const { label, geometry } = entry
    return surface ? [{ surface, label, renderType: renderTypes[geometry] }] : []
  })
  const band = ground === 'desert' ? 'desert' : 'deep_rough'
  const first = choices.find(({ surface }) => surface === band)
  return first ? [first, ...choices.filter(choice => choice !== first)] : choices
}

const ringTarget = (slot: SourceSlot, label: string): LayerDraw => ({
  geometry: 'ring',
  slot,
  label,
  value: pointsValue,
})

const drawTargets: readonly (readonly [surface: string, target: LayerDraw])[] = [
  ...layerKinds.flatMap(({ draw }) =>
    draw.flatMap((entry): [string, LayerDraw][] => {
      const surface = drawnSurfaceOf(entry)
      return surface ? [[surface, entry]] : []
    }),
  ),
  ['rough', ringTarget('osmGolf.roughs', 'Rough')],
  ['fringe', ringTarget('osmGolf.fringes', 'Fringe')],
]

export function drawTargetFor(
  surface: string,
  renderType: DrawnAs = 'polygon',
): LayerDraw | undefined {
  return drawTargets.find(
    ([drawn, { geometry }]) => drawn === surface && renderTypes[geometry] === renderType,
  )?.[1]
}

export const parkingTierTarget: LayerDraw = {
  geometry: 'ring',
  slot: 'parkingTiers',
  label: 'Car park tier',
  value: pointsId => ({ points: pointsValue(pointsId) }),
}

export const parkingRampTarget: LayerDraw = {
  geometry: 'ring',
  slot: 'parkingTiers',
  label: 'Car park ramp',
  value: pointsId => ({ points: pointsValue(pointsId), ramp: true }),
}

export const pathTarget = (surface: string): LayerDraw => ({
  geometry: 'line',
  slot: 'osmCtx.roadLines',
  label: 'Path',
  value: pointsId => ({ surface, points: pointsValue(pointsId) }),
})

export const isGroundBandSurface = (surface: unknown): surface is string =>
  groundBandSurfaces.some(band => band.surface === surface)

/** The golf surface that an entry of the prepared sources is drawn as. */
export function unitGolfSurface({ slot, value }: { slot: string; value: unknown }) {
  if (slot !== 'groundBands') return golfSlotSurfaces.get(slot)
  const surface = isPlainObject(value) ? value.surface : undefined
  return isGroundBandSurface(surface) ? surface : undefined
}

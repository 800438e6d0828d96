/**
 * Choices about a course's ground that are not drawn shapes, for the whole course
 * or for one shape.
 */
import { isPlainObject } from '../json-value'
import {
  type BunkerSettings,
  type BunkerStyleId,
  bunkerRanges,
  bunkerStyles,
  defaultBunkerStyle,
  isBunkerStyle,
} from './bunker-styles'
import { pathSurfaces } from './surface-classes'
import { collarWidthM, semiRoughWidthM } from './surface-widths'

export interface GroundSetting {
  key: string
  /** Null is an explicit none. */
  value: boolean | number | string | null
  /** The point list of the one shape it holds for. */
  shape?: string
}

/** Stored courses may hold damaged ones. */
export const isGroundSetting = (value: unknown): value is GroundSetting =>
  isPlainObject(value) && typeof value.key === 'string'

/** What is set on a single shape, by column. */
export type GroundLook = Readonly<Record<string, unknown>>

export interface GroundSettingColumn {
  /** The field of a shape's look that the setting writes. */
  column: string
  /** The shapes a course-wide setting covers. */
  kinds: readonly string[]
}

const groundKinds = ['rough', 'deepRough', 'desert', 'pineStraw']

export const groundSettingColumns: ReadonlyMap<string, GroundSettingColumn> = new Map([
  ['bunkers.style', { column: 'bunkerStyle', kinds: ['bunker'] }],
  ['bunkers.lipCm', { column: 'bunkerLipCm', kinds: ['bunker'] }],
  ['bunkers.extraDepthM', { column: 'bunkerExtraDepthM', kinds: ['bunker'] }],
  ['bunkers.depthM', { column: 'bunkerDepthM', kinds: ['bunker'] }],
  ['bunkers.depthMode', { column: 'bunkerDepthMode', kinds: ['bunker'] }],
  ['bunkers.floorShiftM', { column: 'bunkerFloorShiftM', kinds: ['bunker'] }],
  ['desert.plantCoverPct', { column: 'plantCoverPct', kinds: ['desert'] }],
  ['desert.rockCoverPct', { column: 'rockCoverPct', kinds: ['desert'] }],
  ['ground.paintRank', { column: 'paintRank', kinds: groundKinds }],
])

/** Writing one of these also sets the look's `bunkerExtraDepthM`. */
export const bunkerDepthColumns: readonly string[] = [
  'bunkerDepthM',
  'bunkerDepthMode',
  'bunkerFloorShiftM',
]

export const edgeBandDefaults = {
  collars: { on: true, widthM: collarWidthM },
  semiRoughs: { on: true, widthM: semiRoughWidthM },
} as const

const groundBandDefaults = {
  rough: { on: true, widthM: 25 },
  native: { on: true, widthM: 25 },
} as const

/** What a ground band may carry, with the words shown for it. */
export const groundBandSurfaces: readonly { surface: string; label: string }[] = [
  { surface: 'pine_straw', label: 'Pine straw' },
  { surface: 'rough', label: 'Mown rough' },
  { surface: 'deep_rough', label: 'Deep rough' },
  { surface: 'desert', label: 'Desert' },
]

export const groundSettingRanges = {
  'paths.widthM': { min: 1, max: 5, step: 0.1 },
  'desert.plantCoverPct': { min: 0, max: 30, step: 0.5 },
  'desert.rockCoverPct': { min: 0, max: 30, step: 0.5 },
  'ground.paintRank': { min: -100, max: 100 },
  'bunkers.lipCm': bunkerRanges.lipCm,
  'bunkers.depthM': bunkerRanges.depthM,
  'bunkers.extraDepthM': bunkerRanges.extraDepthM,
} as const

type Range = { readonly min: number; readonly max: number }

const accepted = (value: unknown, { min, max }: Range): value is number =>
  typeof value === 'number' && value >= min && value <= max

/** Checks the kind of value a look column takes; ranges are checked where it is read. */
export function validGroundSettingValue(column: string, value: unknown): number | string | null {
  switch (column) {
    case 'bunkerDepthMode':
      return value === 'depth' || value === 'shift' ? value : null
    case 'bunkerStyle':
      return typeof value === 'string' ? value : null
    default:
      return typeof value === 'number' && Number.isFinite(value) ? value : null
  }
}

export interface GroundSettingDefaults {
  bunkerStyle: BunkerStyleId
}

export const groundSettingDefaults = (nativeGround?: string | null): GroundSettingDefaults => ({
  bunkerStyle: nativeGround === 'desert' ? 'desert' : defaultBunkerStyle,
})

type BoundaryMode = 'inner' | 'outer'

/** Answers every question about a course's ground; made once and asked for each shape. */
export interface GroundSettingsView {
  band(name: keyof typeof edgeBandDefaults): { on: boolean; widthM: number }
  ground(name: keyof typeof groundBandDefaults): { on: boolean; widthM: number }
  useGroundMap: boolean
  treeGround(): { surface: string | null; paddingM: number }
  bunker(look?: GroundLook | null): Required<BunkerSettings>
  bunkerOwn(look?: GroundLook | null): { lip: boolean }
  path(shape?: string | null): { widthM: number | null; surface: string | null }
  /** What a player set wins over what the map says. */
  boundaryMode(shape?: string | null, mapped?: BoundaryMode): BoundaryMode
  boundaryStored: boolean
  groundStored: boolean
  desertCover(
    look: GroundLook | null | undefined,
    ground: 'scrub' | 'bare',
  ): { plantPct: number; rockPct: number | null; rockOwn: boolean }
}

export function resolveGroundSettings(
  settings: readonly GroundSetting[] | null | undefined,
  defaults = groundSettingDefaults(),
): GroundSettingsView {
  const courseWide = new Map<string, GroundSetting['value']>()
  const perShape = new Map<string, Map<string, GroundSetting['value']>>()
  for (const { key, value, shape } of settings ?? []) {
    let values = courseWide
    if (shape) {
      values = perShape.get(shape) ?? new Map()
      perShape.set(shape, values)
    }
    values.set(key, value)
  }
  const ownValue = (shape: string | null | undefined, key: string) =>
    shape ? perShape.get(shape)?.get(key) : undefined

  return {
    band: name => edgeBandDefaults[name],
    ground: name => groundBandDefaults[name],
    useGroundMap: true,
    treeGround: () => ({ surface: null, paddingM: 3 }),

    bunker(look) {
      const style = isBunkerStyle(look?.bunkerStyle) ? look.bunkerStyle : defaults.bunkerStyle
      const lipCm = look?.bunkerLipCm
      const extraDepthM = look?.bunkerExtraDepthM
      return {
        style,
        lipCm: accepted(lipCm, bunkerRanges.lipCm) ? lipCm : bunkerStyles[style].lipCm.start,
        extraDepthM: accepted(extraDepthM, bunkerRanges.extraDepthM) ? extraDepthM : 0,
      }
    },
    bunkerOwn: look => ({ lip: accepted(look?.bunkerLipCm, bunkerRanges.lipCm) }),

    path(shape) {
      const widthM = [ownValue(shape, 'paths.widthM'), courseWide.get('paths.widthM')].find(value =>
        accepted(value, groundSettingRanges['paths.widthM']),
      )
      // A shape takes the course's width but not its surface: its map tags say what it is built of.
      const surface = shape ? ownValue(shape, 'paths.surface') : courseWide.get('paths.surface')
      return {
        widthM: typeof widthM === 'number' ? widthM : null,
        surface: typeof surface === 'string' && pathSurfaces.includes(surface) ? surface : null,
      }
    },

    boundaryMode(shape, mapped = 'outer') {
      const own = ownValue(shape, 'boundary.mode')
      return own === 'inner' || own === 'outer' ? own : mapped
    },
    boundaryStored: courseWide.get('boundary.stored') === true,
    groundStored: courseWide.get('groundBands.stored') === true,

    desertCover(look, ground) {
      const plantPct = look?.plantCoverPct
      const rockPct = look?.rockCoverPct
      const rockOwn = accepted(rockPct, groundSettingRanges['desert.rockCoverPct'])
      const usualRockPct = ground === 'bare' ? 1.5 : null
      const usualPlantPct = ground === 'scrub' ? 5 : 1
      return {
        plantPct: accepted(plantPct, groundSettingRanges['desert.plantCoverPct'])
          ? plantPct
          : usualPlantPct,
        rockPct: rockOwn ? rockPct : usualRockPct,
        rockOwn,
      }
    },
  }
}

/** Without a shape, only a course-wide setting is found. */
export const findGroundSetting = (
  settings: readonly GroundSetting[],
  key: string,
  shape?: string | null,
): GroundSetting | undefined =>
  settings.findLast(setting => setting.key === key && (setting.shape || null) === (shape || null))

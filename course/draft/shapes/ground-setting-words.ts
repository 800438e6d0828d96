/** The words for a course's ground settings and for what a course has without them. */

import { rememberedOf } from '../../basics/remembered-of'
import { type RoofTagKey, roofTagKeys } from '../../catalogs/buildings/roof-tags'
import { roofTagValueText } from '../../catalogs/buildings/roof-words'
import { isPlainObject } from '../../catalogs/json-value'
import { bunkerStyles, isBunkerStyle } from '../../catalogs/surfaces/bunker-styles'
import {
  findGroundSetting,
  type GroundSetting,
  isGroundSetting,
  resolveGroundSettings,
} from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources } from '../../sources/document/document'
import {
  isPenaltyAreaType,
  isWaterEdgeType,
  penaltyAreaLabels,
  waterEdgeLabels,
} from '../../sources/map/water-tags'

type Settings = readonly GroundSetting[]
type ShapeId = string | null | undefined

export const groundSettingLabels: ReadonlyMap<string, string> = new Map([
  ['collars.on', 'Fringe'],
  ['collars.widthM', 'Fringe width'],
  ['semiRoughs.on', 'Semi-rough'],
  ['semiRoughs.widthM', 'Semi-rough width'],
  ['rough.widthM', 'Mown rough width'],
  ['native.on', 'Deep rough'],
  ['native.widthM', 'Deep rough width'],
  ['groundMap.on', 'Ground from the satellite ground map'],
  ['parkingTiers.stored', 'Car park tiers as drawn'],
  ['shape.name', 'Name'],
  ['treeGround.surface', 'Ground under the trees'],
  ['treeGround.paddingM', "Ground under the trees' reach"],
  ['bunkers.style', 'Bunker style'],
  ['bunkers.lipCm', 'Bunker lip height'],
  ['bunkers.extraDepthM', 'Bunker extra depth'],
  ['bunkers.depthM', 'Bunker depth'],
  ['bunkers.depthMode', 'Bunker depth mode'],
  ['bunkers.floorShiftM', 'Bunker floor shift'],
  ['paths.widthM', 'Path width'],
  ['paths.surface', 'Path surface'],
  ['teePad.moved', 'Tee pad moved'],
  ['boundary.mode', 'OOB'],
  ['boundary.stored', 'Out-of-bounds lines as drawn'],
])

const settingsAmong = rememberedOf((units: PreparedSources['units']) =>
  units
    .filter(unit => unit.slot === 'groundSettings')
    .map(unit => unit.value)
    .filter(isGroundSetting),
)

export const groundSettingsOf = ({ units }: PreparedSources): readonly GroundSetting[] =>
  settingsAmong(units)

/** The same for all settings that replace one another. */
export const groundSettingKey = (value: unknown): string | undefined =>
  isGroundSetting(value) ? `${value.key}|${value.shape ?? ''}` : undefined

export function settingLabel(value: unknown): string {
  if (!isGroundSetting(value)) return 'A course setting'
  const label = groundSettingLabels.get(value.key) ?? value.key
  return value.shape ? `${label}, for one shape` : label
}

export const roundedText = (value: number) => String(Math.round(value * 100) / 100)

/** The short form for a setting that had no value before. */
export function newSettingText(setting: unknown): string | undefined {
  if (!isPlainObject(setting) || setting.value === undefined) return undefined
  const { key, value } = setting
  if (value === null) return 'none'
  if (typeof value === 'boolean') return value ? 'on' : 'off'
  if (typeof value !== 'number') return String(value).replaceAll('_', ' ')
  return roundedText(value) + (String(key).endsWith('M') ? ' m' : '')
}

const isRoofTagKey = (key: string): key is RoofTagKey =>
  (roofTagKeys as readonly string[]).includes(key)

/** A setting's or a map tag's value in words. */
export function settingValueText(key: string, value: unknown): string {
  switch (typeof value) {
    case 'boolean':
      return value ? 'on' : 'off'
    case 'number':
      return roundedText(value) + unitOf(key)
    case 'string':
      return textInWords(key, value)
    default:
      return (value ?? null) === null ? '(none)' : JSON.stringify(value)
  }
}

function unitOf(key: string): string {
  if (key.endsWith('Cm')) return ' cm'
  if (key.endsWith('Deg')) return '°'
  return /(?:M|Meters|Metres)$/.test(key) ? ' m' : ''
}

function textInWords(key: string, value: string): string {
  // Only here: a shape may well be called "links" or "desert".
  if (key === 'bunkers.style' && isBunkerStyle(value)) return bunkerStyles[value].label
  if (key === 'teskgolf:hazard' && isPenaltyAreaType(value)) return penaltyAreaLabels[value]
  if (key === 'teskgolf:edge' && isWaterEdgeType(value)) return waterEdgeLabels[value]
  if (isRoofTagKey(key)) return roofTagValueText(key, value)
  return value.replaceAll('_', ' ')
}

/** What the course uses for a key while the given settings are in force. */
export function groundSettingValue(settings: Settings, key: string, shape?: ShapeId): unknown {
  const view = resolveGroundSettings(settings)
  const [group, member = ''] = key.split('.')
  const memberOf = (record: object) =>
    Object.hasOwn(record, member) ? (record as Record<string, unknown>)[member] : undefined
  switch (group) {
    case 'collars':
    case 'semiRoughs':
      return memberOf(view.band(group))
    case 'rough':
    case 'native':
      return memberOf(view.ground(group))
    case 'groundMap':
      return memberOf({ on: view.useGroundMap })
    case 'treeGround': {
      const { surface, paddingM } = view.treeGround()
      return memberOf({ surface: surface ?? 'none', paddingM })
    }
    case 'bunkers': {
      const set = (name: string) =>
        (findGroundSetting(settings, name, shape) ?? findGroundSetting(settings, name))?.value
      return memberOf(
        view.bunker({
          bunkerStyle: set('bunkers.style'),
          bunkerLipCm: set('bunkers.lipCm'),
          bunkerExtraDepthM: set('bunkers.extraDepthM'),
        }),
      )
    }
    case 'boundary':
      return memberOf({ mode: view.boundaryMode(shape) })
    case 'paths':
      return memberOf(view.path(shape)) ?? undefined
    default:
      return undefined
  }
}

/** What the course has without the setting for that key and shape. */
export function defaultSettingText(settings: Settings, key: string, shape?: ShapeId): string {
  if (key === 'boundary.mode') return 'outer'
  const own = findGroundSetting(settings, key, shape)
  const value = groundSettingValue(
    settings.filter(setting => setting !== own),
    key,
    shape,
  )
  const whose = shape ? "course's" : 'default'
  return value === undefined ? `(${whose})` : `(${whose} ${settingValueText(key, value)})`
}

export function currentSettingText(settings: Settings, key: string, shape?: ShapeId): string {
  const own = findGroundSetting(settings, key, shape)
  return own ? settingValueText(key, own.value) : defaultSettingText(settings, key, shape)
}

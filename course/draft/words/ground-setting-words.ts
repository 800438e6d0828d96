/** The words for a course's ground settings and for what a course has without them. */

import { type RoofTagKey, roofTagKeys } from '../../catalogs/buildings/roof-tags'
import { roofTagValueText } from '../../catalogs/buildings/roof-words'
import { isPlainObject } from '../../catalogs/json-value'
import { bunkerStyles, isBunkerStyle } from '../../catalogs/surfaces/bunker-styles'
import {
  findGroundSetting,
  type GroundSetting,
  isGroundSetting,
} from '../../catalogs/surfaces/ground-settings'
import {
  isPenaltyAreaType,
  isWaterEdgeType,
  penaltyAreaLabels,
  waterEdgeLabels,
} from '../../sources/map/water-tags'
import { groundSettingValue } from '../shapes/ground-settings-of'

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
  ['desert.plantCoverPct', 'Plant cover'],
  ['desert.rockCoverPct', 'Rock cover'],
  ['ground.paintRank', 'Layer'],
  ['teePad.moved', 'Tee pad moved'],
  ['boundary.mode', 'OOB'],
  ['boundary.stored', 'Out-of-bounds lines as drawn'],
])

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
  if (key.endsWith('Pct')) return ' %'
  return /(?:M|Meters|Metres)$/.test(key) ? ' m' : ''
}

/** Of placed objects, whose numbers are texts, with all the digits that the game gives them. */
const turnAndSizeUnits = new Map([
  ['yaw', '°'],
  ['scale', '×'],
])

function textInWords(key: string, value: string): string {
  const unit = turnAndSizeUnits.get(key)
  if (unit && Number.isFinite(Number(value))) return roundedText(Number(value)) + unit
  // Only here: a shape may well be called "links" or "desert".
  if (key === 'bunkers.style' && isBunkerStyle(value)) return bunkerStyles[value].label
  if (key === 'teskgolf:hazard' && isPenaltyAreaType(value)) return penaltyAreaLabels[value]
  if (key === 'teskgolf:edge' && isWaterEdgeType(value)) return waterEdgeLabels[value]
  if (isRoofTagKey(key)) return roofTagValueText(key, value)
  return value.replaceAll('_', ' ')
}

/** What the course has without the setting for that key and shape. `mapped` is what the map says of the shape. */
export function defaultSettingText(
  settings: Settings,
  key: string,
  shape?: ShapeId,
  mapped?: string,
): string {
  if (mapped) return mapped
  if (key === 'boundary.mode') return 'outer'
  if (key === 'shape.name') return '(none)'
  if (key === 'ground.paintRank') return '0'
  const own = findGroundSetting(settings, key, shape)
  const value = groundSettingValue(
    settings.filter(setting => setting !== own),
    key,
    shape,
  )
  const whose = shape ? "course's" : 'default'
  return value === undefined ? `(${whose})` : `(${whose} ${settingValueText(key, value)})`
}

export function currentSettingText(...of: Parameters<typeof defaultSettingText>): string {
  const [settings, key, shape] = of
  const own = findGroundSetting(settings, key, shape)
  if (!own) return defaultSettingText(...of)
  // One that clears the course's leaves, say, the lip of the bunker's own style.
  return settingValueText(key, own.value ?? groundSettingValue(settings, key, shape))
}

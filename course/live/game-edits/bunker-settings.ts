/**
 * The bunkers' style, lip and depth, for the course or for single bunkers, as changes of the ground settings.
 * Where the game takes a bunker's value away, null is set: otherwise the bunker's own look would still win over
 * the course's settings.
 */

import { isBunkerStyle } from '../../catalogs/surfaces/bunker-styles'
import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import {
  findGroundSetting,
  groundSettingColumns,
  groundSettingRanges,
} from '../../catalogs/surfaces/ground-settings'
import type { DraftChange } from '../../draft/changes/draft-change'
import { groundSettingsOf } from '../../draft/shapes/ground-settings-of'
import { setGroundSetting } from '../../draft/shapes/set-ground-setting'
import { courseBunkerLook } from '../../draft/shapes/shape-keys'
import type { NativeGround } from '../../layout/project-sources'
import type { PreparedSources, RingLook } from '../../sources/document/prepared-sources'

/** In the order in which they are written. */
const gameSettingKeys = ['bunkers.style', 'bunkers.lipCm', 'bunkers.extraDepthM'] as const
type GameSettingKey = (typeof gameSettingKeys)[number]

export const isGameSettingKey = (key: unknown): key is GameSettingKey =>
  gameSettingKeys.includes(key as GameSettingKey)

/** Takes a bunker's own value away, so that the course's holds again. */
export const clearedSetting = Symbol('cleared')

type SettingValue = GroundSetting['value']
export type BunkerSettingValues = Map<GameSettingKey, SettingValue | typeof clearedSetting>

export function checkGroundSetting(key: unknown, value: unknown): string | null {
  switch (key) {
    case 'bunkers.style':
      return isBunkerStyle(value) ? null : `${value} is not a bunker style`
    case 'bunkers.lipCm':
      return inRange(value, groundSettingRanges[key], "A bunker's lip", 'cm')
    case 'bunkers.extraDepthM':
      return inRange(value, groundSettingRanges[key], "A bunker's extra depth", 'm')
    default:
      return `${key} is not a setting the game can file`
  }
}

function inRange(
  value: unknown,
  { min, max }: { min: number; max: number },
  what: string,
  unit: string,
): string | null {
  const fits = typeof value === 'number' && value >= min && value <= max
  return fits ? null : `${what} must be ${min} to ${max} ${unit}`
}

/** A style brings its own lip. */
export function withBunkerSetting(
  values: BunkerSettingValues,
  key: GameSettingKey,
  value: SettingValue | typeof clearedSetting,
) {
  if (key === 'bunkers.style' && value !== clearedSetting) values.set('bunkers.lipCm', null)
  values.set(key, value)
}

const carries = (look: RingLook | undefined, key: GameSettingKey) =>
  (look?.[groundSettingColumns.get(key)!.column] ?? null) !== null

export function courseBunkerSettingChanges(
  sources: PreparedSources,
  values: BunkerSettingValues,
  newId: () => string,
): DraftChange[] {
  return gameSettingKeys.flatMap(key => {
    const value = values.get(key)
    if (value === undefined || value === clearedSetting) return []
    const mustStand = value !== null || sources.pointLists.some(({ look }) => carries(look, key))
    return setGroundSetting(sources, key, mustStand ? value : undefined, newId)
  })
}

export function bunkerSettingChanges(
  sources: PreparedSources,
  byList: ReadonlyMap<string, BunkerSettingValues>,
  newId: () => string,
): { list: string; changes: DraftChange[] }[] {
  const settings = groundSettingsOf(sources)
  const looks = new Map(sources.pointLists.map(({ id, look }) => [id, look]))
  return [...byList].map(([list, values]) => ({
    list,
    changes: gameSettingKeys.flatMap(key => {
      const value = values.get(key)
      if (value === undefined) return []
      const hasLook = carries(looks.get(list), key)
      if (value === clearedSetting) {
        return setGroundSetting(sources, key, hasLook ? null : undefined, newId, list)
      }
      const isSetSomewhere = settings.some(
        setting =>
          setting.key === key &&
          setting.value !== null &&
          (!setting.shape || setting.shape === list),
      )
      if (value === null && !hasLook && !isSetSomewhere) return []
      return setGroundSetting(sources, key, value, newId, list)
    }),
  }))
}

/** The settings of all the course's bunkers, as the look that the game is given. */
export function bunkerLookFields(
  sources: PreparedSources,
  nativeGround: NativeGround,
): Record<GameSettingKey, string> {
  const { style, lipCm, extraDepthM } = courseBunkerLook(sources, nativeGround)
  return {
    'bunkers.style': style,
    'bunkers.lipCm': String(lipCm),
    'bunkers.extraDepthM': String(extraDepthM),
  }
}

/** The settings of single bunkers, likewise. */
export function shapeBunkerLookFields(
  sources: PreparedSources,
  bunkers: Iterable<readonly [nameKey: string, pointsId: string]>,
): Record<string, string> {
  const settings = groundSettingsOf(sources)
  const fields: Record<string, string> = {}
  for (const [nameKey, pointsId] of bunkers) {
    for (const key of gameSettingKeys) {
      const value = findGroundSetting(settings, key, pointsId)?.value ?? null
      if (value !== null) fields[`${key}#${nameKey}`] = String(value)
    }
  }
  return fields
}

/**
 * Puts the ground settings of a course onto the shapes that they are for, where the builder reads them. A
 * shape's own setting wins over the course's.
 */

import {
  bunkerDepthColumns,
  type GroundSettingColumn,
  groundSettingColumns,
  validGroundSettingValue,
} from '../catalogs/surfaces/ground-settings'
import type { PointList, PreparedSources, SourceUnit } from '../sources/document/prepared-sources'
import { collectPointListRefs } from '../sources/document/source-refs'
import { bunkerExtraDepthFromDepth } from './bunkers/bunker-profile'

type UsableSetting = GroundSettingColumn & { value: unknown; shape?: string }

/** Where a course-wide setting finds its shapes. Other kinds are reached one by one only. */
const settingKindLists = new Map<string, (unit: SourceUnit) => boolean>([
  [
    'bunker',
    ({ slot, value }) =>
      (slot === 'osmGolf.bunkers' || slot === 'osmGolf.islands.bunkers') && value !== null,
  ],
  [
    'desert',
    ({ slot, value }) =>
      slot === 'groundBands' &&
      typeof value === 'object' &&
      value !== null &&
      (value as { surface?: unknown }).surface === 'desert',
  ],
])

/** The same object when the course has no such settings. */
export function applyGroundSettingsToLooks(sources: PreparedSources): PreparedSources {
  const settings = sources.units.flatMap(usableSetting)
  if (settings.length === 0) return sources

  const lists = new Map(sources.pointLists.map(list => [list.id, list]))
  const looks = new Map<string, Record<string, unknown>>()
  const listsOfKind = new Map<string, Set<string>>()
  const targetsOf = ({ shape, kinds }: UsableSetting): Iterable<string> => {
    if (shape !== undefined) return [shape]
    return new Set(
      kinds.flatMap(kind => {
        const isOfKind = settingKindLists.get(kind)
        if (!isOfKind) return []
        let ids = listsOfKind.get(kind)
        if (!ids) {
          ids = new Set()
          for (const unit of sources.units)
            if (isOfKind(unit)) collectPointListRefs(unit.value, ids)
          listsOfKind.set(kind, ids)
        }
        return [...ids]
      }),
    )
  }

  const ofCourse = settings.filter(({ shape }) => shape === undefined)
  const ofShapes = settings.filter(({ shape }) => shape !== undefined)
  for (const setting of [...ofCourse, ...ofShapes]) {
    const { column } = setting
    const value = validGroundSettingValue(column, setting.value)
    for (const id of targetsOf(setting)) {
      const list = lists.get(id)
      if (!list) continue
      let look = looks.get(id)
      if (!look) looks.set(id, (look = { ...list.look }))
      if (value === null) delete look[column]
      else look[column] = value
      if (!bunkerDepthColumns.includes(column)) continue
      const extraDepthM = bunkerExtraDepthFromDepth(look)
      if (extraDepthM !== undefined) look.bunkerExtraDepthM = extraDepthM
    }
  }
  return { ...sources, pointLists: sources.pointLists.map(list => withLook(list, looks)) }
}

function usableSetting({ slot, value }: SourceUnit): UsableSetting[] {
  if (slot !== 'groundSettings' || typeof value !== 'object' || value === null) return []
  const setting = value as { key?: unknown; value?: unknown; shape?: unknown }
  const column = typeof setting.key === 'string' && groundSettingColumns.get(setting.key)
  if (!column) return []
  const { shape } = setting
  return [{ ...column, value: setting.value, ...(typeof shape === 'string' && { shape }) }]
}

const relooked = new WeakMap<PointList, { text: string; list: PointList }>()

/** A list that no setting reaches stays the same object, one with the same look the one before. */
function withLook(list: PointList, looks: ReadonlyMap<string, Record<string, unknown>>): PointList {
  const look = looks.get(list.id) ?? list.look
  if (look && look === list.look && Object.keys(look).length > 0) return list
  if (!look && !('look' in list)) return list
  const text = JSON.stringify(look) ?? ''
  const known = relooked.get(list)
  if (known?.text === text) return known.list
  const { look: _before, ...rest } = list
  const changed = look && Object.keys(look).length > 0 ? { ...rest, look } : rest
  relooked.set(list, { text, list: changed })
  return changed
}

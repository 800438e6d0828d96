import { byId } from '../../basics/by-id'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import {
  findGroundSetting,
  type GroundSetting,
  groundSettingColumns,
} from '../../catalogs/surfaces/ground-settings'
import type { LayoutDocument } from '../../layout/layout-document'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { groundSettingsOf } from './ground-settings-of'
import { featureSourceKey, shapeNamesMap } from './shape-keys'
import { shapeNamesFromTags } from './shape-names'

type Values = Map<string, GroundSetting['value']>

/** What is set for one shape alone, whether a player did so or its row brings it; not its name. */
export function ownSettings(sources: PreparedSources, shape: string): Values {
  const settings = groundSettingsOf(sources)
  const values: Values = new Map()
  const look = byId(sources.pointLists).get(shape)?.look ?? {}
  for (const [key, { column }] of groundSettingColumns) {
    const value = look[column] as GroundSetting['value'] | undefined
    if (value !== undefined && !findGroundSetting(settings, key)) values.set(key, value)
  }
  for (const setting of settings)
    if (setting.shape === shape) values.set(setting.key, setting.value)
  values.delete('shape.name')
  return values
}

/** Thousands of shapes may be edited at once. */
const namesOf = memoizePerRecord((sources: PreparedSources, layout: LayoutDocument) => ({
  byKey: shapeNamesMap(groundSettingsOf(sources), sources.pointLists),
  byId: shapeNamesFromTags(layout, sources),
}))

/** Undefined for a shape that is called by its kind. */
export function ownName(layout: LayoutDocument, sources: PreparedSources, featureId: string) {
  const { byKey, byId } = namesOf(sources, layout)
  return byKey.get(featureSourceKey(layout, featureId) ?? '') ?? byId.get(featureId)
}

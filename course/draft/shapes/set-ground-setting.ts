import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { groundSettingUnits } from './ground-settings-of'

/**
 * The change that gives a ground setting its value, for the whole course or for the shape with this
 * point list; none when it has the value. Null is a value, and undefined takes the setting away.
 */
export function setGroundSetting(
  { units }: Pick<PreparedSources, 'units'>,
  key: string,
  value: GroundSetting['value'] | undefined,
  newId: () => string,
  shape?: string | null,
): SourceEdit[] {
  const found = groundSettingUnits(units).filter(
    ({ value: known }) => known.key === key && (known.shape || null) === (shape || null),
  )
  if (value === undefined) return found.map(({ id }) => ({ op: 'remove', unitId: id }))
  // Two windows may have set it at the same time: the later one holds.
  const unit = found.at(-1)
  const setting: GroundSetting = { key, value, ...(shape && { shape }) }
  if (unit) {
    return unit.value.value === value ? [] : [{ op: 'unit', unitId: unit.id, value: setting }]
  }
  return [{ op: 'add', unitId: newId(), slot: 'groundSettings', value: setting, pointLists: [] }]
}

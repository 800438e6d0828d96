import { memoizePerRecord } from '../../basics/memoize-per-record'
import {
  findGroundSetting,
  type GroundSetting,
  isGroundSetting,
  resolveGroundSettings,
} from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources } from '../../sources/document/prepared-sources'

/** With the ids of their units. */
export const groundSettingUnits = memoizePerRecord((units: PreparedSources['units']) =>
  units.flatMap(({ id, slot, value }) =>
    slot === 'groundSettings' && isGroundSetting(value) ? [{ id, value }] : [],
  ),
)

const settingsAmong = memoizePerRecord((units: PreparedSources['units']) =>
  groundSettingUnits(units).map(({ value }) => value),
)

export const groundSettingsOf = ({ units }: PreparedSources): readonly GroundSetting[] =>
  settingsAmong(units)

/** The same for all settings that replace one another. */
export const groundSettingKey = (value: unknown): string | undefined =>
  isGroundSetting(value) ? `${value.key}|${value.shape ?? ''}` : undefined

/** What the course uses for a key while the given settings are in force. */
export function groundSettingValue(
  settings: readonly GroundSetting[],
  key: string,
  shape?: string | null,
): unknown {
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

/** Finds the map edits that leave the course as it was, so that they are neither told nor sent. */
import {
  findGroundSetting,
  type GroundSetting,
  isGroundSetting,
} from '../../catalogs/surfaces/ground-settings'
import type {
  PointList,
  PreparedSources,
  SourceEdit,
} from '../../sources/document/prepared-sources'
import { collectPointListRefs, pointListUsers } from '../../sources/document/source-refs'
import { sameCanonical, sameJson } from '../changes/canonical-value'
import { groundSettingKey, groundSettingsOf, groundSettingValue } from './ground-settings-of'
import type { PointsEdit } from './map-edit-subjects'

export const samePoints = (stored: PointList | undefined, edit: PointsEdit) =>
  stored !== undefined && sameJson(stored.points, edit.points) && sameJson(stored.curve, edit.curve)

/** Follows the ground settings through the edits. */
function replaySettings(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const latest = new Map(
    sources.units.filter(unit => unit.slot === 'groundSettings').map(unit => [unit.id, unit.value]),
  )
  const touched = new Set<string>()
  /** The keys that each settings unit has had. */
  const keysOf = new Map<string, Set<string>>()
  const touch = (unitId: string, value: unknown) => {
    const key = groundSettingKey(value)
    if (key === undefined) return
    touched.add(key)
    keysOf.set(unitId, (keysOf.get(unitId) ?? new Set()).add(key))
  }
  for (const edit of edits) {
    if (edit.op === 'points' || edit.op === 'slots') continue
    const { op, unitId } = edit
    if (op === 'add' ? edit.slot !== 'groundSettings' : !latest.has(unitId)) continue
    touch(unitId, latest.get(unitId))
    if (op === 'remove') latest.delete(unitId)
    else {
      touch(unitId, edit.value)
      latest.set(unitId, edit.value)
    }
  }
  return { latest, touched, keysOf }
}

const valuesByKey = (settings: Iterable<GroundSetting>) =>
  new Map([...settings].map(setting => [groundSettingKey(setting), setting.value]))

/** The keys of the ground settings that were changed, yet end as they began. */
export function netUnchangedSettingKeys(
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): Set<string> {
  const { latest, touched } = replaySettings(sources, edits)
  const before = valuesByKey(groundSettingsOf(sources))
  const after = valuesByKey([...latest.values()].filter(isGroundSetting))
  const isSame = (key: string) =>
    before.has(key) === after.has(key) && sameJson(before.get(key), after.get(key))
  return new Set([...touched].filter(isSame))
}

/** The ground settings as the edits leave them. */
export const latestGroundSettings = (sources: PreparedSources, edits: readonly SourceEdit[]) =>
  [...replaySettings(sources, edits).latest.values()].filter(isGroundSetting)

/**
 * Whether a new ground setting only says what the course has anyway, before and after the other
 * changes of the draft.
 */
export function settingIsDefault(
  stored: readonly GroundSetting[],
  setting: unknown,
  latest = stored,
): boolean {
  if (!isGroundSetting(setting) || setting.value === undefined) return false
  const { key, value, shape } = setting
  if (findGroundSetting(stored, key, shape)) return false
  // What these fall back on is not known from the settings alone: a desert course has other
  // bunkers, and a boundary can be mapped as an inner one.
  if (key.startsWith('bunkers.') || key === 'boundary.mode') return false
  // Nothing else counts, and a course may have thousands of settings.
  const ofKey = (settings: readonly GroundSetting[]) => settings.filter(other => other.key === key)
  const others = ofKey(latest).filter(other => (other.shape ?? '') !== (shape ?? ''))
  return [ofKey(stored), others].every(settings => {
    const usual = groundSettingValue(settings, key, shape)
    return usual !== undefined && sameJson(usual, value)
  })
}

/**
 * Leaves out the edits that change nothing. All edits of a thing go or stay together: a node
 * dragged away and back needs both of its edits, or neither.
 */
export function dropUnchangedMapEdits(
  sources: PreparedSources,
  made: readonly SourceEdit[],
): SourceEdit[] {
  const edits = withoutDetours(made)
  const pointLists = new Map(sources.pointLists.map(list => [list.id, list]))
  const units = new Map(sources.units.map(unit => [unit.id, unit]))
  const stored = groundSettingsOf(sources)
  const { latest, keysOf } = replaySettings(sources, edits)
  const latestSettings = [...latest.values()].filter(isGroundSetting)
  const unchangedKeys = netUnchangedSettingKeys(sources, edits)

  const lastPoints = new Map<string, PointsEdit>()
  const lastUnit = new Map<string, unknown>()
  const removed = new Set<string>()
  for (const edit of edits) {
    if (edit.op === 'points') lastPoints.set(edit.pointsId, edit)
    else if (edit.op === 'unit') lastUnit.set(edit.unitId, edit.value)
    else if (edit.op === 'remove') removed.add(edit.unitId)
  }
  const usedByEdits = collectPointListRefs(edits)
  const isOfGoneShape = (pointsId: string) =>
    !usedByEdits.has(pointsId) &&
    pointListUsers(sources.units)
      .get(pointsId)
      ?.every(id => removed.has(id))

  const settingStays = (unitId: string, keys: Set<string>) => {
    if ([...keys].every(key => unchangedKeys.has(key))) return false
    return units.has(unitId) || !settingIsDefault(stored, latest.get(unitId), latestSettings)
  }
  return edits.filter(edit => {
    if (edit.op === 'slots') return true
    if (edit.op === 'points') {
      const { pointsId } = edit
      return (
        !samePoints(pointLists.get(pointsId), lastPoints.get(pointsId)!) && !isOfGoneShape(pointsId)
      )
    }
    const { op, unitId } = edit
    const keys = keysOf.get(unitId)
    if (keys && !settingStays(unitId, keys)) return false
    const unit = units.get(unitId)
    const isRestored =
      op === 'unit' && unit !== undefined && sameCanonical(unit.value, lastUnit.get(unitId))
    return !isRestored
  })
}

/** What became another kind and then itself again was at most changed. */
function withoutDetours(edits: readonly SourceEdit[]): readonly SourceEdit[] {
  const removed = new Set<string>()
  const back = new Set<string>()
  for (const edit of edits) {
    if (edit.op === 'remove') removed.add(edit.unitId)
    if (edit.op === 'add' && removed.has(edit.unitId)) back.add(edit.unitId)
  }
  if (back.size === 0) return edits
  return edits.flatMap((edit): SourceEdit | readonly SourceEdit[] => {
    if (!('unitId' in edit) || !back.has(edit.unitId)) return edit
    const { op, unitId } = edit
    return op === 'add' ? { op: 'unit', unitId, value: edit.value } : []
  })
}

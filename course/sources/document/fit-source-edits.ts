/** Makes a stored edit list fit sources that have changed since it was written. */
import type { PreparedSources, SourceEdit } from './document'
import { collectPointListRefs, unitAliasOf } from './source-refs'

/**
 * Drops the removals of units that are gone already; whatever else no longer fits is left for
 * the caller to hear about. Gives back the same list when nothing is dropped.
 */
export function pruneSourceEdits(sources: PreparedSources, edits: SourceEdit[]): SourceEdit[] {
  const units = new Map<string, { slot: string; alias: string | null }>()
  const stoodFor = new Set<string | null>()
  const put = (id: string, slot: string, value: unknown) => {
    const alias = unitAliasOf(value)
    units.set(id, { slot, alias })
    stoodFor.add(alias)
  }
  // A unit that stands for another goes with it.
  const remove = (gone: ReadonlySet<string>) => {
    for (const [id, { alias }] of units) {
      if (gone.has(id) || (alias !== null && gone.has(alias))) units.delete(id)
    }
  }

  for (const { id, slot, value } of sources.units) put(id, slot, value)
  const kept = edits.filter(edit => {
    if (edit.op === 'remove') {
      if (!units.has(edit.unitId)) return false
      if (stoodFor.has(edit.unitId)) remove(new Set([edit.unitId]))
      else units.delete(edit.unitId)
    } else if (edit.op === 'add') {
      put(edit.unitId, edit.slot, edit.value)
    } else if (edit.op === 'unit') {
      const unit = units.get(edit.unitId)
      if (unit) put(edit.unitId, unit.slot, edit.value)
    } else if (edit.op === 'slots') {
      const slots = new Set<string>(edit.slots.map(({ slot }) => slot))
      remove(new Set([...units].filter(([, unit]) => slots.has(unit.slot)).map(([id]) => id)))
      for (const { slot, units: added } of edit.slots) {
        for (const { id, value } of added) put(id, slot, value)
      }
    }
    return true
  })
  return kept.length === edits.length ? edits : kept
}

/** The additions that refer to point lists which nothing brings along. */
export function addsMissingPointLists(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const known = new Set(sources.pointLists.map(list => list.id))
  for (const edit of edits) {
    if (edit.op !== 'add' && edit.op !== 'slots') continue
    for (const { id } of edit.pointLists) known.add(id)
  }
  return edits.flatMap(edit => {
    if (edit.op !== 'add') return []
    const missing = [...collectPointListRefs(edit.value)].filter(id => !known.has(id))
    return missing.length > 0 ? [{ unitId: edit.unitId, slot: edit.slot, missing }] : []
  })
}

/** Makes a stored edit list fit sources that have changed since it was written. */
import { byId } from '../../basics/by-id'
import { isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources, SourceEdit } from './prepared-sources'
import { collectPointListRefs, unitAliasOf } from './source-refs'

/** What becomes of one edit over the sources as they are now. */
type Fitted = {
  /** As it can be applied; missing when it can't be. */
  edit?: SourceEdit
  /** What it asks for is so already. */
  isDone?: boolean
  /** It adds a shape with the outline of one that is gone, or in its place. */
  isOrphan?: boolean
}

function fitEach(sources: PreparedSources, edits: readonly SourceEdit[]): Fitted[] {
  const units = new Map<string, { slot: string; alias: string | null }>()
  const pointLists = new Set(sources.pointLists.map(({ id }) => id))
  const stored = byId(sources.units)
  /** Came with an addition that can't be applied. */
  const lost = new Set<string>()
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

  return edits.map((edit): Fitted => {
    switch (edit.op) {
      case 'points':
        return pointLists.has(edit.pointsId) ? { edit } : {}
      case 'remove':
        if (!units.has(edit.unitId)) return { isDone: true }
        if (stoodFor.has(edit.unitId)) remove(new Set([edit.unitId]))
        else units.delete(edit.unitId)
        return lost.has(edit.unitId) ? {} : { edit }
      case 'unit': {
        const unit = units.get(edit.unitId)
        if (!unit) return {}
        put(edit.unitId, unit.slot, edit.value)
        return lost.has(edit.unitId) ? {} : { edit }
      }
      case 'add': {
        const { unitId, slot, value, after, insteadOf = [] } = edit
        const isKnown = units.has(unitId)
        put(unitId, slot, value)
        if (isKnown) return {}
        const brought = new Set(edit.pointLists.map(({ id }) => id))
        const refs = [...collectPointListRefs(value)]
        if (refs.some(id => !pointLists.has(id) && !brought.has(id))) {
          lost.add(unitId)
          return { isOrphan: true }
        }
        for (const id of brought) pointLists.add(id)
        const isOrphan = insteadOf.some(id => !stored.has(id))
        if (!after || units.get(after)?.slot === slot) return { edit, isOrphan }
        const { after: _gone, ...rest } = edit
        return { edit: rest, isOrphan }
      }
      default: {
        const slots = new Set<string>(edit.slots.map(({ slot }) => slot))
        remove(new Set([...units].filter(([, unit]) => slots.has(unit.slot)).map(([id]) => id)))
        for (const { slot, units: added } of edit.slots) {
          for (const { id, value } of added) put(id, slot, value)
        }
        for (const { id } of edit.pointLists) pointLists.add(id)
        return { edit }
      }
    }
  })
}

/**
 * Drops the removals of units that are gone already; whatever else no longer fits is left for
 * the caller to hear about. Gives back the same list when nothing is dropped.
 */
export function pruneSourceEdits(sources: PreparedSources, edits: SourceEdit[]): SourceEdit[] {
  const fitted = fitEach(sources, edits)
  return fitted.some(({ isDone }) => isDone)
    ? edits.filter((_, index) => !fitted[index]!.isDone)
    : edits
}

/** The edits that can still be applied: others may have deleted what the rest is about. */
export function fittingSourceEdits(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const fitted = fitEach(sources, edits)
  return {
    edits: fitted.flatMap(({ edit }) => edit ?? []),
    isPartial: fitted.some(({ edit, isDone }) => !edit && !isDone),
  }
}

/** The point lists that are there, or that an edit brings along. */
function knownPointLists(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const known = new Set(sources.pointLists.map(({ id }) => id))
  for (const edit of edits) {
    if (edit.op !== 'add' && edit.op !== 'slots') continue
    for (const { id } of edit.pointLists) known.add(id)
  }
  return known
}

/** The changes of shapes that somebody has deleted, and what is set for such a shape alone. */
export function editsOfGoneShapes(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const fitted = fitEach(sources, edits)
  const shapes = knownPointLists(sources, edits)
  // Some buildings go by their unit.
  for (const { id } of sources.units) shapes.add(id)
  for (const edit of edits) if (edit.op === 'add') shapes.add(edit.unitId)
  const isSetForGone = (value: unknown) => {
    const shape = isGroundSetting(value) && value.shape
    // What grows round a shape, such as a fringe, goes by "collars:" and that shape.
    return !!shape && !shape.includes(':') && !shapes.has(shape)
  }
  return edits.filter((change, index) => {
    const { edit, isOrphan } = fitted[index]!
    if (isOrphan || ('value' in change && isSetForGone(change.value))) return true
    return (change.op === 'points' || change.op === 'unit') && !edit
  })
}

/** The additions that refer to point lists which nothing brings along. */
export function addsMissingPointLists(sources: PreparedSources, edits: readonly SourceEdit[]) {
  const known = knownPointLists(sources, edits)
  return edits.flatMap(edit => {
    if (edit.op !== 'add') return []
    const missing = [...collectPointListRefs(edit.value)].filter(id => !known.has(id))
    return missing.length > 0 ? [{ unitId: edit.unitId, slot: edit.slot, missing }] : []
  })
}

/**
 * Shortens a draft's edit list without changing what it does. Drafts are stored this way, so
 * a fold that loses something loses it for good: whenever another edit may depend on the one
 * that would go, both stay.
 */
import { withShoreMoved } from './apply-source-edits'
import type { NewPointList, SourceEdit } from './prepared-sources'
import { collectPointListRefs, collectUnitRefs, unitAliasOf } from './source-refs'

type Edit<Op extends SourceEdit['op']> = Extract<SourceEdit, { op: Op }>

/** An edit of the result and what it names besides its own unit. */
type Entry = { edit: SourceEdit; unitRefs: Set<string>; pointListRefs: Set<string> }

export function compactSourceEdits(edits: readonly SourceEdit[]): SourceEdit[] {
  const entries: (Entry | null)[] = []
  const lastNaming = new Map<string, number>()
  const pointsEditOf = new Map<string, number>()
  /** The edit that brought a point list in. */
  const carrierOfPoints = new Map<string, number>()
  /** The `slots` edit that brought a unit in. */
  const carrierOfUnit = new Map<string, number>()
  const lastUse = lastUseOfPointLists(edits)

  const put = (index: number, edit: SourceEdit) => {
    entries[index] = entryOf(edit)
    return index
  }
  const append = (edit: SourceEdit) => put(entries.length, edit)
  const editAt = <Op extends SourceEdit['op']>(index: number | undefined, op: Op) => {
    const edit = index === undefined ? undefined : entries[index]?.edit
    return edit?.op === op ? (edit as Edit<Op>) : undefined
  }
  const survivors = () => entries.filter(entry => entry !== null)

  function foldPoints(edit: Edit<'points'>) {
    const id = edit.pointsId
    const carrier = carrierOfPoints.get(id)
    const bringing = editAt(carrier, 'slots') ?? editAt(carrier, 'add')
    if (bringing) {
      const pointLists = bringing.pointLists.map(list =>
        list.id === id ? reshaped(list, edit) : list,
      )
      put(carrier!, { ...bringing, pointLists })
    } else {
      pointsEditOf.set(id, put(pointsEditOf.get(id) ?? entries.length, edit))
    }
  }

  function foldUnit(edit: Edit<'unit'>) {
    const { unitId: id, value } = edit
    const carrier = carrierOfUnit.get(id)
    const last = lastNaming.get(id)
    const slots = editAt(carrier, 'slots')
    const add = editAt(last, 'add')
    if (unitAliasOf(value) !== null) {
      // Standing for another unit, it goes when that one goes: from here on, not earlier.
      carrierOfUnit.delete(id)
      lastNaming.set(id, append(edit))
    } else if (slots) {
      put(
        carrier!,
        withUnits(slots, unit => [unit.id === id ? { ...unit, value } : unit]),
      )
    } else if (add) {
      put(last!, { ...add, value })
    } else {
      const earlier = editAt(last, 'unit') && last
      lastNaming.set(id, put(earlier ?? entries.length, edit))
    }
  }

  function foldRemove(edit: Edit<'remove'>) {
    const id = edit.unitId
    const carrier = carrierOfUnit.get(id)
    const last = lastNaming.get(id)
    const slots = editAt(carrier, 'slots')
    carrierOfUnit.delete(id)
    lastNaming.delete(id)
    if (slots ? takeOutOfSlots(slots, carrier!, id) : last !== undefined && takeBack(last)) return

    // An earlier change of the unit is lost with it, unless a removal in between could have
    // taken the unit along had it not been changed.
    const removesSince = entries
      .slice(last)
      .some(entry => entry?.edit.op === 'remove' || entry?.edit.op === 'slots')
    if (editAt(last, 'unit') && !removesSince) entries[last!] = null
    append(edit)
  }

  /** Removing a unit takes the units that stand for it along. */
  function takeOutOfSlots(slots: Edit<'slots'>, carrier: number, id: string): boolean {
    const units = slots.slots.flatMap(slot => slot.units)
    const gone = new Set(units.filter(unit => unitAliasOf(unit.value) === id).map(unit => unit.id))
    gone.add(id)
    const isNamed = survivors().some(
      ({ edit, unitRefs }) =>
        edit !== slots &&
        (('unitId' in edit && gone.has(edit.unitId)) || [...unitRefs].some(ref => gone.has(ref))),
    )
    if (isNamed) return false
    put(
      carrier,
      withUnits(slots, unit => (gone.has(unit.id) ? [] : [unit])),
    )
    return true
  }

  /** Clears the addition of a unit and hands its point lists on to whoever still uses them. */
  function takeBack(index: number): boolean {
    const add = editAt(index, 'add')
    if (!add) return false
    const others = survivors().filter(({ edit }) => edit !== add)
    if (others.some(({ unitRefs }) => unitRefs.has(add.unitId))) return false

    const heirs = new Map<NewPointList, number>()
    for (const list of add.pointLists) {
      const heir = entries.findIndex(
        (entry, at) => at !== index && entry?.edit.op === 'add' && entry.pointListRefs.has(list.id),
      )
      if (heir >= 0) heirs.set(list, heir)
      else if (others.some(({ pointListRefs }) => pointListRefs.has(list.id))) return false
      else if ((lastUse.get(list.id) ?? 0) > position) return false
    }
    entries[index] = null
    for (const list of add.pointLists) {
      const heir = heirs.get(list)
      const inheriting = editAt(heir, 'add')
      if (!inheriting) {
        carrierOfPoints.delete(list.id)
        continue
      }
      put(heir!, { ...inheriting, pointLists: [...inheriting.pointLists, list] })
      carrierOfPoints.set(list.id, heir!)
    }
    return true
  }

  let position = 0
  for (const edit of edits) {
    if (edit.op === 'points') foldPoints(edit)
    else if (edit.op === 'unit') foldUnit(edit)
    else if (edit.op === 'remove') foldRemove(edit)
    else {
      const index = append(edit)
      for (const { id } of edit.pointLists) carrierOfPoints.set(id, index)
      if (edit.op === 'add') {
        carrierOfUnit.delete(edit.unitId)
        lastNaming.set(edit.unitId, index)
      } else {
        for (const { id } of edit.slots.flatMap(slot => slot.units)) carrierOfUnit.set(id, index)
      }
    }
    position++
  }
  return survivors().map(entry => entry.edit)
}

function reshaped(
  { id, water, points: before }: NewPointList,
  { points, curve }: Edit<'points'>,
): NewPointList {
  return {
    id,
    points,
    ...(curve && { curve }),
    ...(water && { water: withShoreMoved(water, before, points) }),
  }
}

type NewUnit = Edit<'slots'>['slots'][number]['units'][number]

function withUnits(edit: Edit<'slots'>, change: (unit: NewUnit) => NewUnit[]): Edit<'slots'> {
  return {
    ...edit,
    slots: edit.slots.map(slot => ({ ...slot, units: slot.units.flatMap(change) })),
  }
}

function valuesOf(edit: SourceEdit): unknown[] {
  if (edit.op === 'unit' || edit.op === 'add') return [edit.value]
  return edit.op === 'slots' ? edit.slots.flatMap(slot => slot.units.map(unit => unit.value)) : []
}

function entryOf(edit: SourceEdit): Entry {
  const values = valuesOf(edit)
  const unitRefs = collectUnitRefs(values)
  if (edit.op === 'add' && edit.after) unitRefs.add(edit.after)
  return { edit, unitRefs, pointListRefs: collectPointListRefs(values) }
}

/** A point list can be used again after the unit that brought it is gone. */
function lastUseOfPointLists(edits: readonly SourceEdit[]): Map<string, number> {
  const lastUse = new Map<string, number>()
  for (const [position, edit] of edits.entries()) {
    const used = edit.op === 'points' ? [edit.pointsId] : collectPointListRefs(valuesOf(edit))
    for (const id of used) lastUse.set(id, position)
  }
  return lastUse
}

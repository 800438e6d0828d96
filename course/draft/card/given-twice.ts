/**
 * Finds what a draft gives to two where the course has room for one: the name of a tee, by which its boxes and
 * yardages go, and the day of a pin.
 */
import { capitalise } from '../../basics/word-forms'
import { pinKey } from '../../layout/holes/hole-anchors'
import type { HoleLayout } from '../../layout/layout-document'
import { isNewRef } from '../changes/card-draft-keys'
import type { DraftChange } from '../changes/draft-change'
import { nameKey } from './card-drafts-from-changes'
import { type CardCells, type DraftRowLabels, draftedTeeName } from './card-rows'
import { foldLayoutOps, sortedHoleNumbers, validHoleOrder } from './hole-edits'

type Given = { key: string; isDrafted: boolean; text: string }

/** What others have given twice is not the draft's to mend. */
const twice = (all: readonly Given[]): string | null =>
  all.find(one => one.isDrafted && all.some(other => other !== one && other.key === one.key))
    ?.text ?? null

export const duplicateTeeNameText = 'Another tee has this name. Give this one its own.'

export function duplicateTeeNameMessage(
  { editedCells, removedTees }: Pick<CardCells, 'editedCells' | 'removedTees'>,
  teeNames: DraftRowLabels['teeNames'],
): string | null {
  const names = [...teeNames].flatMap(([rowId, stored]): Given | [] => {
    if (!isNewRef(rowId) && removedTees.includes(stored)) return []
    const drafted = draftedTeeName(editedCells, rowId)
    const name = drafted || stored
    return {
      key: nameKey(name),
      isDrafted: drafted !== '',
      text: `${name} tee: ${duplicateTeeNameText}`,
    }
  })
  return twice(names)
}

export function duplicatePinDayMessage(
  layouts: readonly HoleLayout[],
  changes: readonly DraftChange[],
): string | null {
  const { added, removed, renames, order } = foldLayoutOps(changes, () => 0)
  const numbers = sortedHoleNumbers(layouts)
  const shown = validHoleOrder(numbers, order)
  const given = (hole: number, day: string | null | undefined, isDrafted: boolean): Given | [] => {
    const number = numbers[shown.indexOf(hole)] ?? hole
    const text = `Hole ${number}: Two pins are for ${capitalise(day ?? '')}. Give one of them another day, or take it off.`
    return day ? { key: `${hole} ${day}`, isDrafted, text } : []
  }
  return twice([
    ...layouts.flatMap(({ holeNumber, pins }) =>
      pins.flatMap(pin => {
        const key = pinKey(holeNumber, pin)
        const day = renames.get(key)?.pinDay
        return removed.includes(key) ? [] : given(holeNumber, day ?? pin.pinDay, !!day)
      }),
    ),
    ...added.flatMap(({ holeNumber, element }) =>
      element.kind === 'pin' ? given(holeNumber, element.pinDay, true) : [],
    ),
  ])
}

/** Says what stands on the server where a change of the draft clashed with somebody else's. */
import { isPlainObject } from '../../catalogs/json-value'
import type { LatLon } from '../../geometry/point'
import type { DraftRowLabels } from '../card/card-rows'
import { isSourceEdit } from '../changes/change-keys'
import type { DraftChange } from '../changes/draft-change'
import { cardCellWords, cardValueWords } from './card-words'
import { draftChangeWords, waterValueText } from './draft-change-words'
import { moveWords } from './layout-words'
import { lookChangeWords } from './look-words'

const isPlace = (value: unknown): value is LatLon =>
  isPlainObject(value) && typeof value.lon === 'number' && typeof value.lat === 'number'

const plantWords: ReadonlyMap<unknown, string> = new Map([
  ['remove', 'deleted'],
  ['areaRemove', 'deleted'],
  ['move', 'moved'],
])

export function presentValueWords(
  change: DraftChange,
  current: unknown,
  labels: DraftRowLabels,
): string {
  const isThere = (current ?? '') !== ''
  if (isSourceEdit(change)) {
    if ((current ?? true) === true) return 'deleted'
    return change.op === 'points' ? 'reshaped' : 'changed'
  }
  if ((change.op === 'tree' || change.op === 'rock') && isPlainObject(current)) {
    return plantWords.get(current.op) ?? 'changed'
  }
  if (change.op === 'field') return cardCellWords(change.field, current)
  if (change.op === 'water' && typeof current === 'string' && isThere) {
    return waterValueText(change.field, current)
  }
  if (change.op === 'look' && typeof current === 'string' && isThere) {
    return lookChangeWords({ ...change, value: current }, labels).to
  }
  // In the words that the draft has for the player's own.
  const theirs =
    change.op === 'surroundings' || change.op === 'canvas'
      ? current
      : 'offset' in change && { offset: current }
  if (isPlainObject(theirs) && isThere) {
    const { to } = draftChangeWords({ ...change, ...theirs } as DraftChange, labels, new Map())
    if (to) return to
  }
  if (change.op === 'layoutMove' && !isThere) return 'deleted'
  if (isPlace(current)) {
    const from = change.op === 'layoutMove' && change.from
    return from ? moveWords(from, current).toLowerCase() : 'placed elsewhere'
  }
  return cardValueWords(current)
}

/**
 * The edits of a course's hole layout. They live in the draft alone: each edit takes the changes
 * that are there and puts back others, so that changes this step knows nothing of stay as they are.
 */

import {
  foldLayoutOps,
  type HoleElement,
  type LayoutEdits,
} from '../../../course/draft/card/hole-edits'
import { sameJson } from '../../../course/draft/changes/canonical-value'
import type {
  DraftChange,
  LayoutAdd,
  LayoutMove,
  LayoutRetag,
} from '../../../course/draft/changes/draft-change'
import {
  applyRetag,
  layoutElementKey,
  mergePinFields,
  type PinFields,
  type Retag,
} from '../../../course/draft/changes/layout-ops'
import { newNumber } from '../../../course/draft/changes/new-number'
import type { LatLon } from '../../../server/types/place'

type Changes = readonly DraftChange[]

/** An element as the server has it, with its hole there. */
export type StoredElement = { element: HoleElement; holeNumber: number }

export type NewElement = Pick<LayoutAdd, 'kind' | 'holeNumber' | 'label' | 'at'> &
  Pick<LayoutAdd, 'pinDay' | 'pinPosition'> & {
    /** Others may name it as their target, also after a reload. */
    keepsKey?: boolean
  }

export type LayoutEditorOptions = {
  changes(): Changes
  /** Puts these in place of them; the draft sees to undo. */
  edit(changes: Changes): void
  /** What the server has under this key. */
  stored(key: string): StoredElement | undefined
}

export function createLayoutEditor({ changes, edit, stored }: LayoutEditorOptions) {
  const keys = new WeakMap<DraftChange, string>()

  const current = () => withoutOrder(changes())

  function keyOf(add: LayoutAdd): string {
    const known = keys.get(add)
    if (known) return known
    const key = add.ref?.startsWith('new:') ? add.ref : newKey(add)
    keys.set(add, key)
    return key
  }

  /** The same element with other values. */
  function replaced(add: LayoutAdd, next: LayoutAdd): LayoutAdd {
    keys.set(next, keyOf(add))
    return next
  }

  const findAdd = (key: string) =>
    current().find((change): change is LayoutAdd => {
      return change.op === 'layoutAdd' && keyOf(change) === key
    })

  function retagged(now: Changes, key: string, fields: PinFields): Changes {
    const add = findAdd(key)
    if (add) {
      const next = applyRetag(add, fields)
      if (next.target === null) delete next.target
      const swapped = replaced(add, next)
      return now.map(change => (change === add ? swapped : change))
    }
    const known = stored(key)
    if (!known) return now
    let values: Retag = {}
    const others = now.map((change): DraftChange => {
      if (change.op !== 'layoutMove' || change.key !== key || !change.retag) return change
      const { retag, ...move } = change
      values = mergePinFields(values, retag)!
      return move
    })
    const earlier = others.filter(change => isRetagOf(change, key))
    for (const change of earlier) values = mergePinFields(values, change as LayoutRetag)!
    values = mergePinFields(values, fields)!
    const { pinDay = null, pinPosition = null, target = null } = known.element
    const from = { pinDay, pinPosition, ...('target' in values && { target }) }
    const rest = others.filter(change => !isRetagOf(change, key))
    const { from: _, ...wanted } = values
    const retag: LayoutRetag = { op: 'layoutRetag', key, ...wanted, from }
    return sameJson({ ...from, ...wanted }, from) ? rest : [...rest, retag]
  }

  /** Additions come first: elsewhere they are known by their place in the list. */
  const withAdd = (now: Changes, add: LayoutAdd) =>
    now.toSpliced(now.findLastIndex(({ op }) => op === 'layoutAdd') + 1, 0, add)

  /**
   * Until all changes are in, the server knows a pin by the day it had. A new pin for that day would
   * take its place, so the pin is taken off and added for its new day.
   */
  function withRoomForNewPins(now: Changes): Changes {
    const isNew = (name: string) =>
      now.some(change => change.op === 'layoutAdd' && layoutElementKey(change) === name)
    for (const change of now) {
      if (change.op !== 'layoutRetag' || !change.pinDay || !isNew(change.key)) continue
      const { key } = change
      const pin = stored(key)
      if (!pin || pin.element.pinDay === change.pinDay) continue
      const { holeNumber, element } = pin
      const { kind, lon, lat, pinPosition } = element
      const move = now.find(other => other.op === 'layoutMove' && other.key === key)
      const at = (move as LayoutMove | undefined)?.to ?? { lon, lat }
      const add = applyRetag({ op: 'layoutAdd', holeNumber, kind, at, pinPosition }, change)
      return withRoomForNewPins(withAdd(withRemoval(now, key), add))
    }
    return now
  }

  const put = (next: Changes) => edit(withRoomForNewPins(next))

  return {
    /** With keys for new elements that stay the same through every edit. */
    edits: (): LayoutEdits =>
      foldLayoutOps(
        current().map(change =>
          change.op === 'layoutAdd' ? { ...change, ref: keyOf(change) } : change,
        ),
        () => 0,
      ),

    add({ keepsKey = false, ...element }: NewElement): string {
      const { kind, holeNumber, label = null, at, pinDay = null, pinPosition = null } = element
      const key = newKey(element)
      const add: LayoutAdd = {
        op: 'layoutAdd',
        holeNumber,
        kind,
        label,
        at,
        pinDay,
        pinPosition,
        ...(keepsKey && { ref: key }),
      }
      keys.set(add, key)
      put(withAdd(current(), add))
      return key
    },

    move(key: string, { lon, lat }: LatLon) {
      const now = current()
      const to = { lon, lat }
      const add = findAdd(key)
      if (add) {
        const moved = replaced(add, { ...add, at: to })
        return edit(now.map(change => (change === add ? moved : change)))
      }
      const isMove = (change: DraftChange) => change.op === 'layoutMove' && change.key === key
      if (now.some(isMove)) {
        return edit(
          now.map(change => (isMove(change) ? ({ ...change, to } as DraftChange) : change)),
        )
      }
      const known = stored(key)
      if (!known) return
      const { element, holeNumber } = known
      const { kind, label = null } = element
      const from = { lon: element.lon, lat: element.lat }
      edit([...now, { op: 'layoutMove', key, kind, label, holeNumber, to, from }])
    },

    retag: (key: string, fields: PinFields) => put(retagged(current(), key, fields)),

    /** `playedFrom` are the tees whose target it is: they lose it. */
    remove(key: string, playedFrom: readonly string[] = []) {
      const add = findAdd(key)
      let next: Changes = current()
      for (const tee of playedFrom) next = retagged(next, tee, { target: null })
      edit(add ? next.filter(change => change !== add) : withRemoval(next, key))
    },
  }
}

const newKey = ({ kind, holeNumber, label }: Pick<LayoutAdd, 'kind' | 'holeNumber' | 'label'>) =>
  `new:${kind}:${holeNumber}:${label ?? ''}:${newNumber()}`

const withRemoval = (changes: Changes, key: string): Changes => [
  ...changes.filter(
    change => !((change.op === 'layoutMove' || change.op === 'layoutRetag') && change.key === key),
  ),
  { op: 'layoutRemove', key },
]

const withoutOrder = (changes: Changes) => changes.filter(({ op }) => op !== 'holeOrder')

const isRetagOf = (change: DraftChange, key: string) =>
  change.op === 'layoutRetag' && change.key === key

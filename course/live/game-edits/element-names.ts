import { type HoleAnchor, holeAnchorIndex } from '../../layout/holes/hole-anchors'
import { addedElementIndex, draftHoleLayouts } from '../live-layout'
import type { GameEdit } from './game-edit'

type DraftedHoles = Parameters<typeof draftHoleLayouts>

/**
 * A submit gives holes other numbers, and what the draft added other names. Edits that the game made
 * meanwhile still have the old ones: what they mean stands where it stood before.
 */
export function elementNames() {
  let before: DraftedHoles | null = null
  let isPaused = false
  let lastSeq = 0
  let nameNow = (key: string) => key
  return {
    /** While no edits are taken. */
    pause() {
      isPaused = true
    },
    withNamesNow(edits: readonly GameEdit[], ...now: DraftedHoles): GameEdit[] {
      if (isPaused && before) {
        nameNow = namesSince(before, now)
        lastSeq = edits.at(-1)?.seq ?? 0
      } else if (!edits.some(({ seq }) => seq <= lastSeq)) {
        // The next game counts its edits from 1 again.
        lastSeq = 0
      }
      isPaused = false
      before = now
      return edits.map(edit =>
        edit.seq <= lastSeq && typeof edit.elementKey === 'string'
          ? { ...edit, elementKey: nameNow(edit.elementKey) }
          : edit,
      )
    },
  }
}

function namesSince(before: DraftedHoles, now: DraftedHoles) {
  const old = holeAnchorIndex(draftHoleLayouts(...before))
  const elements = [...holeAnchorIndex(draftHoleLayouts(...now)).values()]
  const nameOf = ({ key }: HoleAnchor) => key.replace(/\d+/, '')
  return (key: string): string => {
    const element = old.get(key)
    if (!element) return key
    const { kind, id = '', x, y } = element
    const there = elements.filter(
      other => other.kind === kind && Math.hypot(other.x - x, other.y - y) < 1,
    )
    // Tees may lie on one another, also those of two holes.
    const same =
      there.find(other => other.key === element.key) ??
      there.find(other => nameOf(other) === nameOf(element)) ??
      (addedElementIndex(id) === null ? undefined : there[0])
    return same?.key ?? key
  }
}

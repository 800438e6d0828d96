import { expect, test } from 'vitest'
import { applyLayoutChanges } from '../card/hole-edits'
import type { DraftChange } from '../changes/draft-change'
import { pushMapBatch } from '../changes/map-history'
import { draftedHoleOrder, emptyDraft, withMap, withSlot } from '../content/draft-content'
import { withOrderReverted } from './new-hole-numbers'

test('waiting edits stay with their holes when an earlier order of the holes is reverted', () => {
  // Hole 1 of the course was its third before [3, 1, 2] was published.
  const courseOf = (...grounds: string[]) => ({
    holes: grounds.map((ground, index) => ({
      holeNumber: index + 1,
      par: 4,
      cardYardages: {},
      elements: [
        { key: `tee-${index + 1}-White`, kind: 'teeBox' as const, label: ground, lon: 0, lat: 0 },
      ],
    })),
  })
  const changes: DraftChange[] = [
    { op: 'layoutAdd', kind: 'pin', holeNumber: 2, at: { lon: 2, lat: 0 } },
    { op: 'layoutRemove', key: 'tee-3-White' },
    { op: 'layoutMove', key: 'tee-1-White', kind: 'teeBox', holeNumber: 1, to: { lon: 1, lat: 0 } },
  ]
  const edited = withSlot(emptyDraft, 'layout', changes)
  const waiting = withMap(edited, pushMapBatch(edited.map, [{ op: 'holeOrder', order: [2, 1, 3] }]))
  const shown = (course: ReturnType<typeof courseOf>, content = waiting) =>
    applyLayoutChanges(course, content.slots.layout, draftedHoleOrder(content)).holes.map(
      ({ elements }) => elements.map(({ label, kind, lon }) => `${label ?? kind} ${lon}`),
    )
  const before = shown(courseOf('third', 'first', 'second'))
  expect(before).toEqual([['first 0', 'pin 2'], ['third 1'], []])
  const after = withOrderReverted(waiting, [3, 1, 2])
  expect(shown(courseOf('first', 'second', 'third'), after)).toEqual(before)
})

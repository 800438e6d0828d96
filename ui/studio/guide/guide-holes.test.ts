import { expect, test } from 'vitest'
import type { ReadyEditorRecord } from '../../../server/types/directory-course'
import { placementChecks } from './guide-holes'

test('in a new order, the holes are checked under their new numbers', () => {
  const at = (x: number, y: number) => ({ x, y })
  // Each plays to the south, and only the first has a fairway.
  const layouts = [1, 2].map(holeNumber => {
    const x = holeNumber * 100
    return { holeNumber, teeBoxes: [at(x, 0)], aimPoint: null, pins: [at(x, 300)], dropZones: [] }
  })
  const fairway = [
    [90, 100],
    [110, 100],
    [110, 200],
    [90, 200],
  ]
  const fairwaysOf = (order: number[]) =>
    placementChecks({
      doc: { layouts, frame: {} } as unknown as ReadyEditorRecord,
      shapes: undefined,
      golf: { greens: [], fairways: [fairway], tees: [], holes: [] } as never,
      card: [1, 2].map(number => ({ number, par: 4, yardages: 1 })),
      layoutChanges: [{ op: 'holeOrder', order }],
    }).map(check => check.fairway)
  expect(fairwaysOf([1, 2])).toEqual([true, false])
  expect(fairwaysOf([2, 1])).toEqual([false, true])
})

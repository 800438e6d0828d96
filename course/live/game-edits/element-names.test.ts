import { expect, test } from 'vitest'
import type { HoleLayout } from '../../layout/layout-document'
import { elementNames } from './element-names'

const frame = { center: [0, 0], canvasSize: 1000 } as never
const tee = (label: string, x: number) => ({ id: '', type: 'teeBox' as const, label, x, y: 0 })
const hole = (holeNumber: number, ...teeBoxes: HoleLayout['teeBoxes']) =>
  ({ holeNumber, teeBoxes, aimPoint: null, pins: [] }) as unknown as HoleLayout
const move = (seq: number, elementKey: string) => ({ seq, kind: 'moveElement', elementKey })

//  Holes 1 and 2 begin on one tee; hole 3 apart.
const holes = [
  hole(1, tee('Red', 0), tee('White', 5)),
  hole(2, tee('Red', 0)),
  hole(3, tee('Red', 90)),
]

test.each([
  { since: 'nothing has changed', now: holes, called: ['tee-2-Red', 'tee-1-White', 'tee-3-Red'] },
  {
    since: 'a tee was removed, which another one stands on',
    now: [hole(1, tee('Gold', 5)), ...holes.slice(1)],
    called: ['tee-2-Red', 'tee-1-White', 'tee-3-Red'],
  },
  {
    since: 'the holes got another order',
    now: [hole(1, tee('Red', 90)), holes[1]!, hole(3, tee('Red', 0), tee('White', 5))],
    called: ['tee-2-Red', 'tee-3-White', 'tee-1-Red'],
  },
])('what a game calls its tees, when $since', ({ now, called }) => {
  const names = elementNames()
  names.withNamesNow([], holes, [], frame)
  names.pause()
  const edits = [move(1, 'tee-2-Red'), move(2, 'tee-1-White'), move(3, 'tee-3-Red')]
  const keys = (from: typeof edits) =>
    names.withNamesNow(from, now, [], frame).map(({ elementKey }) => elementKey)
  expect(keys(edits)).toEqual(called)
  // The game has been given the new names by now, and later counts from 1 again.
  expect(keys([...edits, move(4, 'tee-3-Red')])).toEqual([...called, 'tee-3-Red'])
  expect(keys([])).toEqual([])
  expect(keys([move(1, 'tee-3-Red')])).toEqual(['tee-3-Red'])
})

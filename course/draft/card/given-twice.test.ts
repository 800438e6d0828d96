import { expect, test } from 'vitest'
import type { HoleLayout, Pin } from '../../layout/layout-document'
import type { DraftChange } from '../changes/draft-change'
import type { CardDraft } from './card-rows'
import { duplicatePinDayMessage, duplicateTeeNameMessage } from './given-twice'

const called = (rowId: string, value: string): [string, CardDraft] => [
  `tees:${rowId}:name`,
  { table: 'tees', rowId, field: 'name', value },
]

// The course has a White tee and, from somebody else, two Red ones.
const stored = { w: 'White', r1: 'Red', r2: 'Red' }

test.each<[string, [string, CardDraft][], string[], string | undefined]>([
  ['nothing', [], [], undefined],
  ['a new tee with a name of its own', [called('new:1', 'Gold')], [], undefined],
  ['another White tee', [called('new:1', ' white')], [], 'white tee'],
  ['a White tee in place of the old one', [called('new:1', 'White')], ['White'], undefined],
  ['a Red tee renamed to White', [called('r1', 'White')], [], 'White tee'],
  ['names that are exchanged', [called('w', 'Gold'), called('new:1', 'White')], [], undefined],
])(
  'of tees that are called alike, a draft with %s tells its own',
  (_, cells, removedTees, told) => {
    const added = cells.flatMap(([, { rowId, value }]) =>
      rowId.startsWith('new:') ? [[rowId, String(value).trim()] as const] : [],
    )
    const teeNames = new Map([...Object.entries(stored), ...added])
    const text = duplicateTeeNameMessage({ editedCells: new Map(cells), removedTees }, teeNames)
    expect(text?.split(':')[0]).toBe(told)
  },
)

const pin = (id: string, pinDay: Pin['pinDay']): Pin => ({ id, type: 'pin', x: 0, y: 0, pinDay })
const hole = (holeNumber: number, ...pins: Pin[]): HoleLayout => ({
  ...{ holeNumber, par: 4, handicapIndex: 1, teeBoxes: [], aimPoint: null },
  pins,
})
const layouts = [hole(1, pin('a', 'friday'), pin('b', 'sunday')), hole(2, pin('c', 'friday'))]

const onFriday = { op: 'layoutRetag', key: 'pin-1-sunday', pinDay: 'friday' } as const
const added: DraftChange = {
  op: 'layoutAdd',
  kind: 'pin',
  holeNumber: 1,
  at: { lon: 0, lat: 0 },
  pinDay: 'friday',
}

test.each<[string, DraftChange[], string | undefined]>([
  ['as it is', [], undefined],
  ['with a second pin for Friday', [added], 'Hole 1'],
  ['with a pin moved to Friday', [onFriday], 'Hole 1'],
  [
    'with another one taken off for it',
    [onFriday, { op: 'layoutRemove', key: 'pin-1-friday' }],
    undefined,
  ],
  [
    'with its days exchanged',
    [onFriday, { ...onFriday, key: 'pin-1-friday', pinDay: 'sunday' }],
    undefined,
  ],
  ['that is to be the second', [onFriday, { op: 'holeOrder', order: [2, 1] }], 'Hole 2'],
])('a hole %s has room for its pins', (_, changes, told) => {
  expect(duplicatePinDayMessage(layouts, changes)?.split(':')[0]).toBe(told)
})

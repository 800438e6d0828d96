import { expect, test } from 'vitest'
import {
  applyRetag,
  type LayoutAdd,
  layoutElementKey,
  mergePinFields,
  resolveRenamedTarget,
} from './layout-ops'

const add = (more: Partial<LayoutAdd>): LayoutAdd => ({
  op: 'layoutAdd',
  holeNumber: 3,
  kind: 'pin',
  at: { lon: 0, lat: 0 },
  ...more,
})

test.each([
  [add({ kind: 'teeBox', label: null }), 'tee-3-White'],
  [add({ kind: 'aimPoint' }), 'aim-3'],
  [add({ pinDay: 'Sunday' }), 'pin-3-Sunday'],
  [add({}), null],
  [add({ kind: 'dropZone', pinDay: 'Sunday' }), null],
  [{ op: 'layoutRemove', key: 'tee-4-Blue' }, 'tee-4-Blue'],
  [{ op: 'look', key: 'sand' }, null],
])('%o has the key %s', (op, key) => {
  expect(layoutElementKey(op)).toBe(key)
})

test('later labels win, but the first state before them is kept', () => {
  const first = { pinDay: 'Friday', target: 'a', from: { target: 'old' } }
  const merged = mergePinFields(first, { target: null, from: { target: 'a' } })
  expect(merged).toEqual({ pinDay: 'Friday', target: null, from: { target: 'old' } })
  const change = { op: 'layoutRetag', key: 'pin-3-Friday', pinDay: 'Friday' } as const
  expect(mergePinFields(undefined, change)).toEqual({ pinDay: 'Friday' })
  expect(applyRetag(add({ pinDay: 'Sunday' }), { pinDay: null, target: 'b' })).toEqual(
    add({ pinDay: 'Sunday', target: 'b' }),
  )
})

test('a target follows its renames, also when they run in a circle', () => {
  const renames = new Map([
    ['a', 'b'],
    ['b', 'c'],
    ['x', 'y'],
    ['y', 'x'],
  ])
  const move = {
    op: 'layoutMove',
    key: 'k',
    kind: 'teeBox',
    holeNumber: 1,
    to: add({}).at,
  } as const
  expect(resolveRenamedTarget({ ...move, retag: { target: 'a' } }, renames).retag.target).toBe('c')
  expect(resolveRenamedTarget(add({ target: 'a' }), renames).target).toBe('c')
  expect(resolveRenamedTarget(add({ target: 'x' }), renames).target).toBe('x')
})

import { expect, test, vi } from 'vitest'
import { createFakeBridge } from './fake-bridge'
import { eventNames, requestNames } from './operations'

test('the table is whole', () => {
  expect([requestNames.length, eventNames.length]).toEqual([97, 13])
})

test('each subscription is removed by its own function only', () => {
  const { bridge, emit } = createFakeBridge()
  const [first, second] = [vi.fn(), vi.fn()]
  const removeFirst = bridge.onSyncProgress(first)
  bridge.onSyncProgress(second)
  bridge.onSyncProgress(second)
  removeFirst()
  const progress = {
    phase: 'done',
    filesDone: 1,
    filesTotal: 1,
    bytesDone: 1,
    bytesTotal: 1,
  } as const
  emit('syncProgress', progress)
  expect(first).not.toHaveBeenCalled()
  expect(second.mock.calls).toEqual([[progress], [progress]])
})

test('taking game edits without a dropped list sends an empty one', async () => {
  const { bridge, calls } = createFakeBridge({ takeGameEdits: () => ({ ok: true }) })
  await bridge.takeGameEdits('course', 3)
  expect(calls[0]?.args).toEqual(['course', 3, []])
})

import { afterEach, expect, test, vi } from 'vitest'
import { nothingKnown } from '../../course/draft/reconcile-draft'
import type { KeptDraft } from './draft-records'
import { killableJournal, stubBrowser } from './killable-pages.fixture'

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('edits that only this machine has outlive a disk that answers late, or not at all', async () => {
  vi.useFakeTimers()
  stubBrowser()
  const open = () => killableJournal('pia', 0)
  const draftOf = (value: string): KeptDraft => ({
    mine: { baseRevision: '7', lists: [[{ op: 'look', field: 'grass', value, from: null }]] },
    known: nothingKnown,
    unnamed: null,
  })
  const first = open()
  void first.write(draftOf('left'), false)
  await minutes(0.1)
  first.end(true)

  // Whatever the disk is asked for takes this long.
  const { request } = navigator.locks
  const answerIn = (count: number) => {
    const late = async (...given: unknown[]) => {
      await new Promise(resolve => setTimeout(resolve, count * 60_000))
      return (request as (...given: unknown[]) => unknown)(...given)
    }
    vi.stubGlobal('navigator', { locks: { request: late } })
  }
  answerIn(5)
  const silent = open()
  const nothing = silent.read().catch(() => 'given up')
  await minutes(3)
  expect(await nothing).toBe('given up')
  await minutes(20)
  answerIn(0)
  void silent.write(draftOf('new'), false)
  await minutes(0.1)
  silent.end(true)

  answerIn(0.3)
  const late = open().read()
  await minutes(2)
  expect(await late).toEqual(expect.arrayContaining([draftOf('left'), draftOf('new')]))
})

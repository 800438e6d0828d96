import { afterEach, expect, test, vi } from 'vitest'
import { nothingKnown } from '../../../course/draft/merge/reconcile-draft'
import type { KeptDraft } from './draft-records'
import { killableJournal, stubBrowser } from './killable-pages.fixture'

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const openJournal = () => killableJournal('pia', 0)
const draftOf = (value: string): KeptDraft => ({
  mine: { baseRevision: '7', lists: [[{ op: 'look', field: 'grass', value, from: null }]] },
  known: nothingKnown,
  unnamed: null,
})

test('what an earlier launcher has left is read as its edits were kept then', async () => {
  stubBrowser()
  const { server, ...known } = nothingKnown
  const earlier = openJournal()
  for (const [left, state] of [
    [{ updatedAt: null, isTakenAway: true }, { state: 'submitted' }],
    [
      { updatedAt: 's', isTakenAway: false },
      { state: 'stored', updatedAt: 's' },
    ],
    [
      { updatedAt: 's', begunAt: 5 },
      { state: 'begun', updatedAt: 's', at: 5 },
    ],
    [
      { updatedAt: 's', begunAt: 5, isThrownAway: true },
      { state: 'thrownAway', updatedAt: 's' },
    ],
  ]) {
    const draft = draftOf('left')
    await earlier.write({ ...draft, known: { ...known, ...left } as never }, false)
    expect(await earlier.read()).toEqual([{ ...draft, known: { ...known, server: state } }])
  }
  const submit = { id: 'late', lists: [], draft: [], text: '', changeset: {}, mapOpposites: [] }
  const late = { ...nothingKnown, submit: { ...submit, isOut: true } } as never
  await earlier.write({ ...draftOf('late'), known: late }, false)
  expect(await earlier.read()).toMatchObject([{ known: { submit: { neverArrived: true } } }])
  await earlier.write(null, true)
  earlier.end(true)
})

test('edits that only this machine has outlive a disk that answers late, or not at all', async () => {
  vi.useFakeTimers()
  stubBrowser()
  const first = openJournal()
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
  const silent = openJournal()
  const nothing = silent.read().catch(() => 'given up')
  await minutes(3)
  expect(await nothing).toBe('given up')
  await minutes(20)
  answerIn(0)
  void silent.write(draftOf('new'), false)
  await minutes(0.1)
  silent.end(true)

  answerIn(0.3)
  const late = openJournal().read()
  await minutes(2)
  expect(await late).toEqual(expect.arrayContaining([draftOf('left'), draftOf('new')]))
})

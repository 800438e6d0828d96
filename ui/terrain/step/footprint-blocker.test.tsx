// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { CourseDraft } from '../../draft/course-draft'
import { detachedDraft } from '../../draft/course-draft'
import { DraftContext, type DraftSource } from '../../draft/use-draft'
import { saveSession } from '../../frame/session'
import { openScreen } from '../../kit/test-screen'
import { canvasChange, movedFootprint } from '../footprint/footprint-plan'
import { unbuiltFootprint } from './terrain-plans'
import { useFootprintBlocker } from './use-footprint-blocker'

/** A draft that holds the terrain's changes and their blocker. */
function terrainDraft() {
  const listeners = new Set<() => void>()
  const state = { blocker: null as string | null }
  let draft: CourseDraft
  // Makes a new draft object for each change and then calls the listeners, so a reader that
  // compares objects sees that something changed.
  const put = (changes: ReturnType<CourseDraft['slot']>) => {
    draft = { ...draft, slot: () => changes }
    for (const listener of listeners) listener()
  }
  draft = {
    ...detachedDraft(() => {}),
    // Keeps just the blocker, which is what the test looks at; leaving it out of the call clears
    // it to null.
    setSlot: (_name, _changes, blocker = null) => {
      state.blocker = blocker
    },
  }
  const source: DraftSource = {
    // Gives the same object until the next `put`, so reading twice without a change yields no
    // difference.
    read: () => draft,
    subscribe: listener => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  return { source, state, put }
}

/**
 * Draws nothing: the hook has to hold the footprint back without any terrain page being open.
 */
function Guide() {
  useFootprintBlocker('links')
  return null
}

test('a footprint that moves on from a built place is held back before anybody looks', async () => {
  // The hook's pause is measured in test time, so the test can stop before or after it without
  // really waiting.
  vi.useFakeTimers()
  saveSession({
    user: { id: 'a', email: '', displayName: '', role: '' },
    tokens: { accessToken: 't' },
  })
  const asked: number[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    // The longitude identifies each request. The base address is there because `URL` cannot parse
    // a relative address alone.
    const lon = Number(new URL(address, 'http://server.test').searchParams.get('centerLon'))
    asked.push(lon)
    // Only 9.01 has a build; other places get null, which is an answer and not a failure.
    return Response.json({ build: lon === 9.01 ? { datasetKey: 'a', files: {} } : null })
  })
  const { source, state, put } = terrainDraft()
  const screen = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <DraftContext value={source}>
        <Guide />
      </DraftContext>
    </QueryClientProvider>,
  )
  const stored = movedFootprint(null, { lat: 49, lon: 9 })
  // Each move is measured from the same stored place at longitude 9, not from the move before.
  const moveTo = (lon: number) =>
    act(async () => put([canvasChange(movedFootprint(stored, { lat: 49, lon }), stored)]))
  // Advances the clock inside `act`, so that answers and the state they change are worked through
  // before the next check.
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

  await moveTo(9.01)
  // The blocker has to stand before any time has passed, or an unbuilt place could be submitted
  // while the question is still open.
  expect(state.blocker).toBe(unbuiltFootprint.web)
  await wait(500)
  // 500 ms cover both the pause and the answer, and the build found at 9.01 lifts the blocker.
  expect(state.blocker).toBeNull()

  await moveTo(9.02)
  expect(state.blocker).toBe(unbuiltFootprint.web)
  // Shorter than the pause, so the move to 9.03 comes before 9.02 is asked for.
  await wait(200)
  await moveTo(9.03)
  await wait(1000)
  expect(state.blocker).toBe(unbuiltFootprint.web)
  // The place in between was left before it was asked for.
  expect(asked).toEqual([9.01, 9.03])

  // On its old place it needs nothing.
  await moveTo(9)
  // No time is advanced after moving back, so the blocker must go without waiting for an answer.
  expect(state.blocker).toBeNull()
  await screen.close()
  vi.useRealTimers()
})

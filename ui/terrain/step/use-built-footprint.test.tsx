// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { unbuiltFootprint } from '../../../course/draft/content/footprint-blocker'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { saveSession } from '../../frame/session'
import { openScreen } from '../../kit/test-screen'
import { canvasChange, movedFootprint } from '../footprint/footprint-plan'
import { useBuiltFootprint } from './use-built-footprint'

function terrainDraft() {
  const { operations, source } = newCourseDraft()
  const state = {
    get blocker() {
      return source.read().blockers[0] ?? null
    },
  }
  const put = (changes: readonly DraftChange[]) => operations.setSlot('terrain', changes)
  return { source, state, put }
}

function Guide() {
  useBuiltFootprint('links')
  return null
}

test('a footprint that moves on from a built place is held back before anybody looks', async () => {
  vi.useFakeTimers()
  saveSession({
    user: { id: 'a', email: '', displayName: '', role: '' },
    tokens: { accessToken: 't' },
  })
  const asked: number[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    const lon = Number(new URL(address, 'http://server.test').searchParams.get('centerLon'))
    asked.push(lon)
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
  const moveTo = (lon: number) =>
    act(async () => put([canvasChange(movedFootprint(stored, { lat: 49, lon }), stored)]))
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

  await moveTo(9.01)
  expect(state.blocker).toBe(unbuiltFootprint.web)
  await wait(500)
  expect(state.blocker).toBeNull()

  await moveTo(9.02)
  expect(state.blocker).toBe(unbuiltFootprint.web)
  await wait(200)
  await moveTo(9.03)
  await wait(1000)
  expect(state.blocker).toBe(unbuiltFootprint.web)
  // The place in between was left before it was asked for.
  expect(asked).toEqual([9.01, 9.03])

  // On its old place it needs nothing.
  await moveTo(9)
  expect(state.blocker).toBeNull()
  await screen.close()
  vi.useRealTimers()
})

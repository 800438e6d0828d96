// @vitest-environment happy-dom

import { zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../../bridge/fake-bridge'
import type { GameApplied, LiveStudioPayload } from '../../../bridge/types/game'
import { type LiveDraft, noStudioParts } from '../../../course/live/live-payload'
import { directoryApi } from '../../frame/api/server'
import { draftSender, forgetWrittenDraft } from './draft-sender'
import { createLinkState } from './link-state'
import { forgetPackageFacts } from './package-facts'

// The quiet time, the polls and the slow writes all run on timers, so the tests move the clock
// themselves.
beforeEach(() => void vi.useFakeTimers())
// What was last written is kept at module level and outlives a sender. Without forgetting it, a
// test would find the files of the one before and skip writes it expects.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  forgetWrittenDraft('c1')
  forgetPackageFacts('c1')
})

const projection = { center: [8.9, 49.1], canvasSizeMeters: 100 }

/**
 * Builds a sender for course `c1` over a fake bridge. The returned `host` plays the game's side:
 * tests set its delay, error and report, and read from it what was written.
 */
function openSender(course: object = { projection }) {
  const host = {
    applied: null as GameApplied | null,
    /** Milliseconds that each file takes. */
    writeMs: 0,
    drawingError: '',
    underWay: 0,
    mostUnderWay: 0,
    layouts: [] as string[],
    studios: [] as LiveStudioPayload[],
  }
  // Counts the writes in progress, so `mostUnderWay` rises above 1 if two of them ever overlap.
  // The stamp is taken after the wait, as the time when the file was finished.
  const written = async () => {
    host.mostUnderWay = Math.max(host.mostUnderWay, ++host.underWay)
    await new Promise(resolve => setTimeout(resolve, host.writeMs))
    host.underWay--
    const stampMs = Date.now()
    return { ok: true as const, livePath: '', stampMs }
  }
  const fake = createFakeBridge({
    // The package is a real zip holding only `metadata.json`, and `course` decides whether it
    // carries a projection.
    fetchBytes: () =>
      zipSync({ 'metadata.json': new TextEncoder().encode(JSON.stringify({ course })) }),
    getGameApplied: () => host.applied,
    writeRuntimeLiveLayout(_id, text) {
      host.layouts.push(text)
      return written()
    },
    // Fails after the layout has been written, which leaves the game with half of a change.
    writeRuntimeLiveSurfaces: async () =>
      host.drawingError ? { ok: false, error: host.drawingError } : written(),
    writeRuntimeLiveStudio(_id, studio) {
      host.studios.push(studio)
      return written()
    },
  })
  vi.stubGlobal('qz', fake.bridge)
  vi.spyOn(directoryApi, 'waitForRuntimePackage').mockImplementation(
    async () => ({ ready: true, downloadUrl: 'https://package' }) as never,
  )
  const draft: LiveDraft = {
    layout: { features: [], layers: [], layouts: [] },
    namesInGame: [],
    layoutChanges: [],
    gameChanges: [],
    rowOf: () => null,
    storedGround: null,
    parts: noStudioParts,
  }
  const state = createLinkState()
  // Without a standing link the sender ignores changes.
  state.patch({ standing: true })
  const sender = draftSender('c1', state, () => draft)
  // Replaces the list of changes rather than adding to it, so there is one pin at a time and its
  // label tells which edit a written layout came from.
  const addPin = (lon: number) => {
    draft.layoutChanges = [
      { op: 'layoutAdd', kind: 'pin', holeNumber: 1, at: { lon, lat: 49.1 }, label: String(lon) },
    ]
    sender.changed()
  }
  // The async form also lets promises settle between timers, which the chain of awaited writes
  // needs.
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return { host, state, sender, draft, addPin, pass }
}

test('edits wait for quiet, and of those made during a slow write the last one counts', async () => {
  const { host, state, addPin, pass, sender } = openSender()
  addPin(1)
  await pass(300)
  addPin(2)
  // The second edit at 300 ms restarts the pause of 400 ms, so at 699 ms nothing has gone out and
  // the next millisecond sends it.
  await pass(399)
  expect(host.layouts).toEqual([])
  host.writeMs = 3000
  await pass(1)
  for (const lon of [3, 4, 5]) {
    addPin(lon)
    await pass(500)
  }
  // Layout and surfaces take 3 seconds each, so the first write lasts 6. Pins 3, 4 and 5 all
  // arrive within it, and only the last is written afterwards.
  await pass(30_000)
  const labels = host.layouts.map(text => JSON.parse(text).course.holeLayouts[0].pins[0].label)
  expect(labels).toEqual(['2', '5'])
  expect(host.mostUnderWay).toBe(1)
  // The game says nothing of it for too long.
  expect(state.get().applied).toBe(null)
  sender.stop()
})

test('the game reports how it takes a change', async () => {
  const { host, state, addPin, pass, sender } = openSender()
  const editedAt = Date.now()
  addPin(1)
  // The write starts at 400 ms, so by now it is done and the first look at the game has found no
  // report.
  await pass(410)
  expect(state.get().applied).toEqual({ state: 'applying' })
  const stampMs = Date.now()
  host.applied = { progress: { stampMs, phase: 'tiles', tilesDone: 1, tilesTotal: 4 } }
  await pass(250)
  expect(state.get().applied).toMatchObject({ progress: { tilesDone: 1, tilesTotal: 4 } })
  // The later `doneMs` counts, measured from the edit and not from the write: 1000 ms.
  host.applied = {
    layout: { stampMs, doneMs: stampMs },
    surfaces: { stampMs, doneMs: editedAt + 1000, tiles: 4 },
  }
  await pass(250)
  expect(state.get().applied).toEqual({ state: 'applied', ms: 1000, tiles: 4 })

  // A stamp far ahead counts as an answer to whichever write comes next.
  host.applied = { layout: { stampMs: 9e15 }, surfaces: { stampMs: 9e15, error: 'No room' } }
  addPin(2)
  await pass(700)
  expect(state.get().applied).toEqual({ state: 'refused', error: 'No room' })
  sender.stop()
})

test('only what is new to the game is written', async () => {
  const { host, state, draft, sender, addPin, pass } = openSender()
  addPin(1)
  await pass(500)
  const { applied } = state.get()
  // The draft is unchanged, so this pass writes nothing and must leave the shown state alone.
  sender.changed()
  await pass(500)
  expect([host.layouts.length, host.studios.length]).toEqual([1, 0])
  draft.parts = { ...noStudioParts, rocks: 'rocks' }
  sender.changed()
  await pass(500)
  expect([host.layouts.length, host.studios.length]).toEqual([1, 1])
  // Studio parts alone give no stamps to follow, so the state of the layout stays as it was.
  expect(state.get().applied).toEqual(applied)
  sender.stop()
})

test('a failed write is told, and undoing its edit takes it from the game, too', async () => {
  const { host, state, sender, draft, addPin, pass } = openSender()
  addPin(1)
  await pass(500)
  draft.parts = { ...noStudioParts, rocks: 'rocks' }
  addPin(2)
  host.drawingError = 'The disk is full'
  await pass(500)
  expect(state.get()).toMatchObject({ error: 'The disk is full', applied: null })
  host.drawingError = ''
  // This restores the draft of the first write. It must still be sent whole, since the failed
  // write already gave the game the rocks and pin 2.
  draft.parts = noStudioParts
  addPin(1)
  await pass(500)
  expect(state.get()).toMatchObject({ error: null, applied: { state: 'applying' } })
  expect(host.studios.map(({ rocks }) => rocks)).toEqual(['rocks', null])
  // The middle layout is the one whose surfaces failed.
  const [first, , last] = host.layouts
  expect([host.layouts.length, last]).toEqual([3, first])
  sender.stop()
})

// The metadata has no projection here, and the sender passes the reason on as its error.
test('a package from before live changes says so', async () => {
  const { state, addPin, pass, sender } = openSender({ holeLayouts: [] })
  addPin(1)
  await pass(500)
  expect(state.get().error).toBe(
    "This course's package was built before live changes; it updates on its next rebuild",
  )
  sender.stop()
})

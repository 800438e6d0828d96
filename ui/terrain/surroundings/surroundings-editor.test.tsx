// @vitest-environment happy-dom
import { act, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { openScreen } from '../../kit/test-screen'
import { type SurroundingsChoice, withSurroundingsChoice } from './surroundings-choice'
import { SurroundingsEditor } from './surroundings-editor'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const stored: FootprintViewState = {
  points: [[9, 49]],
  settings: {},
  playKey: '',
  surroundings: { mode: 'manual', innerMeters: 1200, outerMeters: 5900, horizonMeters: 6000 },
  view: { extentMeters: 5400, horizonSideMeters: 12_000, detail: [], stale: false },
  built: null,
}

const footprint = { center: { lat: 49, lon: 9 }, innerMeters: 1200, outerMeters: 2700 }

/** Applies what is chosen. */
function Page({ choices }: { choices: SurroundingsChoice[] }) {
  const [state, setState] = useState(stored)
  return (
    <SurroundingsEditor
      {...{ state, loading: false, error: null, busy: false, measuring: false }}
      {...{ canMeasure: true, shown: null, autoWaits: null, onRetry: null }}
      onPreview={() => {}}
      onApply={async choice => {
        choices.push(choice)
        const [change] = withSurroundingsChoice(stored, [], choice, footprint)
        if (change?.op !== 'surroundings') return
        const { outerMeters, horizonMeters = null } = change
        const surroundings = { ...stored.surroundings, mode: change.mode, horizonMeters }
        setState({
          ...stored,
          surroundings: { ...surroundings, outerMeters: outerMeters ?? 5900 },
        })
      }}
    />
  )
}

async function openEditor() {
  const choices: SurroundingsChoice[] = []
  const screen = await openScreen(<Page choices={choices} />)
  const named = (name: string) => screen.find(`[aria-label="${name}"]`)
  const typed = async (name: string, text: string) => {
    await screen.focus(named(name))
    await screen.type(named(name), text)
    await act(async () => named(name).blur())
  }
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  return { ...screen, choices, named, typed, wait }
}

test('quick clicks are applied together, and push the horizon before them', async () => {
  const { choices, click, named, wait, close } = await openEditor()
  for (const _ of [1, 2, 3]) {
    await click(named('Bigger surroundings'))
    await wait(500)
  }
  expect(choices).toEqual([])
  await wait(300)
  expect(choices).toEqual([{ outerMeters: 6200, horizonMeters: 7000, auto: undefined }])
  await wait(2000)
  expect(choices).toHaveLength(1)
  await close()
})

test('a click that is still waiting does not undo the choice made after it', async () => {
  const { choices, click, named, typed, wait, close } = await openEditor()
  await click(named('Bigger surroundings'))
  await click(named('Auto surroundings'))
  await click(named('Smaller horizon'))
  await typed('Surroundings in kilometres', '2,5')
  await wait(2000)
  expect(choices).toEqual([
    { auto: 'surroundings' },
    // The horizon that was just given up stays so.
    { outerMeters: 2500, horizonMeters: null },
  ])
  await close()
})

test('a click that is still waiting is applied before an undo', async () => {
  const { choices, click, named, wait, close } = await openEditor()
  await click(named('Bigger surroundings'))
  expect(choices).toEqual([])
  const seen: number[] = []
  const undo = () => void seen.push(choices.length)
  addEventListener('keydown', undo)
  await act(async () => {
    const key = { key: 'z', ctrlKey: true, bubbles: true }
    document.body.dispatchEvent(new KeyboardEvent('keydown', key))
  })
  removeEventListener('keydown', undo)
  await wait(2000)
  expect([seen, choices.length]).toEqual([[1], 1])
  await close()
})

test('a horizon can be given up and had again', async () => {
  const { choices, click, named, typed, wait, close } = await openEditor()
  await click(named('Smaller horizon'))
  expect(named('Horizon in kilometres')).toHaveProperty('value', '')
  await click(named('Bigger horizon'))
  expect(named('Horizon in kilometres')).toHaveProperty('value', '6')
  await wait(1000)
  await typed('Horizon in kilometres', '')
  await typed('Surroundings in kilometres', 'far')
  expect(choices.map(choice => 'horizonMeters' in choice && choice.horizonMeters)).toEqual([
    6000,
    null,
  ])
  await close()
})

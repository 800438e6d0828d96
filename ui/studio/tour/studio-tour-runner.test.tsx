// @vitest-environment happy-dom
import { act } from 'react'
import { BrowserRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openScreen } from '../../kit/test-screen'
import { restoreSidebarsEvent } from '../../map/sidebar-fold'
import { StudioStepFrame } from '../guide/step-frame'
import { StudioTourRunner } from './studio-tour-runner'
import { frameTourStops, mapTourStops, stepTourFor, type TourStop } from './tour-stops'

/** The tour that runs, without the engine that draws it. */
let tour: { stops: readonly TourStop[]; onEnd(): void } | null = null
// Keeps the props the runner hands over, so a test can read the stops and end the tour itself.
// `tour` is touched only when the component renders, not when the mock is set up.
vi.mock('./running-tour', () => ({
  default: (props: NonNullable<typeof tour>) => {
    tour = props
    return null
  },
}))

const restored = vi.fn()
// Storage is emptied between tests but not within one, so several calls of `toursOf` in a test act
// as one player's visits in a row. Adding the same listener again has no effect.
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  tour = null
  addEventListener(restoreSidebarsEvent, restored)
})
afterEach(() => vi.useRealTimers())

const isOfFrame = (selector: string) => frameTourStops.some(({ target }) => target === selector)

/**
 * Shows the runner at a step, lets its timers pass, ends the tour that came up and names the parts
 * that were shown whole. Ending it marks them as seen, so the order of calls within a test counts.
 */
async function toursOf(
  stepId: string,
  { replay = 0, hasTargets = true, hasMap = true, loadsForMs = 0, dialogForMs = 0 } = {},
) {
  const screen = await openScreen(null)
  const loadedAt = Date.now() + loadsForMs
  const dialogClosesAt = Date.now() + dialogForMs
  const present = vi.spyOn(document, 'querySelector')
  present.mockImplementation(selector => {
    const isLoading = Date.now() < loadedAt
    if (selector === '[aria-modal="true"]') {
      return Date.now() < dialogClosesAt ? document.body : null
    }
    // A selector outside the frame's stops counts as one of the map, even at a step without a map,
    // so `hasMap: false` leaves the frame alone.
    const isThere = selector.includes('[data-loading]')
      ? isLoading
      : hasTargets && (isOfFrame(selector) || (hasMap && !isLoading))
    return isThere ? document.body : null
  })
  await screen.show(<StudioTourRunner stepId={stepId} replay={replay} />)
  await act(() => vi.advanceTimersByTimeAsync(Math.max(loadsForMs, dialogForMs)))
  await act(() => vi.dynamicImportSettled())
  // The wait for the dialog is just over here, and the 50 ms for the sidebars are still to come. A
  // tour by now would have started over the dialog.
  if (dialogForMs > 0) expect(tour).toBeNull()
  // Covers the 400 ms for the page to settle and the 50 ms for the sidebars to unfold.
  await act(() => vi.advanceTimersByTimeAsync(450))
  await act(() => vi.dynamicImportSettled())
  present.mockRestore()
  const { stops, onEnd } = tour ?? { stops: [], onEnd: () => {} }
  tour = null
  await act(async () => onEnd())
  await screen.close()
  // `every` is true of an empty list, hence the length. Stops are compared as objects, which works
  // because the runner filters the lists without copying their stops.
  const has = (part: readonly TourStop[]) =>
    part.length > 0 && part.every(one => stops.includes(one))
  return [
    has(frameTourStops) && 'frame',
    has(mapTourStops) && 'map',
    has(stepTourFor(stepId, false)) && stepId,
  ].filter(Boolean)
}

test('each part of the tour starts by itself once; the button plays the step', async () => {
  expect(await toursOf('golf')).toEqual(['frame', 'map', 'golf'])
  expect(await toursOf('roads')).toEqual(['roads'])
  expect(await toursOf('golf')).toEqual([])
  // A replay brings the map's part back although it is seen, but never the frame's, which needs a
  // tour that starts by itself.
  expect(await toursOf('golf', { replay: 1 })).toEqual(['map', 'golf'])
  localStorage.setItem('studio-tour:off', '1')
  expect(await toursOf('club')).toEqual([])
  expect(await toursOf('club', { replay: 1 })).toEqual(['club'])
})

test('a page without anything to point at has its tour another time', async () => {
  restored.mockClear()
  expect(await toursOf('club', { hasTargets: false })).toEqual([])
  expect(restored).toHaveBeenCalled()
  expect(localStorage.length).toBe(0)
})

test('the first tour waits for its step, and shows all of it', async () => {
  expect(await toursOf('golf', { loadsForMs: 3000 })).toEqual(['frame', 'map', 'golf'])
})

test('no tour starts over a dialog, also when it was asked for', async () => {
  expect(await toursOf('club', { dialogForMs: 3000 })).toEqual(['frame', 'club'])
  expect(await toursOf('club', { dialogForMs: 3000, replay: 1 })).toEqual(['club'])
})

test('a map that could not be shown has its tour another time', async () => {
  // The frame's stops are found and marked as seen. The map's and golf's are not found, so both
  // stay unseen for the next visit.
  expect(await toursOf('golf', { hasMap: false })).toEqual(['frame'])
  expect(await toursOf('golf')).toEqual(['map', 'golf'])
})

test('a tour that was asked for at one step does not start at the next', async () => {
  localStorage.setItem('studio-tour:off', '1')
  const nothing = () => {}
  const at = (stepId: string) => (
    <BrowserRouter>
      <StudioStepFrame
        header={null}
        stepId={stepId}
        progress={new Set()}
        reachable={() => true}
        go={nothing}
        finish={nothing}
        card={[]}
        coverage={[]}
        expectedHoles={0}
      >
        <div data-tour="scorecard-holes" />
        <div data-tour="field-clubs-name" />
      </StudioStepFrame>
    </BrowserRouter>
  )
  const screen = await openScreen(at('scorecard'))
  const settle = async () => {
    await act(() => vi.advanceTimersByTimeAsync(450))
    await act(() => vi.dynamicImportSettled())
  }
  await screen.click(screen.button('Tour'))
  await settle()
  // The scorecard has two stops, but only the holes are on this page, so the other is dropped.
  expect(tour?.stops).toHaveLength(1)
  tour = null
  await screen.show(at('club'))
  await settle()
  // The page does hold the club's name field, so a replay carried over from the scorecard would
  // have had something to point at.
  expect(tour).toBeNull()
  // A step without a tour offers none.
  await screen.show(at('landcover'))
  expect(() => screen.button('Tour')).toThrow()
  await screen.close()
})

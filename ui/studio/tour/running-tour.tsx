import { useEffect, useRef } from 'react'
import { type Controls, Joyride, type Step } from 'react-joyride'
import { stackingOrder } from '../../kit/stacking-order'
import { tourSelectNothingEvent, tourSelectShapeEvent } from './select-shape-event'
import type { TourStop } from './tour-stops'
import { TourTooltip } from './tour-tooltip'

const selectMs = 50

/** One that has opened over the tour, whose own words are a dialog, too. */
const dialogAbove = '[aria-modal="true"]:not([data-tour-words])'

/** Where a small window has no room beside the control, the words cover it. */
const keptInWindow: Step['floatingOptions'] = {
  strategy: 'fixed',
  shiftOptions: { crossAxis: true, boundary: 'clippingAncestors' },
}

export const toTourEngineStep = (stop: TourStop): Step => ({
  target: stop.target,
  title: stop.title,
  content: stop.content,
  placement: stop.placement ?? 'auto',
  skipBeacon: true,
  floatingOptions: keptInWindow,
  // The engine scrolls panels past what it points at.
  skipScroll: true,
  before: async () => {
    if (stop.selectsShape !== undefined) {
      dispatchEvent(new Event(stop.selectsShape ? tourSelectShapeEvent : tourSelectNothingEvent))
      await new Promise(resolve => setTimeout(resolve, selectMs))
    }
    const target = document.querySelector(stop.target)
    const isTall = target && target.clientHeight > innerHeight / 2
    target?.scrollIntoView({ block: isTall ? 'start' : 'nearest' })
  },
})

type Props = { stops: readonly TourStop[]; onEnd(): void }

export default function RunningTour({ stops, onEnd }: Props) {
  const controls = useRef<Controls | null>(null)
  useEffect(() => {
    // The engine's own handling of Escape only goes on to the next stop.
    const endByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || document.querySelector(dialogAbove)) return
      event.stopPropagation()
      controls.current?.skip()
    }
    addEventListener('keydown', endByKey, true)
    return () => removeEventListener('keydown', endByKey, true)
  }, [])
  return (
    <Joyride
      run
      continuous
      steps={stops.map(toTourEngineStep)}
      tooltipComponent={TourTooltip}
      options={{
        overlayClickAction: false,
        dismissKeyAction: false,
        targetWaitTimeout: 1500,
        skipBeacon: true,
        spotlightPadding: 6,
        spotlightRadius: 8,
        scrollDuration: 0,
        arrowColor: 'var(--raised)',
        overlayColor: 'var(--backdrop)',
        zIndex: stackingOrder.tour,
      }}
      onEvent={({ type }, tour) => {
        controls.current = tour
        if (type === 'tour:end') onEnd()
      }}
    />
  )
}

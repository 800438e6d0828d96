import { lazy, Suspense, useEffect, useState } from 'react'
import { isBehindDialog } from '../../frame/is-behind-dialog'
import { restoreSidebarsEvent, revealSidebarsEvent } from '../../map/sidebar-fold'
import { areToursOff, isTourSeen, markTourSeen } from './tour-memory'
import { frameTourStops, hasMapTour, mapTourStops, stepTourFor, type TourStop } from './tour-stops'

// Most visits show no tour.
const RunningTour = lazy(() => import('./running-tour'))

/** The page has settled by then, and the folded sidebars have opened after that. */
const settleMs = 400
const revealMs = 50
const loadingMs = 200

/** What is missing yet would be missing from the tour, which is shown once. */
const isStepLoading = () =>
  document.querySelector('[aria-labelledby="studio-step"] [data-loading]') !== null

/** The steps themselves are pointed at by the tour of the frame alone. */
const foldedPanel = '[data-sidebar][data-collapsed]:not([data-sidebar="studio-steps"])'

const hasAnyTarget = (parts: readonly { stops: readonly TourStop[] }[]) =>
  parts.some(({ stops }) => stops.some(({ target }) => document.querySelector(target)))

type Props = {
  stepId: string
  /** Rises each time the player asks for the tour. */
  replay: number
  adding?: boolean
  autoStart?: boolean
}

type Tour = { stops: readonly TourStop[]; seen: readonly string[] }

/** Shows a step's tour the first time it is opened, and whenever it is asked for. */
export function StudioTourRunner({ stepId, replay, adding = false, autoStart = true }: Props) {
  const [tour, setTour] = useState<Tour | null>(null)

  useEffect(() => {
    const startsItself = replay === 0 && autoStart && !areToursOff() && !isTourSeen(stepId)
    if (replay === 0 && !startsItself) return
    const withFrame = startsItself && !isTourSeen('frame')
    const withMap = hasMapTour(stepId) && (replay > 0 || !isTourSeen('map'))
    const parts = [
      { tour: 'frame', stops: withFrame ? frameTourStops : [] },
      { tour: 'map', stops: withMap ? mapTourStops : [] },
      { tour: stepId, stops: stepTourFor(stepId, adding) },
    ]

    const start = () => {
      // Over a dialog it would take the keys from what is typed there.
      if ((startsItself && isStepLoading()) || isBehindDialog()) {
        timer = setTimeout(start, loadingMs)
        return
      }
      // While a step still loads, unfolding its rail would only push the page to and fro.
      if (!withFrame && !hasAnyTarget(parts) && !document.querySelector(foldedPanel)) return
      dispatchEvent(new Event(revealSidebarsEvent))
      timer = setTimeout(() => {
        const found = parts.map(({ tour, stops }) => ({
          tour,
          stops: stops.filter(({ target }) => document.querySelector(target)),
          isEmpty: stops.length === 0,
        }))
        const stops = found.flatMap(part => part.stops)
        // A map that could not be shown has its tour another time.
        const seen = found.filter(
          part => part.stops.length > 0 || (part.isEmpty && part.tour === stepId),
        )
        if (stops.length > 0) setTour({ stops, seen: seen.map(({ tour }) => tour) })
        else dispatchEvent(new Event(restoreSidebarsEvent))
      }, revealMs)
    }
    let timer = setTimeout(start, settleMs)
    return () => {
      clearTimeout(timer)
      setTour(null)
      dispatchEvent(new Event(restoreSidebarsEvent))
    }
  }, [stepId, replay, adding, autoStart])

  if (!tour) return null
  return (
    <Suspense>
      <RunningTour
        key={replay}
        stops={tour.stops}
        onEnd={() => {
          for (const one of tour.seen) markTourSeen(one)
          setTour(null)
          dispatchEvent(new Event(restoreSidebarsEvent))
        }}
      />
    </Suspense>
  )
}

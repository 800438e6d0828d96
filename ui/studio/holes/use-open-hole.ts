import { useEffect, useMemo, useRef, useState } from 'react'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import { createValueStore, useStoreValue } from '../../frame/value-store'
import type { DraftedHoles, ReadLayout } from './use-drafted-holes'

/** The same for as long as one course is worked on: whoever comes back from another step goes on there. */
const openHoleOf = memoizeLatest((_directoryId: string) => createValueStore<number | null>(null))

/** The hole that is worked on: the map and the list each follow where the other opens one. */
export function useOpenHole(directoryId: string, firstHole: number | null) {
  const openHole = openHoleOf(directoryId)
  const chosenHole = useStoreValue(openHole)
  /** How often a hole was selected in the list that lies on the map: the map goes there each time. */
  const [visits, setVisits] = useState(0)
  /** The hole whose card comes into view. */
  const [reveal, setReveal] = useState(chosenHole === null ? null : { holeNumber: chosenHole })
  const open = useMemo(
    () => ({
      fromList(holeNumber: number, isOnMap: boolean) {
        openHole.set(holeNumber)
        if (isOnMap) setVisits(count => count + 1)
      },
      fromMap(holeNumber: number) {
        openHole.set(holeNumber)
        setReveal({ holeNumber })
      },
      /** The same ground, which plays under another number now. */
      renumbered: openHole.set,
    }),
    [openHole],
  )
  return { activeHole: chosenHole ?? firstHole, visits, reveal, open }
}

/** Holes that get their numbers back, as by Undo: the open one stays the same ground, too. */
export function useSameGround(
  { activeHole, open }: Pick<ReturnType<typeof useOpenHole>, 'activeHole' | 'open'>,
  { numbers, shownOrder }: DraftedHoles,
  layout: ReadLayout['layout'],
) {
  const before = useRef({ activeHole, layout, shownOrder })
  useEffect(() => {
    const last = before.current
    before.current = { activeHole, layout, shownOrder }
    if (activeHole === null || last.activeHole !== activeHole || last.layout !== layout) return
    const ground = last.shownOrder[numbers.indexOf(activeHole)]
    const shownNow = numbers[shownOrder.indexOf(ground!)]
    if (shownNow !== undefined && shownNow !== activeHole) open.fromMap(shownNow)
  }, [activeHole, layout, shownOrder, numbers, open])
}

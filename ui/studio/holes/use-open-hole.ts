import { useMemo, useState } from 'react'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import { createValueStore, useStoreValue } from '../../frame/value-store'

/** The same for as long as one course is worked on: whoever comes back from another step goes on there. */
const openHoleOf = memoizeLatest((_directoryId: string) => createValueStore<number | null>(null))

/** The hole that is worked on: the map and the list each follow where the other opens one. */
export function useOpenHole(directoryId: string, firstHole: number | null) {
  const openHole = openHoleOf(directoryId)
  const chosenHole = useStoreValue(openHole)
  /** How often a hole was selected in the list: the map goes there each time. */
  const [visits, setVisits] = useState(0)
  /** The hole whose card comes into view. */
  const [reveal, setReveal] = useState(chosenHole === null ? null : { holeNumber: chosenHole })
  const open = useMemo(
    () => ({
      fromList(holeNumber: number) {
        openHole.set(holeNumber)
        setVisits(count => count + 1)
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

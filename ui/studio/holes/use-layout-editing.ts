import { type PointerEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { Ring } from '../../../course/geometry/point'
import type { LatLon } from '../../../server/types/place'
import { useMarkerDrag } from './marker-drag'
import { placesOf } from './opening-view'
import type { Placing } from './placing'
import { type ReadLayout, useDraftedHoles } from './use-drafted-holes'
import { useHoleEdits } from './use-hole-edits'
import { useOpenHole, useSameGround } from './use-open-hole'

type Options = ReadLayout & { directoryId: string; greens: readonly Ring[] }

export type LayoutEditing = ReturnType<typeof useLayoutEditing>
export type LayoutActions = LayoutEditing['actions']

/** The holes as they are shown, what is selected or about to be placed, and all that can be done there. */
export function useLayoutEditing(options: Options) {
  const { directoryId, layout } = options
  const { drag, dragged } = useMarkerDrag()
  const drafted = useDraftedHoles(options, dragged)
  const edits = useHoleEdits(options, drafted)
  const firstHole = layout.holes[0]?.holeNumber ?? null
  const opened = useOpenHole(directoryId, firstHole)
  const { activeHole, visits, reveal, open } = opened
  useSameGround(opened, drafted, layout)
  const [chosenKey, selectElement] = useState<string | null>(null)
  const [placing, setPlacing] = useState<Placing | null>(null)
  const [cursor, setCursor] = useState<LatLon | null>(null)

  const { holes } = drafted
  const active = holes.find(({ holeNumber }) => holeNumber === activeHole)
  /** Only what the map shows as selected: nothing of another hole, and nothing that was undone. */
  const selectedKey = active?.elements.find(({ key }) => key === chosenKey)?.key ?? null

  const latest = useRef({ placing, activeHole, holes })
  useEffect(() => {
    latest.current = { placing, activeHole, holes }
  })

  const actions = useMemo(
    () => ({
      selectElement,
      /** Also brings the map there. For a new hole it stays where the player is about to place it. */
      selectHole(holeNumber: number) {
        const hole = latest.current.holes.find(one => one.holeNumber === holeNumber)
        open.fromList(holeNumber, hole !== undefined && placesOf(hole).length > 0)
        // It would be put on the hole in view, and belong to the one before.
        if (latest.current.placing?.holeNumber !== holeNumber) setPlacing(null)
      },
      /** Also brings the hole's card into view. */
      revealHole: open.fromMap,
      moveHole(from: number, to: number) {
        const { activeHole, placing } = latest.current
        // Refused, it leaves everything as it was.
        const shownNow = edits.renumber(from, to)
        // What is being worked on stays the same ground.
        if (activeHole !== null) open.renumbered(shownNow(activeHole))
        if (placing) setPlacing({ ...placing, holeNumber: shownNow(placing.holeNumber) })
      },

      /** Asked again for the same, it stops. */
      requestPlacing(next: Placing) {
        const isSame = JSON.stringify(latest.current.placing) === JSON.stringify(next)
        setPlacing(isSame ? null : next)
        setCursor(null)
      },
      stopPlacing: () => setPlacing(null),
      setCursor,
      tap(at: LatLon) {
        const { placing } = latest.current
        if (!placing) return selectElement(null)
        edits.place(placing, at)
        setPlacing(null)
      },

      updateLayoutElement: edits.retag,
      deleteLayoutElement: edits.remove,

      startDrag(element: HoleElement, event: PointerEvent<SVGElement>) {
        // The mark itself is drawn anew when its hole opens.
        event.currentTarget.ownerSVGElement!.setPointerCapture(event.pointerId)
        drag.start(element, event)
      },
      takeHold: drag.takeHold,
      dragTo: drag.move,
      /** One drag is one step to undo. */
      drop() {
        const moved = drag.release()
        if (moved) edits.move(moved)
      },
    }),
    [edits, open, drag],
  )

  return {
    actions,
    holes,
    active,
    activeHole,
    visits,
    selectedKey,
    placing,
    cursor,
    reveal,
    isPractice: layout.isPracticeFacility === true,
  }
}

import { type PointerEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { remembered } from '../../../course/basics/remembered'
import { rememberedOf } from '../../../course/basics/remembered-of'
import {
  foldLayoutOps,
  type HoleElement,
  type LayoutEdits,
  sortedHoleNumbers,
  validHoleOrder,
} from '../../../course/draft/card/hole-edits'
import type { PinFields } from '../../../course/draft/changes/layout-ops'
import { type DraftContent, draftedHoleOrder } from '../../../course/draft/content/draft-content'
import { layoutParts } from '../../../course/draft/undo/edit-notes'
import type { Ring } from '../../../course/geometry/point'
import { pinPositionOnGreen } from '../../../course/layout/holes/green-measures'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import { useWithSubmitted } from '../../draft/use-with-submitted'
import { createValueStore, useStoreValue } from '../../frame/value-store'
import { useUndoOf } from '../use-step-undo'
import { createHoleReader } from './laid-holes'
import { createLayoutEditor, type StoredElement } from './layout-editor'
import { createMarkerDrag, type DraggedElement } from './marker-drag'
import { nextPinDay } from './pin-choices'
import type { Placing } from './placing'
import { moveEntry } from './row-drag'

/** The plain order is that of a draft without one. */
const latestOrder = (before: readonly number[], after: readonly number[]) =>
  after.some((number, place) => number < after[place - 1]!) ? after : before

/** Down, since those of the draft go up. */
let submittedElements = 0

const layoutEditsOf = rememberedOf(
  ({ slots }: DraftContent): LayoutEdits =>
    foldLayoutOps(
      slots.layout.filter(({ op }) => op !== 'holeOrder'),
      () => --submittedElements,
    ),
)

/** The same for as long as one course is worked on: whoever comes back from another step goes on there. */
const openHoleOf = remembered((_directoryId: string) => createValueStore<number | null>(null))

type Options = {
  directoryId: string
  layout: DirectoryHoleLayout
  /** When the layout was read. */
  readAt: number
  projection: LocalProjection
  greens: readonly Ring[]
}

export type LayoutEditing = ReturnType<typeof useLayoutEditing>
export type LayoutActions = LayoutEditing['actions']

/** The holes with the draft's edits, what is selected or about to be placed, and every edit. */
export function useLayoutEditing(options: Options) {
  const { directoryId, layout, readAt, projection, greens } = options
  const source = useDraftSource()
  const { changes, mapHoleOrder } = useDraft(draft => ({
    changes: draft.slot('layout'),
    mapHoleOrder: draft.mapHoleOrder,
  }))
  const stored = useMemo(
    () =>
      new Map(
        layout.holes.flatMap(({ holeNumber, elements }) =>
          elements.map((element): [string, StoredElement] => [
            element.key,
            { element, holeNumber },
          ]),
        ),
      ),
    [layout],
  )
  const storedNow = useRef(stored)
  const editor = useMemo(
    () =>
      createLayoutEditor({
        changes: () => source.read().slot('layout'),
        edit: next => source.read().setSlot('layout', next),
        stored: key => storedNow.current.get(key),
      }),
    [source],
  )

  const openHole = openHoleOf(directoryId)
  const chosenHole = useStoreValue(openHole)
  const [chosenKey, selectElement] = useState<string | null>(null)
  /** How often a hole was selected in the list: the map goes there each time. */
  const [visits, setVisits] = useState(0)
  const [placing, setPlacing] = useState<Placing | null>(null)
  const [cursor, setCursor] = useState<LatLon | null>(null)
  const [reveal, setReveal] = useState(chosenHole === null ? null : { holeNumber: chosenHole })
  /** Goes into the draft once it is let go. */
  const [dragged, setDragged] = useState<DraggedElement | null>(null)
  const [drag] = useState(() => createMarkerDrag(setDragged))

  const numbers = useMemo(() => sortedHoleNumbers(layout.holes), [layout])
  const order = useMemo(() => validHoleOrder(numbers, mapHoleOrder), [numbers, mapHoleOrder])
  const activeHole = chosenHole ?? layout.holes[0]?.holeNumber ?? null

  const readHoles = useMemo(() => createHoleReader(layout.holes, projection), [layout, projection])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the editor reads the draft's changes
  const drafted = useMemo(() => editor.edits(), [editor, changes])
  const edits = useWithSubmitted(drafted, layoutEditsOf, readAt)
  const orderOf = useCallback(
    (content: DraftContent) => validHoleOrder(numbers, draftedHoleOrder(content)),
    [numbers],
  )
  const shownOrder = useWithSubmitted(order, orderOf, readAt, latestOrder)
  const holes = useMemo(() => {
    const move = dragged && { key: dragged.key, ...dragged.at }
    return readHoles(shownOrder, move ? { ...edits, moves: [...edits.moves, move] } : edits)
  }, [readHoles, shownOrder, edits, dragged])
  const active = holes.find(({ holeNumber }) => holeNumber === activeHole)
  /** Only what the map shows as selected: nothing of another hole, and nothing that was undone. */
  const selectedKey = active?.elements.find(({ key }) => key === chosenKey)?.key ?? null

  const latest = useRef({ holes, placing, order, numbers, activeHole })
  useEffect(() => {
    latest.current = { holes, placing, order, numbers, activeHole }
    storedNow.current = stored
  })
  const isPractice = layout.isPracticeFacility === true

  const actions = useMemo(() => {
    const groundOf = (shown: number) => {
      const { numbers, order } = latest.current
      return order[numbers.indexOf(shown)] ?? shown
    }
    const elementOf = (key: string) =>
      latest.current.holes.flatMap(({ elements }) => elements).find(one => one.key === key)
    const placeElement = ({ holeNumber, type: kind, label }: Placing, at: LatLon) => {
      const { holes } = latest.current
      const elements = holes.find(hole => hole.holeNumber === holeNumber)?.elements ?? []
      const ofKind = (kind: HoleElement['kind']) => elements.filter(one => one.kind === kind)
      const [aim] = ofKind('aimPoint')
      const hole = {
        teeBoxes: ofKind('teeBox').map(projection.toMetres),
        aimPoint: aim && projection.toMetres(aim),
      }
      const pin = kind === 'pin' &&
        !isPractice && {
          pinDay: nextPinDay(ofKind('pin')),
          pinPosition: pinPositionOnGreen(projection.toMetres(at), hole, greens),
        }
      editor.add({
        kind,
        holeNumber: groundOf(holeNumber),
        label,
        at: { lon: at.lon, lat: at.lat },
        ...pin,
        keepsKey: kind === 'pin' && isPractice,
      })
      setPlacing(null)
    }
    return {
      selectElement,
      /** Also brings the map there. */
      selectHole(holeNumber: number) {
        openHole.set(holeNumber)
        setVisits(count => count + 1)
        // It would be put on the hole in view, and belong to the one before.
        if (latest.current.placing?.holeNumber !== holeNumber) setPlacing(null)
      },
      /** Also brings the hole's card into view. */
      revealHole(holeNumber: number) {
        openHole.set(holeNumber)
        setReveal({ holeNumber })
      },
      /** Asked again for the same, it stops. */
      requestPlacing(next: Placing) {
        const isSame = JSON.stringify(latest.current.placing) === JSON.stringify(next)
        setPlacing(isSame ? null : next)
        setCursor(null)
      },
      stopPlacing: () => setPlacing(null),
      setCursor,

      takeHold: drag.takeHold,
      tap(at: LatLon) {
        const { placing } = latest.current
        if (placing) placeElement(placing, at)
        else selectElement(null)
      },

      updateLayoutElement(key: string, fields: PinFields) {
        const element = elementOf(key)
        const isNew = Object.entries(fields).some(
          ([field, value]) => (element?.[field as keyof PinFields] ?? null) !== value,
        )
        if (isNew) editor.retag(key, fields)
      },

      deleteLayoutElement(key: string) {
        const playedFrom = latest.current.holes
          .flatMap(({ elements }) => elements)
          .filter(({ kind, target }) => kind === 'teeBox' && target === key)
          .map(tee => tee.key)
        editor.remove(key, playedFrom)
      },

      startDrag(element: HoleElement, event: PointerEvent<SVGElement>) {
        // The mark itself is drawn anew when its hole opens.
        event.currentTarget.ownerSVGElement!.setPointerCapture(event.pointerId)
        drag.start(element, event)
      },
      dragTo: drag.move,
      /** One drag is one step to undo. */
      drop() {
        const moved = drag.release()
        if (moved) editor.move(moved.key, moved.at)
      },

      moveHole(from: number, to: number) {
        const { order, numbers, activeHole, placing } = latest.current
        const next = moveEntry(order, from, to)
        // What is being worked on stays the same ground.
        const shownNow = (shown: number) => numbers[next.indexOf(groundOf(shown))] ?? shown
        // Refused, it leaves everything as it was.
        source.read().setHoleOrder(next)
        if (activeHole !== null) openHole.set(shownNow(activeHole))
        if (placing) setPlacing({ ...placing, holeNumber: shownNow(placing.holeNumber) })
      },
    }
  }, [source, editor, openHole, drag, projection, greens, isPractice])

  useEffect(() => {
    // The end of a drag under way would undo an undo by key.
    const release = ({ ctrlKey, metaKey }: KeyboardEvent) => {
      if (ctrlKey || metaKey) drag.release()
    }
    addEventListener('keydown', release, true)
    return () => removeEventListener('keydown', release, true)
  }, [drag])

  return {
    actions,
    ...useUndoOf(layoutParts),
    holes,
    activeHole,
    visits,
    selectedKey,
    placing,
    cursor,
    reveal,
    isPractice,
  }
}

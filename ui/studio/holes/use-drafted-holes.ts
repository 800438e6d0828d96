import { useCallback, useEffect, useMemo, useRef } from 'react'
import { memoizePerRecord } from '../../../course/basics/memoize-per-record'
import {
  foldLayoutOps,
  type LayoutEdits,
  sortedHoleNumbers,
  validHoleOrder,
} from '../../../course/draft/card/hole-edits'
import { type DraftContent, draftedHoleOrder } from '../../../course/draft/content/draft-content'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import { useWithSubmitted } from '../../draft/use-with-submitted'
import { createHoleReader, withCardEdits } from './laid-holes'
import { createLayoutEditor, type StoredElement } from './layout-editor'
import type { DraggedElement } from './marker-drag'

/** The plain order is that of a draft without one. */
const latestOrder = (before: readonly number[], after: readonly number[]) =>
  after.some((number, place) => number < after[place - 1]!) ? after : before

/** Down, since those of the draft go up. */
let submittedElements = 0

const layoutEditsOf = memoizePerRecord(
  ({ slots }: DraftContent): LayoutEdits =>
    foldLayoutOps(
      slots.layout.filter(({ op }) => op !== 'holeOrder'),
      () => --submittedElements,
    ),
)

const cellsOf = ({ editedCells }: DraftContent) => editedCells

export type ReadLayout = {
  layout: DirectoryHoleLayout
  /** When the layout was read. */
  readAt: number
  projection: LocalProjection
}

export type DraftedHoles = ReturnType<typeof useDraftedHoles>

/** The holes with the draft's edits and what is dragged, and the editor of that draft. */
export function useDraftedHoles(read: ReadLayout, dragged: DraggedElement | null) {
  const { layout, readAt, projection } = read
  const { changes, mapHoleOrder, editedCells, rowLabels } = useDraft(draft => ({
    changes: draft.slot('layout'),
    mapHoleOrder: draft.mapHoleOrder,
    editedCells: draft.editedCells,
    rowLabels: draft.rowLabels,
  }))
  const editor = useLayoutEditor(layout)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the editor reads the draft's changes
  const drafted = useMemo(() => editor.edits(), [editor, changes])
  const edits = useWithSubmitted(drafted, layoutEditsOf, readAt)

  const numbers = useMemo(() => sortedHoleNumbers(layout.holes), [layout])
  const order = useMemo(() => validHoleOrder(numbers, mapHoleOrder), [numbers, mapHoleOrder])
  const orderOf = useCallback(
    (content: DraftContent) => validHoleOrder(numbers, draftedHoleOrder(content)),
    [numbers],
  )
  const shownOrder = useWithSubmitted(order, orderOf, readAt, latestOrder)

  const cells = useWithSubmitted(editedCells, cellsOf, readAt)
  const carded = useMemo(
    () => withCardEdits(layout.holes, cells, rowLabels),
    [layout, cells, rowLabels],
  )
  const readHoles = useMemo(() => createHoleReader(carded, projection), [carded, projection])
  const holes = useMemo(() => {
    const move = dragged && { key: dragged.key, ...dragged.at }
    return readHoles(shownOrder, move ? { ...edits, moves: [...edits.moves, move] } : edits)
  }, [readHoles, shownOrder, edits, dragged])
  return { holes, numbers, order, shownOrder, editor }
}

function useLayoutEditor(layout: DirectoryHoleLayout) {
  const source = useDraftSource()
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
  useEffect(() => {
    storedNow.current = stored
  })
  return useMemo(
    () =>
      createLayoutEditor({
        changes: () => source.read().slot('layout'),
        edit: next => source.read().setSlot('layout', next),
        stored: key => storedNow.current.get(key),
      }),
    [source],
  )
}

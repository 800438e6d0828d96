import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Frame } from '../../../course/geometry/frame'
import type { MetreOffset, TerrainCanvas } from '../../../server/types/terrain-canvas'
import { useDraft } from '../../draft/use-draft'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import type { ImageryOverlay } from '../../map/canvas-assets'
import { movedReferenceImages } from '../../map/reference-images'
import { isSameOffset, movedOffset, overlayChanges } from './align-changes'
import type { ShapeLayerId } from './align-looks'
import { areAt, movedPlaces, type Placed, placesOf, placesToRestore } from './picture-places'
import type { AlignPictures } from './use-align-pictures'
import type { ShapeOffsets } from './use-shape-offsets'

type Move =
  | { kind: 'pictures'; from: Placed; to: Placed }
  | { kind: ShapeLayerId; from: MetreOffset; to: MetreOffset }

const nothing = () => {}
/** The draft keeps whole centimetres. */
const draftedToM = 0.01

/**
 * Brings what is dragged on the map into the draft, and keeps the moves since the step was opened, to
 * take back. The draft's own notes can't do it: moves of a player's pictures are edits of the map, whose
 * latest is always undone first, and that may be a picture added or removed since. Here the move alone
 * goes back, as a new edit.
 */
export function useAlignMoves(
  frame: Frame,
  canvas: TerrainCanvas,
  editor: RefObject<SplineEditorHandle | null>,
  { images, imagery, shown, changeImages }: AlignPictures,
  offsets: ShapeOffsets,
) {
  const setOverlayOffset = useDraft(draft => draft.setOverlayOffset)
  const [moves, setMoves] = useState<readonly Move[]>([])
  const push = (move: Move) => setMoves(before => [...before, move])

  const placed = useRef<Placed>(placesOf(imagery, frame.canvasSize))
  const isRestoring = useRef(false)
  const onOverlaysChange = (overlays: ImageryOverlay[]) => {
    const before = placed.current
    placed.current = placesOf(overlays, frame.canvasSize)
    const moved = movedReferenceImages(frame, images, overlays)
    // Pictures of players also report what the draft has just changed about them.
    const ids = [
      ...imagery.map(({ id }) => id),
      ...moved.map(({ unitId }) => `reference-${unitId}`),
    ]
    const [from, to] = movedPlaces(before, placed.current, ids)
    if (from.length === 0) return
    if (isRestoring.current) isRestoring.current = false
    else push({ kind: 'pictures', from, to })
    for (const [overlay, change] of overlayChanges(frame, canvas, overlays)) {
      setOverlayOffset(overlay, change)
    }
    changeImages(new Map(moved.map(({ unitId, image: { center } }) => [unitId, { center }])))
  }
  const restore = useCallback(
    (places: Placed, toleranceM?: number) => {
      const elsewhere = placesToRestore(places, placed.current, toleranceM)
      if (elsewhere.length === 0 || !editor.current) return
      isRestoring.current = true
      editor.current.restoreOverlays(elsewhere)
    },
    [editor],
  )
  // A picture whose move is taken out of the draft's list goes back on the map, too.
  useEffect(() => {
    const places = placesOf(imagery, frame.canvasSize)
    if (editor.current) restore(places, draftedToM)
    else placed.current = places
  }, [editor, imagery, frame, restore])

  const moveShapes = (kind: ShapeLayerId, drag: MetreOffset) => {
    const from = offsets.now[kind]
    const to = movedOffset(from, drag)
    push({ kind, from, to })
    offsets.move(kind, to)
  }

  const places = placesOf(shown, frame.canvasSize)
  /** Not one that was taken out of the draft's list, nor of a picture that was removed since. */
  const lastMove = moves.findLast(({ kind, to }) =>
    kind === 'pictures' ? areAt(to, places, draftedToM) : isSameOffset(to, offsets.now[kind]),
  )
  const undo = () => {
    if (!lastMove) return
    setMoves(moves.slice(0, moves.indexOf(lastMove)))
    if (lastMove.kind === 'pictures') restore(lastMove.from)
    else offsets.move(lastMove.kind, lastMove.from)
  }
  const latestUndo = useRef(undo)
  useEffect(() => {
    latestUndo.current = undo
  })
  const canUndo = lastMove !== undefined
  const history = useMemo(
    () => ({
      undo: () => latestUndo.current(),
      redo: nothing,
      canUndo,
      canRedo: false,
      undoWhat: 'the last move',
    }),
    [canUndo],
  )
  return { history, moveShapes, onOverlaysChange }
}

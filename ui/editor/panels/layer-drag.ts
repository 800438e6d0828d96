/** Dragging the rows of the layers panel: layers among each other, shapes anywhere. */
import { type DragEvent, useMemo, useState } from 'react'
import type { EditorAction } from '../editor-state'

/**
 * Carries a held layer or group of shapes from the row where the drag starts to the row where it
 * is dropped, and dispatches the move. `start` notes what is held in a variable shared by the
 * handlers; the handlers for dragging over a row read it to decide whether that row may take the
 * drop, and mark the row in `hover`. A drop or the end of the drag clears both.
 */
export type RowDrag =
  | { kind: 'layer'; layerId: string; index: number }
  | { kind: 'feature'; featureId: string; featureIds: readonly string[] }

/** The layer's place among the layers, or the shape's in its layer. */
export interface RowPlace {
  layerId: string
  index: number
}

const edge = 40

/** Scrolls a list while something is held near its top or bottom. */
export function scrollNearEdge({ currentTarget, clientY }: DragEvent<HTMLElement>) {
  const { top, bottom } = currentTarget.getBoundingClientRect()
  // The nearer the edge, the faster: 30 pixels away gives 4 a step, 0 gives 16, and 38 would give
  // 0.8 but is raised to 2.
  const speed = (distance: number) => Math.max(2, (edge - distance) * 0.4)
  if (clientY - top < edge) currentTarget.scrollTop -= speed(clientY - top)
  else if (bottom - clientY < edge) currentTarget.scrollTop += speed(bottom - clientY)
}

/** What is held, and the row under it. */
type Hover = { held: RowDrag['kind']; layer: string | null; shape: RowPlace | null }

/** The handlers stay the same, so that rows need not be drawn again for them. */
export function useLayerDrag(
  dispatch: (action: EditorAction) => void,
  unfold: (id: string) => void,
) {
  const [hover, setHover] = useState<Hover | null>(null)
  // What is held lives in this closure, so it lasts only while `dispatch` and `unfold` stay the
  // same functions.
  const handlers = useMemo(() => {
    let drag: RowDrag | null = null
    // Empties the record before the move is dispatched, so the end event that follows a drop finds
    // nothing left to do.
    const release = () => {
      const held = drag
      drag = null
      setHover(null)
      return held
    }
    const show = (event: DragEvent, next: Hover) => {
      // The browser refuses a drop on a row that does not cancel this event.
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      // The event repeats while the pointer rests; handing back the old object spares a redraw.
      setHover(before => {
        const isSame =
          before?.layer === next.layer &&
          before.shape?.layerId === next.shape?.layerId &&
          before.shape?.index === next.shape?.index
        return isSame ? before : next
      })
    }
    const moveShapes = (featureIds: readonly string[], layerId: string, targetIndex: number) =>
      dispatch({
        type: 'MOVE_FEATURES_TO_POSITION',
        featureIds,
        targetLayerId: layerId,
        targetIndex,
      })
    return {
      start(event: DragEvent<HTMLElement>, record: RowDrag) {
        event.stopPropagation()
        drag = record
        event.dataTransfer.setData('text/plain', JSON.stringify(record))
        event.dataTransfer.effectAllowed = 'move'
        const row = event.currentTarget
        // The browser takes its picture of the row first.
        requestAnimationFrame(() => {
          row.style.opacity = '0.5'
        })
      },
      end(event: DragEvent<HTMLElement>) {
        const row = event.currentTarget
        // Waits a frame as `start` does, so the fading cannot come after its undoing.
        requestAnimationFrame(() => {
          row.style.opacity = ''
        })
        release()
      },
      overLayer(event: DragEvent<HTMLElement>, layerId: string) {
        // A layer is no target for itself.
        if (!drag || (drag.kind === 'layer' && drag.layerId === layerId)) return
        show(event, { held: drag.kind, layer: layerId, shape: null })
      },
      leaveLayer({ relatedTarget, currentTarget }: DragEvent<HTMLElement>) {
        // Leaving also fires on the way to a child, where the mark has to stay.
        const isInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget)
        if (!isInside) setHover(null)
      },
      dropOnLayer(event: DragEvent<HTMLElement>, { layerId, index }: RowPlace, shapeCount: number) {
        event.preventDefault()
        const held = release()
        if (held?.kind === 'layer' && held.index !== index) {
          dispatch({ type: 'REORDER_LAYERS', fromIndex: held.index, toIndex: index })
        }
        if (held?.kind !== 'feature') return
        // The count is the index past the last shape, which is the top of the list as shown.
        moveShapes(held.featureIds, layerId, shapeCount)
        unfold(layerId)
      },
      overShape(event: DragEvent<HTMLElement>, shape: RowPlace) {
        // Otherwise the layer around the row would mark itself instead.
        event.stopPropagation()
        if (drag?.kind === 'feature') show(event, { held: drag.kind, layer: null, shape })
      },
      dropOnShape(event: DragEvent<HTMLElement>, { layerId, index }: RowPlace) {
        event.preventDefault()
        event.stopPropagation()
        const held = release()
        if (held?.kind === 'feature') moveShapes(held.featureIds, layerId, index)
      },
    }
  }, [dispatch, unfold])
  return { hover, handlers }
}

export type RowDragHandlers = ReturnType<typeof useLayerDrag>['handlers']

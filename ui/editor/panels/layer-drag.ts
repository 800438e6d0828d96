/** Dragging the rows of the layers panel: layers among each other, shapes anywhere. */
import { type DragEvent, useRef, useState } from 'react'
import type { EditorAction } from '../editor-state'

export type RowDrag =
  | { kind: 'layer'; layerId: string; index: number }
  | {
      kind: 'feature'
      featureId: string
      featureIds: readonly string[]
      layerId: string
      index: number
    }

/** The layer's place among the layers, or the shape's in its layer. */
export interface RowPlace {
  layerId: string
  index: number
}

const edge = 40

/** Scrolls a list while something is held near its top or bottom. */
export function scrollNearEdge({ currentTarget, clientY }: DragEvent<HTMLElement>) {
  const { top, bottom } = currentTarget.getBoundingClientRect()
  const speed = (distance: number) => Math.max(2, (edge - distance) * 0.4)
  if (clientY - top < edge) currentTarget.scrollTop -= speed(clientY - top)
  else if (bottom - clientY < edge) currentTarget.scrollTop += speed(bottom - clientY)
}

type Over = { layer: string | null; shape: RowPlace | null }
const nowhere: Over = { layer: null, shape: null }

export function useLayerDrag(
  dispatch: (action: EditorAction) => void,
  unfold: (id: string) => void,
) {
  const drag = useRef<RowDrag | null>(null)
  const [over, setOver] = useState<Over>(nowhere)

  const end = () => {
    drag.current = null
    setOver(nowhere)
  }
  const hover = (event: DragEvent, place: Over) => {
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    if (place.layer === over.layer && place.shape?.index === over.shape?.index) {
      if (place.shape?.layerId === over.shape?.layerId) return
    }
    setOver(place)
  }

  return {
    over,
    /** Whether shapes, not a layer, are held over the layer. */
    takesShapes: (layerId: string) => over.layer === layerId && drag.current?.kind === 'feature',
    row: (record: RowDrag) => ({
      draggable: true,
      onDragStart(event: DragEvent<HTMLElement>) {
        event.stopPropagation()
        drag.current = record
        event.dataTransfer.setData('text/plain', JSON.stringify(record))
        event.dataTransfer.effectAllowed = 'move'
        const row = event.currentTarget
        // The browser takes its picture of the row first.
        requestAnimationFrame(() => {
          row.style.opacity = '0.5'
        })
      },
      onDragEnd(event: DragEvent<HTMLElement>) {
        const row = event.currentTarget
        requestAnimationFrame(() => {
          row.style.opacity = ''
        })
        end()
      },
    }),
    layerTarget: ({ layerId, index }: RowPlace, shapeCount: number) => ({
      onDragOver(event: DragEvent<HTMLElement>) {
        const held = drag.current
        if (!held || (held.kind === 'layer' && held.layerId === layerId)) return
        hover(event, { layer: layerId, shape: null })
      },
      onDragLeave(event: DragEvent<HTMLElement>) {
        const { relatedTarget, currentTarget } = event
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) {
          setOver(nowhere)
        }
      },
      onDrop(event: DragEvent<HTMLElement>) {
        event.preventDefault()
        const held = drag.current
        end()
        if (held?.kind === 'layer' && held.index !== index) {
          dispatch({ type: 'REORDER_LAYERS', fromIndex: held.index, toIndex: index })
        }
        if (held?.kind !== 'feature') return
        dispatch({
          type: 'MOVE_FEATURES_TO_POSITION',
          featureIds: held.featureIds,
          targetLayerId: layerId,
          targetIndex: shapeCount,
        })
        unfold(layerId)
      },
    }),
    shapeTarget: (place: RowPlace) => ({
      onDragOver(event: DragEvent<HTMLElement>) {
        event.stopPropagation()
        if (drag.current?.kind === 'feature') hover(event, { layer: null, shape: place })
      },
      onDrop(event: DragEvent<HTMLElement>) {
        event.preventDefault()
        event.stopPropagation()
        const held = drag.current
        end()
        if (held?.kind !== 'feature') return
        dispatch({
          type: 'MOVE_FEATURES_TO_POSITION',
          featureIds: held.featureIds,
          targetLayerId: place.layerId,
          targetIndex: place.index,
        })
      },
    }),
  }
}

import { useState } from 'react'
import { useSameRecord } from '../../frame/use-same-record'
import type { ClipMedia } from './shot-clips'
import { parseSwingDrawing, parseSwingTrack } from './swing-files'
import { useClipFile } from './use-clip-file'

export type SwingMarks = ReturnType<typeof useSwingMarks>

/** What can be drawn over a swing. Its drawing says which of it is shown, until the player chooses. */
export function useSwingMarks({ loadTrack, loadDrawing }: ClipMedia) {
  const trackFile = useClipFile(loadTrack, parseSwingTrack)
  const drawingFile = useClipFile(loadDrawing, parseSwingDrawing)
  const drawingState = drawingFile.state
  const track = trackFile.state === 'ready' ? trackFile.value : null
  const drawing = drawingFile.state === 'ready' ? drawingFile.value : null
  const [chosen, choose] = useState<{ tracking?: boolean; plane?: boolean; shapes?: boolean }>({})
  const shown = useSameRecord({
    tracking: chosen.tracking ?? true,
    plane: drawingState !== 'loading' && (chosen.plane ?? drawing?.planeShown ?? true),
    shapes: chosen.shapes ?? drawing?.shapesShown ?? true,
  })
  const toggle = (mark: keyof typeof shown) => choose({ ...chosen, [mark]: !shown[mark] })
  return { track, trackState: trackFile.state, drawing, drawingState, shown, toggle }
}

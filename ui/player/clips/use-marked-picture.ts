import { type RefObject, useCallback, useEffect } from 'react'
import { drawSwingPlanes, drawSwingShapes, drawSwingTracking, pictureIn } from './draw-swing'
import { trackFrameAt } from './swing-files'
import type { SwingMarks } from './use-swing-marks'

/** Draws a swing's marks over its film. Returns how to do so again for the next picture. */
export function useMarkedPicture(
  video: RefObject<HTMLVideoElement | null>,
  canvas: RefObject<HTMLCanvasElement | null>,
  { track, drawing, shown }: SwingMarks,
) {
  const redraw = useCallback(() => {
    const film = video.current
    const context = canvas.current && clearedContext(canvas.current)
    if (!film || !context) return
    const { clientWidth, clientHeight } = context.canvas
    const frame =
      film.videoWidth > 0
        ? ([film.videoWidth, film.videoHeight] as const)
        : (track?.frameSize ?? ([0, 0] as const))
    const picture = pictureIn([clientWidth, clientHeight], frame)
    if (!picture) return
    if (track && shown.plane) drawSwingPlanes(context, track, picture)
    if (track && shown.tracking) {
      drawSwingTracking(context, track, trackFrameAt(track, film.currentTime), picture)
    }
    if (drawing && shown.shapes) drawSwingShapes(context, drawing.shapes, picture, frame[1])
  }, [video, canvas, track, drawing, shown])

  useEffect(() => {
    redraw()
    const sizes = new ResizeObserver(redraw)
    if (canvas.current) sizes.observe(canvas.current)
    return () => sizes.disconnect()
  }, [canvas, redraw])

  return redraw
}

/** Ready to be drawn on in the pixels of the page, sharp on any screen. */
function clearedContext(canvas: HTMLCanvasElement): CanvasRenderingContext2D | null {
  const context = canvas.getContext('2d')
  if (!context) return null
  const density = window.devicePixelRatio || 1
  const width = Math.round(canvas.clientWidth * density)
  const height = Math.round(canvas.clientHeight * density)
  // Setting a size, even the same one, throws the canvas away.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  context.setTransform(density, 0, 0, density, 0, 0)
  context.clearRect(0, 0, canvas.clientWidth, canvas.clientHeight)
  return context
}

import { memo, useEffect, useLayoutEffect, useRef } from 'react'
import { CoursePainter, type PainterInput } from './course-painter'

/** The editor's picture of the course, on one canvas. It redraws only what an input changed. */
export const CanvasShapeRenderer = memo(function CanvasShapeRenderer({
  className,
  ...input
}: PainterInput & { className?: string }) {
  const { viewportStore, shapesShift } = input
  const element = useRef<HTMLCanvasElement>(null)
  const painter = useRef<CoursePainter>(null)

  useLayoutEffect(() => painter.current?.show(input))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the painter hears of later inputs above
  useEffect(() => {
    const canvas = element.current!
    const made = new CoursePainter(canvas, input)
    painter.current = made
    made.ask()
    const observer = new ResizeObserver(() => made.ask())
    observer.observe(canvas)
    return () => {
      observer.disconnect()
      made.end()
      painter.current = null
    }
  }, [])
  useEffect(() => viewportStore.subscribe(() => painter.current?.ask()), [viewportStore])
  useEffect(() => shapesShift?.subscribe(() => painter.current?.ask()), [shapesShift])

  return <canvas ref={element} className={className} />
})

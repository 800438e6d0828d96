import {
  type CSSProperties,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { edgeScroll, indexDuringDrag, landingIndex, type RowDrag, rowOffset } from './row-drag'

export type DragGrip = {
  onPointerDown(event: PointerEvent<HTMLElement>): void
  onPointerMove(event: PointerEvent<HTMLElement>): void
  onPointerUp(event: PointerEvent<HTMLElement>): void
  onPointerCancel(): void
  onLostPointerCapture(): void
}

/** A list whose rows are dragged to other places by a handle. */
export function useHoleDragList(
  count: number,
  onDrop: (from: number, to: number) => void,
  disabled = false,
) {
  const list = useRef<HTMLDivElement>(null)
  const [drag, setDrag] = useState<RowDrag | null>(null)
  const latest = useRef<RowDrag | null>(null)
  const pointerX = useRef(0)
  const put = (next: RowDrag | null) => {
    latest.current = next
    setDrag(next)
  }
  const stop = () => latest.current && put(null)

  const follow = (y: number) => {
    const { current } = latest
    const box = list.current?.getBoundingClientRect()
    if (current && box) put({ ...current, y, to: landingIndex(pointerX.current, y, box, current) })
  }
  const latestFollow = useRef(follow)
  useEffect(() => {
    latestFollow.current = follow
  })

  const isDragging = drag !== null
  useLayoutEffect(() => {
    if (!isDragging || !list.current) return
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      latest.current = null
      setDrag(null)
    }
    const scroller = scrollBoxOf(list.current)
    let frame = 0
    const scroll = () => {
      frame = requestAnimationFrame(scroll)
      if (!scroller || !latest.current) return
      const { top, bottom } = scroller.getBoundingClientRect()
      const { y } = latest.current
      const before = scroller.scrollTop
      scroller.scrollTop += edgeScroll(y, Math.max(top, 0), Math.min(bottom, innerHeight))
      if (scroller.scrollTop !== before) latestFollow.current(y)
    }
    frame = requestAnimationFrame(scroll)
    addEventListener('keydown', onKey)
    return () => {
      cancelAnimationFrame(frame)
      removeEventListener('keydown', onKey)
    }
  }, [isDragging])

  const isMine = ({ pointerId }: PointerEvent) => latest.current?.pointerId === pointerId
  const grip = (index: number): DragGrip => ({
    onPointerDown(event) {
      const { button, pointerType, pointerId, clientX, clientY, currentTarget } = event
      if (pointerType === 'mouse' && button !== 0) return
      if (disabled || latest.current || count < 2 || !list.current) return
      event.preventDefault()
      event.stopPropagation()
      currentTarget.setPointerCapture(pointerId)
      pointerX.current = clientX
      put({
        from: index,
        to: index,
        pointerId,
        y: clientY,
        ...measured(list.current, index, clientY),
      })
    },
    onPointerMove(event) {
      if (!isMine(event)) return
      pointerX.current = event.clientX
      follow(event.clientY)
    },
    onPointerUp(event) {
      if (!isMine(event)) return
      pointerX.current = event.clientX
      follow(event.clientY)
      const { from, to } = latest.current!
      put(null)
      if (to !== null && to !== from) onDrop(from, to)
    },
    onPointerCancel: stop,
    onLostPointerCapture: stop,
  })

  const row = (index: number) => {
    const place = indexDuringDrag(index, drag)
    const lifted = drag?.from === index
    const offset = drag ? rowOffset(index, drag, topOf(list)) : 0
    const style: CSSProperties = offset === 0 ? {} : { transform: `translateY(${offset}px)` }
    return {
      place,
      lifted,
      style,
      attributes: {
        'data-row-index': index,
        'data-place': place,
        ...(lifted && { 'data-dragging': '' }),
      },
    }
  }
  return { list, drag, grip, row }
}

const topOf = ({ current }: RefObject<HTMLElement | null>) =>
  current?.getBoundingClientRect().top ?? 0

function measured(list: HTMLElement, index: number, y: number) {
  const listTop = topOf({ current: list })
  const boxes = [...list.querySelectorAll<HTMLElement>('[data-row-index]')].map(row =>
    row.getBoundingClientRect(),
  )
  const [first, second] = boxes
  return {
    grab: y - boxes[index]!.top,
    tops: boxes.map(({ top }) => top - listTop),
    heights: boxes.map(({ height }) => height),
    gap: first && second ? Math.max(0, second.top - first.bottom) : 0,
  }
}

function scrollBoxOf(list: HTMLElement): HTMLElement | null {
  for (let box = list.parentElement; box; box = box.parentElement) {
    const { overflowY } = getComputedStyle(box)
    const scrolls = overflowY === 'auto' || overflowY === 'scroll'
    if (scrolls && box.scrollHeight > box.clientHeight) return box
  }
  return null
}

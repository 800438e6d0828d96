import {
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Point } from '../../../course/geometry/point'
import { edgeScroll, indexDuringDrag, landingIndex, type RowDrag, rowOffset } from './row-drag'

export type DragGrip = {
  onPointerDown(event: PointerEvent<HTMLElement>): void
  onPointerMove(event: PointerEvent<HTMLElement>): void
  onPointerUp(event: PointerEvent<HTMLElement>): void
  onPointerCancel(): void
  onLostPointerCapture(): void
}

/** A press that travels no farther is a click, which moves nothing. */
const clickSlopPx = 4

/** A list whose rows are dragged to other places by a handle. */
export function useHoleDragList(
  count: number,
  onDrop: (from: number, to: number) => void,
  disabled = false,
) {
  const list = useRef<HTMLDivElement>(null)
  const [drag, setDrag] = useState<RowDrag | null>(null)
  const options = useRef({ count, onDrop, disabled })
  useEffect(() => {
    options.current = { count, onDrop, disabled }
  })
  const { grips, follow, stop } = useMemo(() => {
    let pressed: { at: Point; drag: RowDrag } | null = null
    let now: RowDrag | null = null
    let x = 0
    const put = (next: RowDrag | null) => {
      now = next
      setDrag(next)
    }
    const stop = () => {
      pressed = null
      if (now) put(null)
    }
    const follow = (y: number) => {
      const box = list.current?.getBoundingClientRect()
      if (now && box) put({ ...now, y, to: landingIndex(x, y, box, now) })
    }
    const isMine = ({ pointerId }: PointerEvent) => pressed?.drag.pointerId === pointerId
    const move = ({ clientX, clientY: y }: PointerEvent) => {
      if (!pressed) return
      const [fromX, fromY] = pressed.at
      if (!now && Math.hypot(clientX - fromX, y - fromY) <= clickSlopPx) return
      now ??= pressed.drag
      x = clientX
      follow(y)
    }
    const gripOf = (index: number): DragGrip => ({
      onPointerDown(event) {
        const { button, pointerType, pointerId, clientX, clientY: y, currentTarget } = event
        const { count, disabled } = options.current
        if (pointerType === 'mouse' && button !== 0) return
        if (disabled || pressed || count < 2 || !list.current) return
        event.preventDefault()
        event.stopPropagation()
        currentTarget.setPointerCapture(pointerId)
        const drag = { from: index, to: index, pointerId, y, ...measured(list.current, index, y) }
        pressed = { at: [clientX, y], drag }
      },
      onPointerMove(event) {
        if (isMine(event)) move(event)
      },
      onPointerUp(event) {
        if (!isMine(event)) return
        move(event)
        const dropped: RowDrag | null = now
        stop()
        if (!dropped || dropped.to === null || dropped.to === dropped.from) return
        options.current.onDrop(dropped.from, dropped.to)
      },
      onPointerCancel: stop,
      onLostPointerCapture: stop,
    })
    // The same for each row every time: the cards that hold them are not drawn again.
    return { grips: Array.from({ length: count }, (_, index) => gripOf(index)), follow, stop }
  }, [count])
  const pointerY = useRef(0)
  useEffect(() => {
    pointerY.current = drag?.y ?? 0
  }, [drag])

  const isDragging = drag !== null
  useLayoutEffect(() => {
    if (!isDragging || !list.current) return
    const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && stop()
    const scroller = scrollBoxOf(list.current)
    let frame = 0
    const scroll = () => {
      frame = requestAnimationFrame(scroll)
      if (!scroller) return
      const { top, bottom } = scroller.getBoundingClientRect()
      const y = pointerY.current
      const before = scroller.scrollTop
      scroller.scrollTop += edgeScroll(y, Math.max(top, 0), Math.min(bottom, innerHeight))
      if (scroller.scrollTop !== before) follow(y)
    }
    frame = requestAnimationFrame(scroll)
    addEventListener('keydown', onKey)
    return () => {
      cancelAnimationFrame(frame)
      removeEventListener('keydown', onKey)
    }
  }, [isDragging, follow, stop])

  const row = (index: number) => ({
    place: indexDuringDrag(index, drag),
    lifted: drag?.from === index,
    offset: drag ? rowOffset(index, drag, topOf(list)) : 0,
  })
  return { list, isDragging, grips, row }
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

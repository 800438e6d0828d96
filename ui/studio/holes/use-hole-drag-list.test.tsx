// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useHoleDragList } from './use-hole-drag-list'

const rowHeight = 40
const shownHeight = 200

/** Eighteen holes in a box that shows five of them. */
function HoleList({ onDrop }: { onDrop(from: number, to: number): void }) {
  const { list, grips } = useHoleDragList(18, onDrop)
  return (
    <div style={{ overflowY: 'auto' }}>
      <div ref={list}>
        {grips.map((grip, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows stay
          <button key={index} type="button" data-row-index={index} {...grip} />
        ))}
      </div>
    </div>
  )
}

test('a click on a handle at the edge of the list moves no hole, and a drag does', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const dropped = vi.fn()
  const holder = document.body.appendChild(document.createElement('main'))
  const root = createRoot(holder)
  onTestFinished(async () => {
    await act(() => root.unmount())
    vi.useRealTimers()
  })
  await act(() => root.render(<HoleList onDrop={dropped} />))
  const scroller = holder.firstElementChild as HTMLElement
  const rows = [...holder.querySelectorAll('button')]
  const lieAt = (element: Element, top: () => number, height: number) => {
    element.getBoundingClientRect = () => new DOMRect(0, top(), 100, height)
  }
  Object.defineProperty(scroller, 'scrollHeight', { value: 18 * rowHeight })
  Object.defineProperty(scroller, 'clientHeight', { value: shownHeight })
  lieAt(scroller, () => 0, shownHeight)
  lieAt(scroller.firstElementChild!, () => -scroller.scrollTop, 18 * rowHeight)
  for (const [index, row] of rows.entries()) {
    row.setPointerCapture = () => {}
    lieAt(row, () => index * rowHeight - scroller.scrollTop, rowHeight)
  }
  const send = (type: string, clientY: number) =>
    act(() => {
      const place = { clientX: 10, clientY, pointerId: 1, bubbles: true }
      rows[4]!.dispatchEvent(new PointerEvent(type, place))
      vi.advanceTimersByTime(300)
    })

  await send('pointerdown', 190)
  await send('pointermove', 192)
  await send('pointerup', 192)
  expect([dropped.mock.calls, scroller.scrollTop]).toEqual([[], 0])

  await send('pointerdown', 190)
  await send('pointermove', 100)
  await send('pointerup', 100)
  expect(dropped.mock.calls).toEqual([[4, 2]])
})

/** Where the rows of a list stand while one of them is dragged to another place. */

export type RowDrag = {
  /** The index of the dragged row. */
  from: number
  /** Where it would land; null while the pointer is off the list. */
  to: number | null
  pointerId: number
  /** How far below the row's top it was pressed. */
  grab: number
  /** The pointer's height on screen. */
  y: number
  /** Measured at the press, from the top of the list. */
  tops: readonly number[]
  heights: readonly number[]
  gap: number
}

export const moveEntry = <Entry>(list: readonly Entry[], from: number, to: number): Entry[] =>
  list.toSpliced(from, 1).toSpliced(to, 0, list[from]!)

export function indexDuringDrag(index: number, drag: Pick<RowDrag, 'from' | 'to'> | null): number {
  if (!drag || drag.to === null) return index
  const { from, to } = drag
  if (index === from) return to
  if (index > from && index <= to) return index - 1
  return index < from && index >= to ? index + 1 : index
}

type Rows = Pick<RowDrag, 'from' | 'heights' | 'gap'>

/** The place whose top, with the dragged row taken out, lies nearest. */
export function nearestRowSlot(y: number, { from, heights, gap }: Rows): number {
  const others = heights.toSpliced(from, 1)
  let nearest = 0
  let least = Infinity
  let top = 0
  for (const place of heights.keys()) {
    const distance = Math.abs(top - y)
    if (distance < least) {
      nearest = place
      least = distance
    }
    top += (others[place] ?? 0) + gap
  }
  return nearest
}

const besideListPx = 24

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

export function landingIndex(x: number, y: number, list: Box, drag: Rows & { grab: number }) {
  const isOff =
    x < list.left || x > list.right || y < list.top - besideListPx || y > list.bottom + besideListPx
  return isOff ? null : nearestRowSlot(y - drag.grab - list.top, drag)
}

/** How far a row is shown from where it lies. */
export function rowOffset(index: number, drag: RowDrag, listTop: number): number {
  if (index === drag.from) return drag.y - drag.grab - (listTop + drag.tops[index]!)
  const places = Math.sign(indexDuringDrag(index, drag) - index)
  return places * (drag.heights[drag.from]! + drag.gap)
}

const edgePx = 48
const fastestPx = 14

/** How far a list scrolls within one frame when the pointer is near an edge of it. */
export function edgeScroll(y: number, top: number, bottom: number): number {
  const speed = (inside: number) => Math.min(fastestPx, Math.ceil((inside / edgePx) * fastestPx))
  if (y < top + edgePx) return -speed(top + edgePx - y)
  return y > bottom - edgePx ? speed(y - (bottom - edgePx)) : 0
}

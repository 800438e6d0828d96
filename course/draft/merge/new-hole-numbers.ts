/** Has changes call each hole by its new number once the holes are in a new order. */
import type { DraftChange } from '../changes/draft-change'
import { isLayoutOp, type PinFields } from '../changes/layout-ops'
import { type DraftContent, isHoleOrder, withMap, withSlot } from '../content/draft-content'

const inTurn = (order: readonly number[]) => [...order].sort((a, b) => a - b)

/** The order that takes this one back. */
export function oppositeOrder(order: readonly number[]): number[] {
  const numbers = inTurn(order)
  return numbers.map(number => numbers[order.indexOf(number)]!)
}

/** By the number that a hole has, the one that it gets; without an order, it keeps it. */
export function newNumbersIn(order: readonly number[]) {
  const numbers = inTurn(order)
  return (hole: number) => numbers[order.indexOf(hole)] ?? hole
}

/** What stands on a hole is named by its number, and its changes follow the hole to its new one. */
export function onNewHoles(
  list: readonly DraftChange[],
  order: readonly number[],
): readonly DraftChange[] {
  const numberOf = newNumbersIn(order)
  const keyOf = (key: string) =>
    key.replace(/^([a-z]+-)(\d+)/, (_, kind, hole) => kind + numberOf(Number(hole)))
  const playedTo = (fields: PinFields) =>
    fields.target ? { target: keyOf(fields.target) } : undefined
  return list.map((change): DraftChange => {
    if (!isLayoutOp(change)) return change
    if (change.op === 'layoutRemove') return { ...change, key: keyOf(change.key) }
    if (change.op === 'layoutRetag') {
      return { ...change, key: keyOf(change.key), ...playedTo(change) }
    }
    const holeNumber = numberOf(change.holeNumber)
    if (change.op === 'layoutAdd') return { ...change, holeNumber, ...playedTo(change) }
    const { key, retag } = change
    const played = retag && { retag: { ...retag, ...playedTo(retag) } }
    return { ...change, key: keyOf(key), holeNumber, ...played }
  })
}

/** The draft of a course whose holes got back the numbers that they had before this order. */
export function withOrderReverted(content: DraftContent, order: readonly number[]): DraftContent {
  const numbers = inTurn(order)
  const numberOf = (hole: number) => order[numbers.indexOf(hole)] ?? hole
  const batches = content.map.batches.map(batch =>
    batch.some(isHoleOrder)
      ? batch.map(change =>
          isHoleOrder(change) ? { ...change, order: change.order.map(numberOf) } : change,
        )
      : batch,
  )
  const elements = onNewHoles(content.slots.layout, oppositeOrder(order))
  return withSlot(withMap(content, { ...content.map, batches }), 'layout', elements)
}

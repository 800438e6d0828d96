/** Lays a draft's changes of tees, aim points and pins over the holes as the directory has them. */
import type { HoleElementKind, PinDay, PinPosition } from '../../sources/golf/hole-element-move'
import type { DraftChange } from '../changes/draft-change'
import type { LayoutAdd, PinFields } from '../changes/layout-ops'

export type HoleElement = {
  key: string
  kind: HoleElementKind
  /** The name of a tee, or of a hitting spot on a practice facility. */
  label?: string | null
  lon: number
  lat: number
  pinDay?: PinDay
  pinPosition?: PinPosition
  /** The key of the pin that a hitting spot plays to. */
  target?: string
  /** Added, moved or renamed by hand. */
  corrected?: boolean
  /** Its removal waits to be published. */
  pendingRemoval?: boolean
}

export type LaidHole = {
  holeNumber: number
  par: number
  cardYardages: Record<string, number>
  elements: HoleElement[]
}

export type LayoutEdits = {
  moves: { key: string; lon: number; lat: number }[]
  /** Under the number that the hole has on the server. */
  added: { holeNumber: number; element: HoleElement }[]
  removed: string[]
  renames: Map<string, PinFields>
}

export function foldLayoutOps(
  changes: readonly DraftChange[],
  nextSerial: () => number,
): LayoutEdits & { order: number[] | null } {
  const edits: LayoutEdits = { moves: [], added: [], removed: [], renames: new Map() }
  let order: number[] | null = null
  for (const change of changes) {
    if (change.op === 'layoutMove') {
      const { key, to, retag } = change
      edits.moves.push({ key, lon: to.lon, lat: to.lat })
      if (retag) edits.renames.set(key, retag)
    } else if (change.op === 'layoutAdd') {
      const element = addedElement(change, nextSerial)
      edits.added.push({ holeNumber: change.holeNumber, element })
    } else if (change.op === 'layoutRemove') edits.removed.push(change.key)
    else if (change.op === 'layoutRetag') edits.renames.set(change.key, change)
    else if (change.op === 'holeOrder') order ??= change.order
  }
  return { ...edits, order }
}

function addedElement(add: LayoutAdd, nextSerial: () => number): HoleElement {
  const { ref, kind, holeNumber, label, at, target } = add
  const key = ref?.startsWith('new:')
    ? ref
    : `new:${kind}:${holeNumber}:${label ?? ''}:${nextSerial()}`
  const element: HoleElement = { key, kind, label, lon: at.lon, lat: at.lat, corrected: true }
  return retagElement(element, { ...add, target: kind === 'teeBox' ? target : undefined })
}

/** Empty fields change nothing, but a target of null takes the target away. */
export function retagElement(
  element: HoleElement,
  { pinDay, pinPosition, target }: PinFields,
): HoleElement {
  const retagged: HoleElement = {
    ...element,
    ...(pinDay && { pinDay: pinDay as PinDay }),
    ...(pinPosition && { pinPosition: pinPosition as PinPosition }),
    ...(target && { target }),
  }
  if (target === null) delete retagged.target
  return retagged
}

export const sortedHoleNumbers = (holes: readonly { holeNumber: number }[]) =>
  [...new Set(holes.map(hole => hole.holeNumber))].sort((a, b) => a - b)

/** Only an order of exactly these holes counts. */
export function validHoleOrder(
  numbers: readonly number[],
  order?: readonly number[] | null,
): number[] {
  const isValid =
    order?.length === numbers.length &&
    new Set(order).size === order.length &&
    order.every(number => numbers.includes(number))
  return isValid ? [...order] : [...numbers]
}

/**
 * In a new order, a hole takes its ground and what stands on it along to its new number; the par
 * and the card's yardages stay with the number.
 */
export function applyLayoutOps<Hole extends LaidHole>(
  holes: readonly Hole[],
  numbers: readonly number[],
  order: readonly number[],
  { moves, added, removed, renames }: LayoutEdits,
): Hole[] {
  const byNumber = new Map(holes.map(hole => [hole.holeNumber, hole]))
  const moved = new Map(moves.map(move => [move.key, move]))
  const gone = new Set(removed)
  const edited = (element: HoleElement): HoleElement => {
    const move = moved.get(element.key)
    const retag = renames.get(element.key)
    if (!move && !retag) return element
    const place = move && { lon: move.lon, lat: move.lat }
    return retagElement({ ...element, ...place, corrected: true }, retag ?? {})
  }
  return numbers.flatMap((holeNumber, position) => {
    const ground = byNumber.get(order[position]!)
    const card = byNumber.get(holeNumber)
    if (!ground || !card) return []
    const elements = [
      ...ground.elements.filter(({ key }) => !gone.has(key)),
      ...added.filter(add => add.holeNumber === ground.holeNumber).map(add => add.element),
    ]
    const { par, cardYardages } = card
    return { ...ground, holeNumber, par, cardYardages, elements: elements.map(edited) }
  })
}

/** A given order counts instead of one among the changes, even when it is null. */
export function applyLayoutChanges<Layout extends { holes: LaidHole[] }>(
  layout: Layout,
  changes: readonly DraftChange[],
  holeOrder?: readonly number[] | null,
): Layout {
  if (changes.length === 0 && !holeOrder) return layout
  let serial = 0
  const { order, ...edits } = foldLayoutOps(changes, () => ++serial)
  const numbers = sortedHoleNumbers(layout.holes)
  const shown = validHoleOrder(numbers, holeOrder === undefined ? order : holeOrder)
  return { ...layout, holes: applyLayoutOps(layout.holes, numbers, shown, edits) }
}

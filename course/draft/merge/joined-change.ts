/** Joins the values that two windows have filled into one change, such as a new tee. */
import { isPlainObject, type JsonRecord } from '../../catalogs/json-value'
import type { DraftChange, NewHole } from '../changes/draft-change'

/** Their values say something each for itself, unlike the sides of a footprint. */
const joinedOps: readonly DraftChange['op'][] = ['addTee', 'addYardages', 'addHoles', 'layoutRetag']

/** `before` is what mine was when both had it, and meanwhile. */
export function joinedChange(
  mine: DraftChange,
  theirs: DraftChange | undefined,
  before: readonly (DraftChange | undefined)[],
): DraftChange {
  if (!theirs || !joinedOps.includes(mine.op)) return mine
  const joined = joinValues(partsOf(mine), partsOf(theirs), before.map(partsOf)) as JsonRecord
  if (mine.op !== 'addHoles') return joined as DraftChange
  const holes = Object.entries(joined.holes as JsonRecord).map(([number, cells]) => ({
    ...emptyHole,
    ...(cells as object),
    number: Number(number),
  }))
  return { ...mine, ...joined, holes }
}

export const emptyHole: Omit<NewHole, 'number'> = {
  par: null,
  handicap: null,
  parWomen: null,
  handicapWomen: null,
}

/** Holes go by their numbers, and an empty cell of theirs says nothing. */
function partsOf(change: DraftChange | undefined): unknown {
  if (change?.op !== 'addHoles') return change
  const cellsOf = (hole: NewHole) => Object.entries(hole).filter(([, value]) => value !== null)
  const holes = change.holes.map(hole => [hole.number, Object.fromEntries(cellsOf(hole))])
  return { ...change, holes: Object.fromEntries(holes) }
}

/** Where both have changed a value, mine counts. */
export function joinValues(mine: unknown, theirs: unknown, before: readonly unknown[]): unknown {
  const text = JSON.stringify(mine)
  const isMine = before.some(one => JSON.stringify(one) !== text)
  if (!isMine) return theirs
  if (!isPlainObject(mine) || !isPlainObject(theirs)) return mine
  const fields = Object.keys({ ...theirs, ...mine }).map(field => {
    const earlier = before.map(one => (isPlainObject(one) ? one[field] : undefined))
    return [field, joinValues(mine[field], theirs[field], earlier)] as const
  })
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

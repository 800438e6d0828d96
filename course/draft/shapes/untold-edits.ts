/** Map edits that the player is not told of one by one. */
import { isPlainObject } from '../../catalogs/json-value'

type DraftOperation = { readonly op: string; readonly value?: unknown }

const isTeePadMoveOp = ({ op, value }: DraftOperation) =>
  (op === 'add' || op === 'unit') && isPlainObject(value) && value.key === 'teePad.moved'

/** Gives the same list when there is nothing to leave out. */
export function withoutTeePadMoves<Operation extends DraftOperation>(
  operations: readonly Operation[],
): readonly Operation[] {
  return operations.some(isTeePadMoveOp)
    ? operations.filter(operation => !isTeePadMoveOp(operation))
    : operations
}

function textWithoutNumber(hole: Record<string, unknown>): string {
  const { number: _number, numberedByPlayer: _numberedByPlayer, ...rest } = hole
  return JSON.stringify(rest)
}

/** Whether two hole values differ in nothing but the hole's number. */
export const sameHoleButNumber = (a: unknown, b: unknown) =>
  isPlainObject(a) && isPlainObject(b) && textWithoutNumber(a) === textWithoutNumber(b)

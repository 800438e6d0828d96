/*
 * Holds the target of a drag while it lasts; only its start can make an undo step.
 */
import { type ReducerTable, withoutStep } from './reducer-parts'

export const dragReducers = {
  START_DRAG: (state, { target }) => ({ ...state, dragTarget: target }),
  END_DRAG: withoutStep(state => ({ ...state, dragTarget: null })),
} satisfies ReducerTable<'START_DRAG' | 'END_DRAG'>

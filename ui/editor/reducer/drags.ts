import { type ReducerTable, withoutStep } from './reducer-parts'

export const dragReducers = {
  START_DRAG: (state, { dragType, start, target = null }) => ({
    ...state,
    isDragging: true,
    dragStart: start,
    dragType,
    dragTarget: target,
  }),
  UPDATE_DRAG: withoutStep((state, { current }) => ({ ...state, dragStart: current })),
  END_DRAG: withoutStep(state => ({
    ...state,
    isDragging: false,
    dragStart: null,
    dragType: null,
    dragTarget: null,
  })),
} satisfies ReducerTable<'START_DRAG' | 'UPDATE_DRAG' | 'END_DRAG'>

import type { ReducerTable } from './reducer-parts'

export const dragReducers = {
  START_DRAG: (state, { dragType, start, target = null }) => ({
    ...state,
    isDragging: true,
    dragStart: start,
    dragType,
    dragTarget: target,
  }),
  UPDATE_DRAG: (state, { current }) => ({ ...state, dragStart: current }),
  END_DRAG: state => ({
    ...state,
    isDragging: false,
    dragStart: null,
    dragType: null,
    dragTarget: null,
  }),
} satisfies ReducerTable<'START_DRAG' | 'UPDATE_DRAG' | 'END_DRAG'>

import { expect, test } from 'vitest'
import { mapParts } from '../../../course/draft/undo/edit-notes'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { mapEdits } from './map-edits'

function openStep() {
  const { store, source, openUndo } = newCourseDraft()
  const edits = mapEdits(source, { shown: {}, approved: {} })
  const move = (unitId: string) => edits.apply([{ op: 'remove', unitId }])
  // Made at another step, before this one was opened.
  move('green')
  const history = openUndo([...mapParts, 'look'])
  const setGround = (ground: string) => {
    history.nextStep()
    edits.setLook({ ground })
  }
  const state = () => {
    const { map, look } = source.read()
    return [map.cursor, look.get('ground')?.value].join(' ')
  }
  return { store, history, move, setGround, state }
}

test('edits of the map and of the look are undone and redone in the order they were made', () => {
  const { history, move, setGround, state } = openStep()
  setGround('desert')
  move('tee')
  setGround('parkland')
  const walk = (step: () => void) =>
    [1, 2, 3, 4, 5].map(() => {
      step()
      return state()
    })
  expect(walk(history.undo)).toEqual(['2 desert', '1 desert', '1 ', '0 ', '0 '])
  expect(history.canUndo()).toBe(false)
  expect(walk(history.redo)).toEqual(['1 ', '1 desert', '2 desert', '2 parkland', '2 parkland'])
  history.undo()
  move('bunker')
  expect(history.canRedo()).toBe(false)
})

test('a look that was submitted is neither undone nor redone, and the map is', () => {
  const { store, history, move, setGround, state } = openStep()
  setGround('desert')
  setGround('parkland')
  history.undo()
  store.empty()
  expect([history.canUndo(), history.canRedo()]).toEqual([false, false])
  move('tee')
  history.undo()
  expect([state(), history.canUndo()]).toEqual(['0 ', false])
})

test('the first look picked again is an edit of its own, also with edits of the map between', () => {
  const { history, move, setGround, state } = openStep()
  setGround('desert')
  move('tee')
  setGround('')
  history.undo()
  expect(state()).toBe('2 desert')
  history.undo()
  expect(state()).toBe('1 desert')
})

import { expect, test } from 'vitest'
import { changeKey } from '../../course/draft/changes/change-keys'
import type { DraftChange, HoleOrder } from '../../course/draft/changes/draft-change'
import { pushMapBatch, withoutMapChanges } from '../../course/draft/changes/map-history'
import { withPart } from '../../course/draft/content/draft-content'
import { newCourseDraft } from '../draft/new-course-draft.fixture'

function openStep() {
  const { store, operations, source, openUndo } = newCourseDraft()
  const history = openUndo(['editedCells', 'removedTees', 'look'])
  const cells = () =>
    Object.fromEntries(
      [...source.read().editedCells.values()].map(({ field, value }) => [field, value]),
    )
  const type = (field: string, value: number | null) =>
    operations.setDraft({ table: 'holes', rowId: 'h1', field, value }, 4)
  return { store, operations, history, cells, type, source, openUndo }
}

test('what is typed into a field is one step, and so is each other edit of the record', () => {
  const { operations, history, cells, type, source } = openStep()
  type('par', 3)
  type('par', 35)
  history.nextStep()
  type('strokeIndex', 7)
  history.nextStep()
  operations.setTeeRemoved('White', true)

  history.undo()
  expect(source.read().removedTees).toEqual([])
  history.undo()
  expect(cells()).toEqual({ par: 35 })
  history.undo()
  expect([cells(), history.canUndo()]).toEqual([{}, false])
  history.redo()
  history.redo()
  expect(cells()).toEqual({ par: 35, strokeIndex: 7 })
  type('par', 5)
  expect(history.canRedo()).toBe(false)
  history.undo()
  expect(cells()).toEqual({ par: 35, strokeIndex: 7 })
})

test('a value that its field has put back leaves nothing to undo', () => {
  const { history, cells, type } = openStep()
  type('par', 3)
  history.nextStep()
  type('par', 4)
  expect([cells(), history.canUndo()]).toEqual([{}, false])
  history.redo()
  expect(cells()).toEqual({ par: 3 })
})

test('nothing comes back that was submitted, and edits of the map are no steps', () => {
  const { store, operations, history, cells, type } = openStep()
  operations.setHoleOrder([2, 1])
  expect(history.canUndo()).toBe(false)
  type('par', 3)
  store.empty()
  expect(history.canUndo()).toBe(false)
  history.undo()
  expect(cells()).toEqual({})
})

test('all that a slider passes is one step, and none when it ends where it began', () => {
  const { operations, history, source } = openStep()
  const slide = (...values: string[]) => {
    history.nextStep()
    for (const value of values) operations.setLook([['dry', { value, from: '1' }]])
  }
  const dry = () => source.read().look.get('dry')?.value
  slide('2', '3')
  slide('4', '3')
  slide('4', '5')
  history.undo()
  expect(dry()).toBe('3')
  history.undo()
  expect([dry(), history.canUndo()]).toEqual([undefined, false])
})

test('what was undone comes back only while its step has no newer edit', () => {
  const { operations, history, type, cells, openUndo, source } = openStep()
  const terrain = openUndo(['terrain'])
  operations.setSlot('terrain', [{ op: 'surroundings', mode: 'auto' }])
  terrain.undo()

  type('par', 3)
  operations.setTeeRemoved('White', true)
  history.undo()
  type('strokeIndex', 7)
  history.undo()
  history.redo()
  expect([cells(), source.read().removedTees]).toEqual([{ strokeIndex: 7 }, []])
  expect([history.canRedo(), terrain.canRedo()]).toEqual([false, true])
})

test('what the game has moved stays when earlier edits of the layout are undone', () => {
  const { operations, openUndo, source } = openStep()
  const layout = openUndo(['layout'])
  const move = (key: string): DraftChange => {
    const to = { lon: 1, lat: 1 }
    return { op: 'layoutMove', key, kind: 'teeBox', holeNumber: 1, to }
  }
  operations.setSlot('layout', [move('a')])
  operations.setSlot('layout', [move('a'), move('b')])
  operations.putSlot('layout', [move('game'), move('a'), move('b')])
  layout.undo()
  expect(source.read().slot('layout')).toEqual([move('game'), move('a')])
})

test('the holes get their old order back, and no other edit of the map goes for it', () => {
  const { operations, openUndo, source } = openStep()
  const layout = openUndo(['layout', 'holeOrder'])
  const removeInGame = (unitId: string) =>
    operations.setMap(map => pushMapBatch(map, [{ op: 'remove', unitId }]))
  const takeOut = (op: string) =>
    operations.setMap(map => withoutMapChanges(map, change => change.op === op))

  removeInGame('bench')
  operations.setHoleOrder([2, 1])
  takeOut('remove')
  layout.undo()
  expect(source.read().mapHoleOrder).toBeNull()
  layout.redo()
  expect(source.read().mapHoleOrder).toEqual([2, 1])
  removeInGame('bench')
  takeOut('holeOrder')
  expect(layout.canUndo()).toBe(false)

  // The list of changes puts what it leaves into one gesture.
  const holeOrder: HoleOrder = { op: 'holeOrder', order: [2, 1] }
  operations.setMap(map => ({ ...map, batches: [[...map.batches[0]!, holeOrder]] }))
  expect(layout.canUndo()).toBe(false)
})

test('cells that one press takes back come back together', () => {
  const { operations, history, cells, type, source } = openStep()
  type('par', 3)
  history.nextStep()
  type('handicap', 7)
  history.nextStep()
  operations.drop(...[...source.read().editedCells.keys()].reverse())
  expect(cells()).toEqual({})
  history.undo()
  expect(cells()).toEqual({ par: 3, handicap: 7 })
})

test("undo is about what came before an edit was taken out of the draft's list", () => {
  const { operations, history, cells, type, source, openUndo } = openStep()
  const takeOut = (field: string) =>
    operations.takeOut(content => {
      const kept = [...content.editedCells].filter(([, cell]) => cell.field !== field)
      return withPart(content, 'editedCells', new Map(kept))
    })
  for (const taken of ['par', 'handicap']) {
    type('par', 3)
    history.nextStep()
    type('handicap', 7)
    history.nextStep()
    takeOut(taken)
    expect(Object.keys(cells())).toEqual([taken === 'par' ? 'handicap' : 'par'])
    expect(history.canRedo()).toBe(false)
    history.undo()
    expect([cells(), history.canUndo()]).toEqual([{}, false])
  }
  type('par', 3)
  takeOut('par')
  expect([history.canUndo(), history.canRedo()]).toEqual([false, false])

  const terrain = openUndo(['terrain'])
  const canvas = { op: 'canvas' } as DraftChange
  operations.setSlot('terrain', [canvas])
  operations.setSlot('terrain', [canvas, { op: 'surroundings', mode: 'auto' }])
  operations.takeBack('terrain', changeKey(canvas))
  terrain.undo()
  expect([source.read().slot('terrain'), terrain.canUndo()]).toEqual([[], false])
})

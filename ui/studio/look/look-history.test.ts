import { expect, test } from 'vitest'
import { createLookHistory } from './look-history'

test('one press is one step, which undo takes back and redo brings', () => {
  let look: Record<string, string | undefined> = { dry: '1' }
  const history = createLookHistory(values => {
    look = { ...look, ...values }
  })
  const set = (press: number, fields: Record<string, string>) => {
    history.note(fields, look as Record<string, string>, press)
    look = { ...look, ...fields }
  }
  set(1, { dry: '2' })
  set(1, { dry: '3' })
  set(2, { flag: 'red' })
  // Moved and put back within one press.
  set(3, { dry: '4' })
  set(3, { dry: '3' })

  history.undo()
  expect(look).toEqual({ dry: '3', flag: undefined })
  history.undo()
  expect([look.dry, history.canUndo()]).toEqual(['1', false])
  history.undo()
  history.redo()
  history.redo()
  history.redo()
  expect(look).toEqual({ dry: '3', flag: 'red' })
  history.undo()
  set(4, { flag: 'blue' })
  expect(history.canRedo()).toBe(false)
})

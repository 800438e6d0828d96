// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { isFieldKeyEvent } from './is-field-key-event'

test('undo in a list of choices is for the page, and for the list only while it is searched', () => {
  const target = document.createElement('input')
  target.setAttribute('role', 'combobox')
  const isForField = () => {
    let isField = false
    target.onkeydown = event => {
      isField = isFieldKeyEvent(event)
    }
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true }))
    return isField
  }
  expect(isForField()).toBe(false)
  target.value = 'oak'
  expect(isForField()).toBe(true)
})

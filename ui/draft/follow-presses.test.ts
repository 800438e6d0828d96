// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { followPresses } from './follow-presses'

test('a held key is one press, and so is what is typed into one field', () => {
  const onPress = vi.fn()
  const leave = followPresses(onPress)
  const input = document.body.appendChild(document.createElement('input'))
  const press = (key: string, repeat = false) =>
    input.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, bubbles: true }))
  input.type = 'range'
  press('ArrowRight')
  press('ArrowRight', true)
  expect(onPress).toHaveBeenCalledTimes(1)
  press('ArrowRight')
  expect(onPress).toHaveBeenCalledTimes(2)
  input.type = 'text'
  press('a')
  expect(onPress).toHaveBeenCalledTimes(2)
  leave()
})

// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { stopStraySecondClicks } from './stop-stray-second-clicks'

test('a double click presses no button that comes under the pointer after its first half', () => {
  stopStraySecondClicks()
  const [next, row] = ['Next', 'Great Heath'].map(text => {
    const button = document.body.appendChild(document.createElement('button'))
    const words = button.appendChild(document.createElement('span'))
    words.textContent = text
    const onClick = vi.fn()
    button.addEventListener('click', onClick)
    const click = (detail: number) =>
      words.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
    return { onClick, click }
  })
  next!.click(1)
  next!.click(2)
  expect(next!.onClick).toHaveBeenCalledTimes(2)
  next!.click(1)
  row!.click(2)
  expect(row!.onClick).not.toHaveBeenCalled()
  row!.click(1)
  expect(row!.onClick).toHaveBeenCalledOnce()
})

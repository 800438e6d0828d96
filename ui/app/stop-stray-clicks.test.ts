// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { stopStrayClicks } from './stop-stray-clicks'

test('quick clicks press no other button that comes under the pointer after the first', () => {
  stopStrayClicks()
  const [next, row, first, second] = ['Next', 'Great Heath', '×', '×'].map(text => {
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
  row!.click(3)
  next!.click(1)
  row!.click(2)
  row!.click(3)
  expect(row!.onClick).not.toHaveBeenCalled()
  row!.click(1)
  expect(row!.onClick).toHaveBeenCalledOnce()

  // Whoever goes on removing rows goes on, but for the second half of a double click.
  first!.click(1)
  second!.click(2)
  expect(second!.onClick).not.toHaveBeenCalled()
  second!.click(3)
  expect(second!.onClick).toHaveBeenCalledOnce()
})

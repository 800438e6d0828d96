import { expect, test } from 'vitest'
import { canopyChange, offsetText, surveyChange } from './align-changes'
import { newPicture } from './align-layers'

test('shapes and trees that are back where they were leave the draft', () => {
  const stored = { x: 1.4, y: -0.8 }
  expect(surveyChange({ x: 1.4004, y: -0.8 }, stored)).toBeNull()
  expect(surveyChange({ x: 2.006, y: 0 }, null)).toEqual({
    op: 'surveyOffset',
    offset: { x: 2.01, y: 0 },
    from: null,
  })
  const laid = { x: 1, y: 1 }
  expect(canopyChange(laid, null, laid)).toBeNull()
  expect(canopyChange(laid, { x: 0, y: 0 }, laid)).toMatchObject({ from: { x: 0, y: 0 } })
})

test.each([
  [{ x: 1.44, y: -0.8 }, '1.4 m E, 0.8 m S'],
  [{ x: -12, y: 0.04 }, '12 m W'],
  [{ x: 0, y: 0 }, 'Not moved'],
])('%j reads %s', (offset, text) => expect(offsetText(offset)).toBe(text))

test.each([
  ['old aerial.final.png', 300, 'old aerial.final', 150],
  ['.png', 20_000, 'Picture', 5000],
])('%s on a canvas of %d m', (file, canvasSize, label, widthM) => {
  const picture = newPicture(file, { center: [9, 49], canvasSize }, { key: 'k', aspect: 1 })
  expect(picture).toMatchObject({ label, widthM })
})

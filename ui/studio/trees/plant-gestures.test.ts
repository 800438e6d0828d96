// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { takePlantGestures } from './plant-gestures'

test('a size being typed is taken before the press picks another plant', () => {
  const map = document.body.appendChild(document.createElement('div'))
  const field = document.body.appendChild(document.createElement('input'))
  const happened: string[] = []
  field.addEventListener('blur', () => happened.push('taken'))
  map.setPointerCapture = () => {}
  const end = takePlantGestures(map, {
    scene: () => ({
      trees: [],
      rocks: [],
      picked: [],
      mode: 'picking',
      plantAt: () => ({ kind: 'tree', x: 0, y: 0, d: 4 }),
      onTap: () => happened.push('picked'),
      onDrag: () => false,
    }),
    place: () => ({ point: [0, 0], scale: 1 }),
    showDrag() {},
    keepDrag() {},
  })
  field.focus()
  map.dispatchEvent(new PointerEvent('pointerdown', { button: 0, isPrimary: true, bubbles: true }))
  end()
  expect(happened).toEqual(['taken', 'picked'])
})

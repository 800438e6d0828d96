import { expect, test } from 'vitest'
import { boxText, outerCanvasBox } from './query-box'

test('the box reaches half a canvas each way, and not round the world near a pole', () => {
  const northern = outerCanvasBox({ center: [10, 60], outerCanvasSize: 111_320 })
  expect(northern.minLat).toBeCloseTo(59.5)
  expect(northern.maxLon).toBeCloseTo(11)
  expect(outerCanvasBox({ center: [0, 90], outerCanvasSize: 111_320 }).maxLon).toBeCloseTo(5)
  expect(boxText({ minLon: -1, minLat: 2, maxLon: 3, maxLat: 4.5 })).toBe('-1,2,3,4.5')
})

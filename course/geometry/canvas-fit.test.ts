import { expect, test } from 'vitest'
import { applyCanvasFit, fitCanvas, invertCanvasFit } from './canvas-fit'
import { makeCanvasProjector } from './canvas-projection'

const origin = { lon: 8.9127, lat: 49.1344 }

test('the fit of a canvas keeps to its projection and leads back', () => {
  const project = makeCanvasProjector({ center: [origin.lon, origin.lat] }, 2000)
  const fit = fitCanvas(project, origin, { lon: 0.0275, lat: 0.018 })
  const back = invertCanvasFit(fit)
  for (const [lon, lat] of [
    [8.9, 49.126],
    [8.9127, 49.1344],
    [8.925, 49.143],
  ] as const) {
    const [x, y] = applyCanvasFit(fit, lon, lat)
    const [wantedX, wantedY] = project(lon, lat)
    expect(Math.hypot(x - wantedX, y - wantedY)).toBeLessThan(0.25)
    expect(back(x, y).lon).toBeCloseTo(lon, 9)
    expect(back(x, y).lat).toBeCloseTo(lat, 9)
  }
})

test('a fit over nothing and one that ignores latitude are refused', () => {
  const project = (lon: number): [number, number] => [lon, lon]
  expect(() => fitCanvas(project, origin, { lon: 0, lat: 1 })).toThrow('canvas fit is degenerate')
  const flat = fitCanvas(project, origin, { lon: 1, lat: 1 })
  expect(() => invertCanvasFit(flat)).toThrow('canvas fit cannot be inverted')
})

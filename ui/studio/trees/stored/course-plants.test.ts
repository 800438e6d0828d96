import { expect, test } from 'vitest'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import type { Frame } from '../../../../course/geometry/frame'
import { rocksToCanvas } from '../../../../course/sources/trace/rocks-to-canvas'
import { tileBlocksFor } from '../../../../course/sources/trees/tree-blocks'
import { plantPlaces } from './course-plants'
import { rockBox } from './rocks-query'
import { outerLonLatBox } from './tree-tiles'

test('a rock lies in the built course where it was placed on the map', () => {
  const frame: Frame = {
    center: [-1.5, 53],
    canvasSize: 1000,
    outerCanvasSize: 1000,
    osmShiftMeters: { x: 1.5, y: -0.5 },
  }
  const [lon, lat] = plantPlaces(frame).toLonLat(400, 300)
  const rock = { lon, lat, diameterM: 1, heightM: 1, yawDeg: 0, source: 'player' }
  const project = makeCanvasProjector(frame, frame.canvasSize, frame.osmShiftMeters)
  const [built] = rocksToCanvas([rock], project, frame.canvasSize)
  expect(built!.x).toBeCloseTo(400, 1)
  expect(built!.y).toBeCloseTo(300, 1)
})

test.each([179.999, -179.999])('a course at %f degrees asks for nothing but itself', lon => {
  const frame: Frame = {
    center: [lon, -16.8],
    canvasSize: 1000,
    outerCanvasSize: 2000,
    osmShiftMeters: null,
  }
  for (const [box, widthM] of [
    [rockBox(frame), 1000],
    [outerLonLatBox(frame), 2000],
  ] as const) {
    expect((box.minLon + box.maxLon) / 2).toBeCloseTo(lon, 3)
    expect((box.maxLon - box.minLon) * 106_600).toBeCloseTo(widthM, -2)
  }
  const blocks = tileBlocksFor(outerLonLatBox(frame))
  expect(Math.min(...blocks.map(({ bx }) => bx))).toBe(0)
  expect(blocks.length).toBeLessThan(50)
})

import { expect, test } from 'vitest'
import { makeCanvasProjector } from '../../../course/geometry/canvas-projection'
import type { Frame } from '../../../course/geometry/frame'
import { rocksToCanvas } from '../../../course/sources/trace/rocks-to-canvas'
import { plantPlaces } from './course-plants'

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

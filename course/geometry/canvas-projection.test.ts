import { describe, expect, test } from 'vitest'
import {
  canvasCrsOf,
  crsMetresPerUnit,
  frameOf,
  makeCanvasProjector,
  makeCanvasUnprojector,
  sameFrame,
} from './canvas-projection'
import type { Frame } from './frame'

const utm30 = '+proj=utm +zone=30 +north +datum=WGS84 +units=m +no_defs'

test.each([
  { center: [-0.5, 51], outputCrs: undefined, crs: utm30 },
  { center: [-0.5, 51], outputCrs: '+proj=LatLong +datum=WGS84', crs: utm30 },
  { center: [-0.5, 51], outputCrs: 'EPSG:4326', crs: utm30 },
  { center: [151, -33], outputCrs: null, crs: utm30.replace('30 +north', '56 +south') },
  { center: [-0.5, 51], outputCrs: '+proj=utm +zone=31', crs: '+proj=utm +zone=31' },
] as const)('a course at $center with "$outputCrs" is measured in $crs', row => {
  expect(canvasCrsOf({ center: [...row.center], outputCrs: row.outputCrs })).toBe(row.crs)
})

test.each([
  ['+units=us-ft', 0.3048006096012192],
  ['+units=FT', 0.3048],
  ['+to_meter=0.5 +units=ft', 0.5],
  ['+to_meter=0 +units=ft', 0.3048],
  ['+units=constructor', 1],
  ['+proj=utm', 1],
])('the unit of "%s" is %d m', (definition, metres) => {
  expect(crsMetresPerUnit(definition)).toBe(metres)
})

describe('the canvas projector', () => {
  const params = { center: [-2.8, 56.34] as [number, number] }

  test('puts the centre in the middle, north above it, and shifts only map data', () => {
    const project = makeCanvasProjector(params, 2000)
    expect(project(-2.8, 56.34)).toEqual([1000, 1000])
    // One thousandth of a degree of latitude is 111.3 m here.
    const [x, y] = project(-2.8, 56.341)
    expect(x).toBeCloseTo(1000, -1)
    expect(y).toBeCloseTo(1000 - 111.3, 0)
    expect(makeCanvasProjector(params, 2000, { x: 3, y: 4 })(-2.8, 56.34)).toEqual([1003, 996])
  })

  test('gives metres whatever the unit of the projection', () => {
    const metres = makeCanvasProjector({ ...params, outputCrs: utm30 }, 2000)(-2.81, 56.33)
    const feet = { ...params, outputCrs: utm30.replace('=m ', '=us-ft ') }
    const fromFeet = makeCanvasProjector(feet, 2000)(-2.81, 56.33)
    expect(fromFeet[0]).toBeCloseTo(metres[0], 4)
    expect(fromFeet[1]).toBeCloseTo(metres[1], 4)
    const back = makeCanvasUnprojector(feet, 2000)(...fromFeet)
    expect(back[0]).toBeCloseTo(-2.81, 8)
    expect(back[1]).toBeCloseTo(56.33, 8)
  })
})

test('a frame equals its copy, and a missing shift counts as none', () => {
  const frame: Frame = {
    center: [1, 2],
    canvasSize: 2000,
    outerCanvasSize: 3000,
    osmShiftMeters: null,
  }
  expect(sameFrame(frame, frameOf({ ...frame, osmShiftMeters: { x: 0, y: 0 } }))).toBe(true)
  expect(sameFrame(frame, { ...frame, outputCrs: null })).toBe(true)
  expect(sameFrame(frame, { ...frame, osmShiftMeters: { x: 0, y: 1 } })).toBe(false)
  expect(sameFrame(frame, { ...frame, outerCanvasSize: 3001 })).toBe(false)
})

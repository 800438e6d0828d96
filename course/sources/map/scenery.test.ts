/*
 * Projects one small scene through projectScenery and checks angles, point counts, optional keys
 * and the building's place and front.
 */
import { expect, test } from 'vitest'
import type { Line } from '../../geometry/point'
import { projectScenery } from './scenery'

test('scenery turns with the canvas, and a yard loses the repeat of its first point', () => {
  const canvas = { center: [9, 48] as [number, number], canvasSize: 1000, osmShiftMeters: null }
  const ring: Line = [
    [9, 48],
    [9.001, 48],
    [9.001, 48.001],
    [9, 48],
  ]
  const shape = { coords: ring, ref: 'r', widthM: null, edges: null }
  const piece = { kind: 'bench', lon: 9, lat: 48, ref: 'p' }
  const scenery = projectScenery(
    {
      pieces: [0, 90, 180].map(bearingDeg => ({ ...piece, bearingDeg })),
      shapes: [
        { kind: 'lot', ...shape, plaza: 1 },
        { kind: 'fence', ...shape, widthM: 0 },
      ],
      placements: [
        { ref: 'b', buildingRow: 'x', mesh: 'm', mirrored: true, pivot: [9, 48], facingDeg: 90 },
      ],
    },
    canvas,
  )
  // Bearing 0 points up the canvas, hence -90. The '-0.0' is a tiny negative angle rounded to
  // zero, as toFixed gives negative zero itself no sign.
  expect(scenery.pieces.map(({ yawDeg }) => yawDeg.toFixed(1))).toEqual(['-90.0', '-0.0', '90.0'])
  expect(scenery.shapes.map(({ points }) => points.length)).toEqual([3, 4])
  // The null widthM and edges leave no key behind.
  expect(Object.keys(scenery.shapes[0]!)).toEqual(['kind', 'points', 'ref', 'plaza'])
  // A width of 0 is still a number, so it is kept.
  expect(scenery.shapes[1]!.widthM).toBe(0)
  expect(scenery.placements[0]!.front[0]).toBeCloseTo(1)
  expect(scenery.placements[0]!.pivot).toEqual([500, 500])
})

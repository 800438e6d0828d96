/** A practice facility: hitting spots on one tee, and greens to play them at. */

import { makeCanvasUnprojector } from '../../../../course/geometry/canvas-projection'
import type { Point } from '../../../../course/geometry/point'
import { yardsPerMetre } from '../../../../course/layout/holes/course-card'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'
import type { CourseRows } from '../../../../course/sources/trace/trace-input'
import { practiceTees } from './card'
import { box, type DrawnCourse, frameAt, lonLatOn, mapTables, oval } from './small-course'

const canvasSize = 600

/** Metres from the tee, and to the right of the middle of the range. */
const targets: [along: number, across: number, size: number][] = [
  [65, -22, 9],
  [110, 20, 11],
  [150, -14, 12],
  [195, 16, 13],
  [245, -4, 14],
]

/** `bearingDeg`: the way the range is played, clockwise from north. */
export function drawPracticeGround(
  center: Point,
  bearingDeg: number,
  nextId: () => string,
): DrawnCourse {
  const frame = frameAt(center, canvasSize)
  const toLonLat = lonLatOn(frame)
  const turn = (bearingDeg * Math.PI) / 180
  const at = (along: number, across: number): Point => {
    const ahead = along - 130
    return [
      canvasSize / 2 + Math.sin(turn) * ahead + Math.cos(turn) * across,
      canvasSize / 2 - Math.cos(turn) * ahead + Math.sin(turn) * across,
    ]
  }
  const golf: GolfShape[] = []
  const draw = (kind: GolfShape['kind'], ring: Point[], more?: Partial<GolfShape>) =>
    golf.push({ id: nextId(), kind, rings: [{ role: 'whole', points: toLonLat(ring) }], ...more })

  const corners: [number, number][] = [
    [-12, -32],
    [285, -42],
    [285, 42],
    [-12, 32],
    [-12, -32],
  ]
  draw(
    'fairway',
    corners.map(([along, across]) => at(along, across)),
  )
  draw(
    'tee',
    [
      [-5, -28],
      [5, -28],
      [5, 28],
      [-5, 28],
      [-5, -28],
    ].map(([along, across]) => at(along!, across!)),
    { ref: 1, name: 'Practice' },
  )
  for (const [along, across, size] of targets) {
    draw('green', oval(at(along, across), size, size))
    draw('bunker', oval(at(along - size - 5, across + 4), 4, 5))
  }
  draw('green', oval(at(-40, 30), 13, 10), { name: 'Putting green' })
  draw('outOfBounds', box(at(125, 0), 360, 360))

  const pins = targets.map(([along, across], index) => {
    const [x, y] = at(along, across)
    return { id: `pin-1-${index + 1}`, type: 'pin' as const, x, y }
  })
  const spots = [-21, -7, 7, 21].map((across, index) => {
    const [x, y] = at(0, across)
    const label = index === 0 ? 'Practice' : `Practice Tee ${index + 1}`
    return { id: `tee-1-${label}`, type: 'teeBox' as const, x, y, label, target: pins[index]!.id }
  })
  const line = toLonLat([at(0, 0), at(targets[4]![0], targets[4]![1])])
  const rows: Omit<CourseRows, 'golf' | 'revision'> = {
    map: mapTables({}),
    parkingTiers: [],
    rocks: [],
    treeTiles: [],
    treeStores: [],
  }
  return {
    frame,
    tees: practiceTees(nextId),
    holes: [
      {
        id: nextId(),
        number: 1,
        par: 3,
        handicap: 1,
        handicapWomen: 1,
        line,
        yardages: { Practice: Math.round(targets[4]![0] * yardsPerMetre) },
        layout: {
          holeNumber: 1,
          par: 3,
          handicapIndex: 1,
          // The last spot plays to the nearest pin.
          teeBoxes: spots.map(({ target, ...spot }, index) =>
            index === 3 ? spot : { ...spot, target },
          ),
          aimPoint: null,
          pins,
          playLine: [at(0, 0), at(targets[4]![0], targets[4]![1])],
        },
      },
    ],
    golf,
    rows,
  }
}

/** Where on the globe a place some metres from another lies. */
export const placeBeside = (center: Point, east: number, south: number): Point =>
  makeCanvasUnprojector({ center }, 0)(east, south)

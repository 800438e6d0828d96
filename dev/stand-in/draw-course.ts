/**
 * Draws small golf courses: holes side by side, each with its tee, fairway, green and
 * bunkers, a pond, and a road with the clubhouse. Works in canvas metres, north up.
 */

import type { OsmElement } from '../../course/catalogs/osm-element'
import { makeCanvasProjector, makeCanvasUnprojector } from '../../course/geometry/canvas-projection'
import type { Frame } from '../../course/geometry/frame'
import { lineLength } from '../../course/geometry/line-distance'
import type { Point, Projector, Ring } from '../../course/geometry/point'
import type { HoleLayout } from '../../course/layout/records'
import type { GolfShape } from '../../course/sources/golf/golf-shape'
import type { CourseRows, MapTables } from '../../course/sources/trace/trace-input'

const canvasSize = 1200

const metresByPar = new Map([
  [3, 150],
  [4, 340],
  [5, 470],
])
const yardsPerMetre = 1.09361

export type DrawnHole = {
  id: string
  number: number
  par: number
  handicap: number
  yards: number
  line: Ring
  layout: HoleLayout
}

export type DrawnCourse = {
  frame: Frame
  holes: DrawnHole[]
  golf: GolfShape[]
  rows: Omit<CourseRows, 'golf' | 'revision'>
}

/** Gives ids of the form that records have everywhere, the same at every start. */
export const uuids = (family: number) => {
  let count = 0
  return () =>
    `00000000-0000-4000-8000-${String(family).padStart(4, '0')}${String(++count).padStart(8, '0')}`
}

export function drawCourse(center: Point, pars: number[], nextId: () => string): DrawnCourse {
  const unproject = makeCanvasUnprojector({ center }, canvasSize)
  const project = makeCanvasProjector({ center }, canvasSize)
  const toLonLat = (points: Ring): Ring => points.map(([x, y]) => unproject(x, y))
  const golf: GolfShape[] = []
  const draw = (kind: GolfShape['kind'], ring: Ring, more?: Partial<GolfShape>) =>
    golf.push({ id: nextId(), kind, rings: [{ role: 'whole', points: toLonLat(ring) }], ...more })

  const spacing = Math.min(180, 900 / pars.length)
  const holes = pars.map((par, index): DrawnHole => {
    const number = index + 1
    const length = metresByPar.get(par) ?? 340
    const x = canvasSize / 2 + (index - (pars.length - 1) / 2) * spacing
    // Every other hole is played back southwards.
    const north = index % 2 === 0 ? -1 : 1
    const at = (across: number, along: number): Point => [
      x + across,
      canvasSize / 2 + north * (along - length / 2),
    ]
    const size = spacing / 180
    draw('tee', box(at(0, 0), 10 * size, 14), { ref: number, name: 'White' })
    if (par > 3) draw('fairway', oval(at(0, length * 0.55), 32 * size, length * 0.32))
    draw('green', oval(at(0, length), 15 * size, 17))
    draw('bunker', oval(at(24 * size, length - 12), 6 * size, 8))
    draw('bunker', oval(at(-25 * size, length + 4), 5 * size, 7))

    const turn = par > 3 ? [at(0, length * 0.6)] : []
    const line = toLonLat([at(0, 0), ...turn, at(0, length)])
    return holeOf({ id: nextId(), number, par, handicap: number, line }, project)
  })

  const way = (id: number, points: Ring, tags: Record<string, string>): OsmElement => ({
    type: 'way',
    id,
    geometry: toLonLat(points).map(([lon, lat]) => ({ lon, lat })),
    tags,
  })
  const pond = oval([canvasSize / 2 + spacing / 2, 600], 18 * (spacing / 180), 45)
  const map: MapTables = {
    water: { elements: [way(1, pond, { natural: 'water', water: 'pond' })] },
    roads: {
      elements: [
        way(
          2,
          [
            [60, 20],
            [70, 500],
            [60, 1180],
          ],
          { highway: 'residential' },
        ),
      ],
    },
    buildings: {
      elements: [way(3, box([100, 520], 18, 30), { building: 'yes', name: 'Clubhouse' })],
    },
    landcover: { elements: [] },
    trees: { elements: [] },
    infrastructure: { elements: [] },
    landmarks: { elements: [] },
    golf: { elements: [] },
  }
  return {
    frame: { center, canvasSize, outerCanvasSize: 2000, outputCrs: null, osmShiftMeters: null },
    holes,
    golf,
    rows: { map, parkingTiers: [], rocks: [], treeTiles: [], treeStores: [] },
  }
}

/** The hole as the game is given it, from its line on the map. */
export function holeOf(
  hole: Pick<DrawnHole, 'id' | 'number' | 'par' | 'handicap' | 'line'>,
  project: Projector,
): DrawnHole {
  const { id, number, par, handicap } = hole
  const playLine = hole.line.map(([lon, lat]) => project(lon, lat))
  const at = (key: string, [x, y]: Point) => ({ id: `${id}-${key}`, x, y })
  const pin = { ...at('pin', playLine.at(-1)!), label: 'thursday', pinDay: 'thursday' } as const
  return {
    ...hole,
    yards: Math.round(lineLength(playLine) * yardsPerMetre),
    layout: {
      holeNumber: number,
      par,
      handicapIndex: handicap,
      teeBoxes: [{ ...at('tee', playLine[0]!), type: 'teeBox', label: 'White' }],
      aimPoint: playLine.length > 2 ? { ...at('aim', playLine[1]!), type: 'aimPoint' } : null,
      pins: [{ ...pin, type: 'pin' }],
      playLine,
    },
  }
}

// Closed rings repeat their first point.
function oval([x, y]: Point, across: number, along: number): Ring {
  const ring: Ring = Array.from({ length: 24 }, (_, step) => {
    const angle = (step / 24) * 2 * Math.PI
    return [x + across * Math.cos(angle), y + along * Math.sin(angle)]
  })
  return [...ring, ring[0]!]
}

function box([x, y]: Point, width: number, length: number): Ring {
  const [w, l] = [width / 2, length / 2]
  return [
    [x - w, y - l],
    [x + w, y - l],
    [x + w, y + l],
    [x - w, y + l],
    [x - w, y - l],
  ]
}

/**
 * Draws small golf courses: holes side by side, each with its tees, fairway, green and
 * bunkers, a pond, and a road with the clubhouse. Works in canvas metres, north up.
 */

import { type OsmElement, positionsOf } from '../../../../course/catalogs/osm-element'
import { makeCanvasUnprojector } from '../../../../course/geometry/canvas-projection'
import type { Frame } from '../../../../course/geometry/frame'
import type { Point, Ring } from '../../../../course/geometry/point'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'
import type { StoredScenery } from '../../../../course/sources/map/scenery'
import type { CourseRows, MapTables } from '../../../../course/sources/trace/trace-input'
import type { MapRock, TreeArea } from '../../../../server/types/map-layers'
import { type CourseTee, standardTees } from './card'
import { furnishHoles, type MappedHole, type StoredHole, surfacesOf } from './furnish-hole'

const canvasSize = 1200

const metresByPar = new Map([
  [3, 150],
  [4, 340],
  [5, 470],
])

const pondTags = {
  natural: 'water',
  water: 'pond',
  'teskgolf:water': '00000000-0000-4000-8000-00000000000d',
  'teskgolf:hazard': 'red',
}

const clubhouseTags = {
  building: 'yes',
  name: 'Clubhouse',
  'teskgolf:building': '{"id":"00000000-0000-4000-8000-00000000000e"}',
}

export type DrawnCourse = {
  frame: Frame
  tees: CourseTee[]
  holes: StoredHole[]
  golf: GolfShape[]
  rows: Omit<CourseRows, 'golf' | 'revision'>
  rocks?: MapRock[]
  treeAreas?: TreeArea[]
  scenery?: StoredScenery
}

/** Gives ids of the form that records have everywhere, the same at every start. */
export const uuids = (family: number) => {
  let count = 0
  return () =>
    `00000000-0000-4000-8000-${String(family).padStart(4, '0')}${String(++count).padStart(8, '0')}`
}

export function drawSmallCourse(
  center: Point,
  pars: number[],
  nextId: () => string,
  frame = frameAt(center),
  ownTeeNames?: string[],
): DrawnCourse {
  const toLonLat = lonLatOn(frameAt(center))
  const golf: GolfShape[] = []
  const draw = (kind: GolfShape['kind'], ring: Ring, more?: Partial<GolfShape>) =>
    golf.push({ id: nextId(), kind, rings: [{ role: 'whole', points: toLonLat(ring) }], ...more })

  const tees = standardTees(nextId, pars.length)
  const teeNames = ownTeeNames ?? tees.map(({ name }) => name)
  const spacing = Math.min(180, 900 / pars.length)
  const size = spacing / 180
  const holes = pars.map((par, index): MappedHole => {
    const number = index + 1
    const length = metresByPar.get(par) ?? 340
    const x = canvasSize / 2 + (index - (pars.length - 1) / 2) * spacing
    // Every other hole is played back southwards.
    const north = index % 2 === 0 ? -1 : 1
    const at = (across: number, along: number): Point => [
      x + across,
      canvasSize / 2 + north * (along - length / 2),
    ]
    for (const [place, name] of teeNames.entries()) {
      draw('tee', box(at(0, (place * length) / 14), 10 * size, 9), { ref: number, name })
    }
    if (par > 3) draw('fairway', oval(at(0, length * 0.62), 32 * size, length * 0.28))
    draw('green', oval(at(0, length), 15 * size, 17))
    draw('bunker', oval(at(24 * size, length - 12), 6 * size, 8))
    draw('bunker', oval(at(-25 * size, length + 4), 5 * size, 7))

    const turn = par > 3 ? [at(0, length * 0.6)] : []
    const line = toLonLat([at(0, 0), ...turn, at(0, length)])
    return { id: nextId(), number, par, handicap: number, line }
  })

  const pond = oval([canvasSize / 2 + spacing / 2, 600], 18 * size, 45)
  const street: Ring = [
    [60, 20],
    [70, 500],
    [60, 1180],
  ]
  const map = mapTables({
    water: [way(1, toLonLat(pond), pondTags)],
    roads: [way(2, toLonLat(street), { highway: 'residential' })],
    buildings: [way(3, toLonLat(box([100, 520], 18, 30)), clubhouseTags)],
  })
  return {
    frame,
    tees,
    holes: furnishHoles(holes, surfacesOf(frame, golf), teeNames),
    golf,
    rows: { map, parkingTiers: [], rocks: [], treeTiles: [], treeStores: [] },
  }
}

export const frameAt = (center: Point, size = canvasSize): Frame => ({
  center,
  canvasSize: size,
  outerCanvasSize: size + 800,
  outputCrs: null,
  osmShiftMeters: null,
})

export function lonLatOn(frame: Frame) {
  const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
  return (points: Ring): Ring => points.map(([x, y]) => unproject(x, y))
}

const way = (id: number, points: Ring, tags: Record<string, string>): OsmElement => ({
  type: 'way',
  id,
  geometry: positionsOf(points),
  tags,
})

export function mapTables(given: Record<string, OsmElement[]>): MapTables {
  const names = 'water roads buildings landcover trees infrastructure landmarks golf'.split(' ')
  return Object.fromEntries(names.map(name => [name, { elements: given[name] ?? [] }]))
}

// Closed rings repeat their first point.
export function oval([x, y]: Point, across: number, along: number): Ring {
  const ring: Ring = Array.from({ length: 24 }, (_, step) => {
    const angle = (step / 24) * 2 * Math.PI
    return [x + across * Math.cos(angle), y + along * Math.sin(angle)]
  })
  return [...ring, ring[0]!]
}

export function box([x, y]: Point, width: number, length: number): Ring {
  const [w, l] = [width / 2, length / 2]
  return [
    [x - w, y - l],
    [x + w, y - l],
    [x + w, y + l],
    [x - w, y + l],
    [x - w, y - l],
  ]
}

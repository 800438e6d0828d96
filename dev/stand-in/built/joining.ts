/** The real course as joining a player's design would leave it, with trees and houses around. */
import { osmPoints } from '../../../course/catalogs/osm-element'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import type { Point, Ring } from '../../../course/geometry/point'
import type { JoinMap, TreeSpot, WorldMap } from '../../../server/types/directory-ue5'
import type { Course } from '../world/course/course'
import { box, lonLatOn, oval } from '../world/course/small-course'

type JoinShape = JoinMap['shapes'][number]
type Change = JoinShape['change']

/** What becomes of the real course's shapes of a kind, in turn. */
const mergeChanges: Record<string, Change[]> = {
  fairway: ['cut', 'kept'],
  bunker: ['replaced', 'kept', 'removed'],
  green: ['replaced'],
  tee: ['kept', 'replaced'],
}

const shapesOf = ({ golf }: Course) =>
  golf
    .filter(({ removed }) => !removed)
    .map(({ id, kind, rings }) => ({ id: id!, kind, rings: rings.map(({ points }) => points) }))

const pondOf = ({ rows }: Course) => osmPoints(rows.map?.water?.elements[0]?.geometry)

export function joinedShapes(design: Course, real: Course, whole: boolean): JoinShape[] {
  const counts = new Map<string, number>()
  const theirs = shapesOf(real).map((shape): JoinShape => {
    const { kind, rings } = shape
    const turn = counts.get(kind) ?? 0
    counts.set(kind, turn + 1)
    const changes = mergeChanges[kind] ?? ['kept']
    const change = whole ? 'removed' : changes[turn % changes.length]!
    if (change !== 'cut') return { ...shape, change }
    const half = rings.map(ring => ring.slice(0, ring.length / 2))
    return { ...shape, change, rings: half, was: rings }
  })
  const own = shapesOf(design).map(
    (shape): JoinShape => ({ ...shape, id: `own-${shape.id}`, change: 'added' }),
  )
  const draw = lonLatOn(design.frame)
  const pond = [draw(oval([670, 600], 42, 50))]
  const hut = [draw(box([220, 520], 14, 20))]
  return [
    ...theirs,
    ...own,
    { id: 'lake', kind: 'water', change: 'merged', rings: pond, was: [pondOf(real)] },
    { id: 'starter-hut', kind: 'building', change: 'added', rings: hut },
  ]
}

/** In belts along the holes; the same ones at every start. */
export function treesAround({ frame }: Course, count: number, firstAcross: number): TreeSpot[] {
  const draw = lonLatOn(frame)
  const belts = 9
  const spots = Array.from({ length: count }, (_, index): Point => {
    const scatter = Math.sin(index * 12.9898) * 43758.5453
    const across = firstAcross + (index % belts) * 110 + (scatter - Math.floor(scatter)) * 26
    return [across, 330 + ((index * 97) % 540)]
  })
  return draw(spots).map(([lon, lat], index): TreeSpot => [lon, lat, 4 + (index % 6)])
}

export function worldAround(real: Course): WorldMap {
  const { frame } = real
  const [lon, lat] = frame.center
  const [halfLon, halfLat] = [900 / metresPerLonDegree(lat), 900 / metresPerDegree]
  const draw = lonLatOn(frame)
  const houses = Array.from({ length: 14 }, (_, index) =>
    box([104 + (index % 2) * 34, 140 + index * 62], 12, 16),
  )
  const line = (surface: string, points: Ring) => ({ surface, rings: [draw(points)], line: true })
  const area = (surface: string, points: Ring) => ({ surface, rings: [draw(points)] })
  return {
    box: {
      minLon: lon - halfLon,
      minLat: lat - halfLat,
      maxLon: lon + halfLon,
      maxLat: lat + halfLat,
    },
    features: [
      area('tree_area', oval([1090, 420], 70, 260)),
      { surface: 'lake', rings: [pondOf(real)] },
      line('street', [
        [60, 20],
        [70, 500],
        [60, 1180],
      ]),
      line('hedge', [
        [190, 140],
        [196, 1040],
      ]),
      ...houses.map(house => area('houses', house)),
      ...shapesOf(real)
        .filter(({ kind }) => kind === 'green' || kind === 'fairway' || kind === 'tee')
        .map(({ kind, rings }) => ({ surface: kind, rings })),
    ],
    points: [],
    trees: treesAround(real, 420, 150),
  }
}

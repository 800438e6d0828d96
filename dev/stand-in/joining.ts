/**
 * What a player's design and the real course at the same place have in common. Here the real one
 * has the same shapes a little further east, and some trees and houses around them.
 */
import { metresPerDegree, metresPerLonDegree } from '../../course/geometry/degree-length'
import type { Point, Ring } from '../../course/geometry/point'
import type { JoinMap, TreeSpot, WorldMap } from '../../server/types/directory-ue5'
import type { Course } from './world/course/course'
import { box, lonLatOn, oval } from './world/course/small-course'

type JoinShape = JoinMap['shapes'][number]
type Change = JoinShape['change']

const shiftM = 14

function shiftEast(rings: Ring[], { frame }: Course): Ring[] {
  const east = shiftM / metresPerLonDegree(frame.center[1])
  return rings.map(ring => ring.map(([lon, lat]): Point => [lon + east, lat]))
}

/** Which changes a kind of shape goes through, in turn. */
const mergeChanges: Record<string, Change[]> = {
  fairway: ['cut', 'added'],
  bunker: ['replaced', 'kept', 'removed'],
  green: ['replaced'],
  tee: ['kept', 'replaced'],
}

export function joinedShapes(course: Course, whole: boolean): JoinShape[] {
  const counts = new Map<string, number>()
  const shapes = course.golf.flatMap(({ id, kind, rings }, index): JoinShape[] => {
    const own = rings.map(({ points }) => points)
    const real = shiftEast(own, course)
    const turn = counts.get(kind) ?? 0
    counts.set(kind, turn + 1)
    const changes = mergeChanges[kind] ?? ['kept']
    const change = whole ? 'removed' : changes[turn % changes.length]!
    const shape = { id: id ?? `golf-${index}`, kind }
    const added: JoinShape = { ...shape, id: `own-${shape.id}`, change: 'added', rings: own }
    if (change === 'added') return [added]
    if (change === 'kept') return [{ ...shape, change, rings: real }]
    if (change === 'cut') return [{ ...shape, change, rings: own, was: real }]
    return [{ ...shape, change, rings: real }, added]
  })
  const draw = lonLatOn(course.frame)
  const pond = [draw(oval([640, 600], 24, 50))]
  const lake: JoinShape = { id: 'lake', kind: 'water', change: 'merged', rings: pond }
  const hut = [draw(box([220, 520], 14, 20))]
  return [
    ...shapes,
    { ...lake, was: [draw(oval([650, 610], 14, 34))] },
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

export function worldAround(course: Course): WorldMap {
  const { frame } = course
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
      area('lake', oval([650, 610], 14, 34)),
      line('street', [
        [76, 20],
        [84, 500],
        [76, 1180],
      ]),
      line('hedge', [
        [190, 140],
        [196, 1040],
      ]),
      ...houses.map(house => area('houses', house)),
      ...course.golf
        .filter(({ kind }) => kind === 'green' || kind === 'fairway' || kind === 'tee')
        .map(({ kind, rings }) => ({
          surface: kind,
          rings: shiftEast(
            rings.map(({ points }) => points),
            course,
          ),
        })),
    ],
    points: [],
    trees: treesAround(course, 420, 150),
  }
}

/** The courses of the directory, each in another state of readiness. */
import { makeCanvasProjector } from '../../course/geometry/canvas-projection'
import type { Point } from '../../course/geometry/point'
import { generateCourse } from '../course-rows'
import { type DrawnCourse, type DrawnHole, drawCourse, holeOf, uuids } from './draw-course'
import { notFound } from './routing'
import type { Row, State } from './state'

export type Course = DrawnCourse & {
  id: string
  club: Club
  name: string
  /** `waiting` has no terrain; `preparing` becomes ready while its map is asked for. */
  stage: 'ready' | 'waiting' | 'preparing'
  isNine: boolean
  teeId: string
  look: Record<string, unknown>
  revision: number
  /** Published versions, newest first. */
  history: Row[]
  /** Corrections of the card, by table, row and field. */
  cardFields: Map<string, unknown>
  /** Drafts by account. */
  drafts: Map<string, { baseRevision: string; batches: object[][]; updatedAt: string }>
  /** Replies by publish id and account, so that a repeated changeset is taken once. */
  published: Map<string, object>
  mapPolls: number
  terrain: TerrainState
}

type TerrainState = {
  /** Elevation data that players brought themselves. */
  datasets: object[]
  build: { id: string; datasetKey: string; isComplete: boolean; record: object } | null
  view: { detail: object } | null
}

export type Club = { id: string; name: string; city: string; favouritedBy: Set<string> }

const place: Point = [-2.8, 56.34]

export function seedCourses(): Course[] {
  const club = (id: number, name: string): Club => ({
    id: uuids(900 + id)(),
    name,
    city: 'Teskmouth',
    favouritedBy: new Set(id === 1 ? ['player-1'] : []),
  })
  const nines = club(4, 'Two Rivers Golf Club')
  return [
    makeCourse(1, club(1, 'Tesk Links'), 'Tesk Links', [4, 3, 5]),
    makeCourse(2, club(2, 'Moorland Park'), 'Moorland Park', [4, 4, 3], { stage: 'waiting' }),
    makeCourse(3, club(3, 'Harbour View'), 'Harbour View', [3, 4, 4], { stage: 'preparing' }),
    makeCourse(4, nines, 'North Nine', [4, 3, 4, 5, 4, 3, 4, 4, 5], { isNine: true }),
    makeCourse(5, nines, 'South Nine', [5, 4, 4, 3, 4, 4, 3, 4, 5], { isNine: true }),
    makeCourse(6, club(6, 'Great Heath'), 'Great Heath', [], drawLarge(uuids(16))),
  ]
}

// The course with 20,000 map elements takes a moment to make, so it is made once.
let generated: ReturnType<typeof generateCourse> | undefined

function drawLarge(nextId: () => string): DrawnCourse {
  generated ??= generateCourse()
  const { input } = generated
  const { golf, revision: _, ...rows } = generated.rows
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters } = input
  const project = makeCanvasProjector(input, canvasSize, osmShiftMeters)
  return {
    frame: { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters },
    holes: (input.holeRoutings ?? []).map(({ number, par, handicap, line }) =>
      holeOf({ id: nextId(), number, par: par ?? 4, handicap: handicap ?? number, line }, project),
    ),
    // Published changes reshape these.
    golf: structuredClone(golf ?? []),
    rows,
  }
}

export function makeCourse(
  family: number,
  club: Club,
  name: string,
  pars: number[],
  more: Partial<Course> = {},
): Course {
  const nextId = uuids(family)
  const id = nextId()
  const center: Point = [place[0] + family * 0.05, place[1]]
  return {
    id,
    club,
    name,
    stage: 'ready',
    isNine: false,
    teeId: nextId(),
    ...drawCourse(center, pars, nextId),
    look: {},
    revision: 1,
    history: [
      {
        id: nextId(),
        version: 1,
        source: 'seed',
        author: 'Tesk Golf',
        publishedAt: '2026-03-02T10:00:00.000Z',
        changes: [],
      },
    ],
    cardFields: new Map(),
    drafts: new Map(),
    published: new Map(),
    mapPolls: 0,
    terrain: { datasets: [], build: null, view: null },
    ...more,
  }
}

export function findCourse(state: State, id: string | null | undefined): Course {
  const found = state.courses.find(one => one.id === id?.toLowerCase())
  if (!found) throw notFound('Course')
  return found
}

/** The holes of a course, or of two nines played one after the other. */
export function holesPlayed(front: Course, back: Course | null): DrawnHole[] {
  const behind = (back?.holes ?? []).map(hole => {
    const number = hole.number + front.holes.length
    return { ...hole, number, layout: { ...hole.layout, holeNumber: number } }
  })
  return [...front.holes, ...behind]
}

/** A field of the card as corrected, else as it was seeded. */
export const cardField = (
  course: Course,
  table: string,
  rowId: string,
  field: string,
  seed: unknown,
) => {
  const key = `${table}:${rowId}:${field}`
  return course.cardFields.has(key) ? course.cardFields.get(key) : seed
}

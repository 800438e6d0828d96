/** Courses that players add to the directory, and what players changed in it. */
import type { Point } from '../../course/geometry/point'
import { type Course, makeCourse } from './courses'
import { latLon } from './directory'
import { Refusal, type RouteGroup, type SignedInCall } from './routing'
import type { State } from './state'

function addCourse(state: State, body: SignedInCall['body']): Course {
  const { name, clubName, footprint, parentCourseId } = body?.course ?? {}
  if (!name) throw new Refusal(400, 'The course needs a name', 'bad_request')
  const parent = state.courses.find(({ id }) => id === parentCourseId)
  const club = parent?.club ?? {
    id: state.nextId('club'),
    name: clubName ?? name,
    city: 'Teskmouth',
    favouritedBy: new Set<string>(),
  }
  const [seeded] = state.courses
  const center: Point = footprint
    ? [footprint.centerLon, footprint.centerLat]
    : seeded!.frame.center
  const pars = ((body.holes ?? []) as { par: number | null }[]).map(({ par }) => par ?? 4)
  const course = makeCourse(100 + state.courses.length, club, name, pars, { stage: 'waiting' })
  course.frame = { ...course.frame, center }
  state.courses.push(course)
  return course
}

const changesOf = ({ history }: Course) =>
  history.flatMap(({ changes, ...version }) =>
    (changes as object[]).map(change => ({ ...version, ...change })),
  )

export const proposalRoutes: RouteGroup = {
  signedIn: {
    'POST /api/edits/directory/courses': ({ state, body }) => {
      const wanted = String(body?.course?.name ?? '').toLowerCase()
      const similar = state.courses
        .filter(({ name }) => wanted && name.toLowerCase().includes(wanted))
        .map(({ id, name, club }) => ({ id, name, clubName: club.name, km: 0 }))
      if (similar.length > 0 && !body.force) return { proposed: false, similar }
      return { proposed: true, courseId: addCourse(state, body).id }
    },
    'POST /api/directory/courses': ({ state, body }) => {
      const { id, name } = addCourse(state, { course: body })
      return { id, name }
    },
    'GET /api/edits/directory/edited': ({ state, account }) => ({
      items: state.courses
        .filter(({ history }) => history.some(({ authorId }) => authorId === account.id))
        .map(course => ({ id: course.id, name: course.name, ...latLon(course) })),
    }),
    'GET /api/edits/courses/:id': ({ state, params }) => {
      const course = state.courses.find(({ id }) => id === params.id)
      return { items: course ? changesOf(course) : [] }
    },
  },
}

/** Joining listings of one course, or of one club, into one. */
import { findCourse } from './courses'
import { parOf } from './directory'
import { notFound, type RouteGroup } from './routing'
import type { State } from './state'

const idsOf = (query: URLSearchParams) => (query.get('ids') ?? '').split(',')

function findClub(state: State, id: string) {
  const courses = state.courses.filter(({ club }) => club.id === id)
  if (!courses[0]) throw notFound('Club')
  return { club: courses[0].club, courses }
}

export const mergeRoutes: RouteGroup = {
  admin: {
    'GET /api/directory/merges/preview': ({ state, query }) => {
      const courses = idsOf(query).map(id => findCourse(state, id))
      const first = courses[0]!.id
      return {
        listings: courses.map(course => ({
          courseId: course.id,
          name: course.name,
          clubName: course.club.name,
          holes: course.holes.length,
          par: parOf(course),
          tees: 1,
          designer: 'A. Tesk',
          played: 0,
        })),
        defaults: { survivorId: first, nameFrom: first, cardFrom: first },
      }
    },
    'POST /api/directory/merges': ({ state, body }) => {
      const survivor = findCourse(state, body.survivorId)
      const { name } = findCourse(state, body.nameFrom)
      const { holes } = findCourse(state, body.cardFrom)
      const merged = (body.courseIds as string[])
        .map(id => findCourse(state, id))
        .filter(course => course !== survivor)
      state.courses = state.courses.filter(course => !merged.includes(course))
      const earlier = survivor.name
      Object.assign(survivor, { name, holes })
      return {
        merged: merged.map(course => ({ name: course.name })),
        survivor: { name: earlier },
        name,
        refused: [],
      }
    },
    'GET /api/directory/merges/clubs/preview': ({ state, query }) => {
      const clubs = idsOf(query).map(id => findClub(state, id))
      const first = clubs[0]!.club.id
      return {
        listings: clubs.map(({ club, courses }) => ({
          clubId: club.id,
          name: club.name,
          address: `1 Fairway Road, ${club.city}`,
          town: club.city,
          courses: courses.map(({ name }) => ({ name })),
          played: 0,
          favourites: club.favouritedBy.size,
        })),
        defaults: { survivorId: first, nameFrom: first, addressFrom: first },
      }
    },
    'POST /api/directory/merges/clubs': ({ state, body }) => {
      const { club: survivor } = findClub(state, body.survivorId)
      const { name } = findClub(state, body.nameFrom).club
      const merged = (body.clubIds as string[])
        .map(id => findClub(state, id))
        .filter(({ club }) => club !== survivor)
      for (const { courses } of merged) for (const course of courses) course.club = survivor
      const earlier = survivor.name
      survivor.name = name
      return {
        merged: merged.map(({ club, courses }) => ({ name: club.name, courses: courses.length })),
        survivor: { name: earlier },
        name,
      }
    },
  },
}

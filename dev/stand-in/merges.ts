/** Joining listings of one course, or of one club, into one. Any player may. */
import type { MergeListings } from '../../course/draft/draft-change'
import type {
  ClubMergePreview,
  ClubMergeResult,
  MergePreview,
  MergeResult,
} from '../../server/types/directory-merges'
import { nameOf, parOf } from './directory'
import { notFound, Refusal, type RouteGroup } from './routing'
import type { State } from './state'
import { type Course, findCourse } from './world/course/course'

const idsOf = (query: URLSearchParams) => (query.get('ids') ?? '').split(',')

function findClub(state: State, id: string) {
  const courses = state.courses.filter(({ club }) => club.id === id)
  if (!courses[0]) throw notFound('Club')
  return { club: courses[0].club, courses }
}

const playedOn = ({ rounds }: State, course: Course) =>
  rounds.filter(({ courseId }) => courseId === course.id).length

const most = <Item>(items: Item[], worth: (item: Item) => number) =>
  items.reduce((best, item) => (worth(item) > worth(best) ? item : best))

function atLeastTwo<Item>(items: Item[]): Item[] {
  if (new Set(items).size > 1) return items
  throw new Refusal(400, 'A merge takes two listings or more', 'bad_request')
}

export function mergeListings(state: State, merge: Omit<MergeListings, 'op'>): MergeResult {
  const courses = atLeastTwo(merge.courseIds.map(id => findCourse(state, id)))
  const survivor = findCourse(state, merge.survivorId)
  const name = nameOf(findCourse(state, merge.nameFrom))
  const { holes, tees, hasCard, cardFields } = findCourse(state, merge.cardFrom)
  const others = courses.filter(course => course !== survivor)
  // A course that is played as half of another cannot go.
  const refused = others.filter(({ isNine }) => isNine !== survivor.isNine)
  const merged = others.filter(course => !refused.includes(course))
  state.courses = state.courses.filter(course => !merged.includes(course))
  for (const round of state.rounds) {
    if (merged.some(({ id }) => id === round.courseId)) round.courseId = survivor.id
  }
  const earlier = nameOf(survivor)
  Object.assign(survivor, { name, holes, tees, hasCard, cardFields: new Map(cardFields) })
  survivor.cardFields.delete(`courses:${survivor.id}:name`)
  return {
    merged: merged.map(course => ({ name: nameOf(course) })),
    survivor: { name: earlier },
    name,
    refused: refused.map(course => ({
      name: nameOf(course),
      why: course.isNine ? 'it is one of its club’s nines' : 'it is no nine',
    })),
  }
}

export const mergeRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/merges/preview': ({ state, query }): MergePreview => {
      const courses = idsOf(query).map(id => findCourse(state, id))
      const withCard = courses.filter(({ hasCard }) => hasCard)
      const survivor = most(courses, course => playedOn(state, course)).id
      return {
        listings: courses.map(course => {
          const card = {
            holes: course.holes.length,
            par: course.hasCard ? parOf(course) : null,
            tees: course.hasCard ? course.tees.length : 0,
          }
          return {
            courseId: course.id,
            name: nameOf(course),
            clubName: course.club.name,
            ...card,
            designer: course.designer,
            played: playedOn(state, course),
            ...(course.hasCard && { card }),
          }
        }),
        defaults: {
          survivorId: survivor,
          nameFrom: survivor,
          cardFrom: withCard.find(({ id }) => id === survivor)?.id ?? withCard[0]?.id ?? survivor,
        },
      }
    },
    'POST /api/directory/merges': ({ state, body }) => mergeListings(state, body),
    'GET /api/directory/merges/clubs/preview': ({ state, query }): ClubMergePreview => {
      const clubs = idsOf(query).map(id => findClub(state, id))
      const survivorId = most(clubs, ({ courses }) => courses.length).club.id
      return {
        listings: clubs.map(({ club, courses }) => ({
          clubId: club.id,
          name: club.name,
          address: club.address,
          town: club.city,
          courses: courses.map(course => ({ name: nameOf(course) })),
          played: courses.reduce((sum, course) => sum + playedOn(state, course), 0),
          favourites: club.favouritedBy.size,
        })),
        defaults: { survivorId, nameFrom: survivorId, addressFrom: survivorId },
      }
    },
    'POST /api/directory/merges/clubs': ({ state, body }): ClubMergeResult => {
      const clubs = atLeastTwo((body.clubIds as string[]).map(id => findClub(state, id)))
      const { club: survivor } = findClub(state, body.survivorId)
      const { name } = findClub(state, body.nameFrom).club
      const { address, city, state: region } = findClub(state, body.addressFrom).club
      const merged = clubs.filter(({ club }) => club !== survivor)
      for (const { club, courses } of merged) {
        for (const course of courses) course.club = survivor
        for (const player of club.favouritedBy) survivor.favouritedBy.add(player)
      }
      const earlier = survivor.name
      Object.assign(survivor, { name, address, city, state: region })
      return {
        merged: merged.map(({ club, courses }) => ({ name: club.name, courses: courses.length })),
        survivor: { name: earlier },
        name,
      }
    },
  },
}

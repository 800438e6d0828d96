/** Courses that players built and published, with their versions. */
import type { CourseRecords } from '../../../server/types/courses'
import { courseImage } from '../courses/course-image'
import { parOf, playerCard } from '../courses/directory'
import { Reply } from '../refusal'
import type { RouteGroup } from '../routing'
import { findRow, pageOf } from '../rows'
import type { State } from '../state'
import { uploadAddress } from '../uploads'
import { findCourse, greatHeathBuild } from '../world/course/course'
import { people } from '../world/players/people'
import type { PublishedCourse } from '../world/published-courses'

/** The best rounds on a course, as strokes over or under its par. */
export const recordsToPar = [-4, -2, -2, 0, 1, 1, 3]

export const findPublished = (state: State, id: string | undefined) =>
  findRow(state.publishedCourses, id, 'Course')

const withCard = (state: State, { id, title, directoryCourseId }: PublishedCourse) => ({
  id,
  title,
  directoryCourseId,
  ...playerCard(findCourse(state, directoryCourseId)),
})

const list = (state: State, courses: PublishedCourse[], query: URLSearchParams) => {
  const text = (query.get('search') ?? '').toLowerCase()
  const found = courses.filter(({ title }) => title.toLowerCase().includes(text))
  const { items, total } = pageOf(found, query)
  return { items: items.map(course => withCard(state, course)), total }
}

export const publishedCourseRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/course-image': () =>
      new Reply(200, courseImage(), { 'Content-Type': 'image/png' }),
  },
  signedIn: {
    'GET /api/courses': ({ state, account, query }) =>
      list(
        state,
        state.publishedCourses.filter(({ ownerId }) => ownerId === account.id),
        query,
      ),
    'GET /api/courses/favourites': ({ state, account, query }) =>
      list(
        state,
        state.publishedCourses.filter(({ favouritedBy }) => favouritedBy.includes(account.id)),
        query,
      ),
    'GET /api/courses/:id': ({ state, params, address }) => ({
      course: {
        ...withCard(state, findPublished(state, params.id)),
        courseImageUrl: `${address}/api/files/course-image`,
      },
    }),
    'PATCH /api/courses/:id': ({ state, params, body }) => {
      const course = findPublished(state, params.id)
      const { title = course.title, ue5Import = course.ue5Import } = body
      Object.assign(course, { title, ue5Import })
      return { course: withCard(state, course) }
    },
    'DELETE /api/courses/:id': ({ state, params }) => {
      const course = findPublished(state, params.id)
      state.publishedCourses.splice(state.publishedCourses.indexOf(course), 1)
    },
    'PUT /api/courses/:id/favourite': ({ state, params, account }) => {
      const { favouritedBy } = findPublished(state, params.id)
      if (!favouritedBy.includes(account.id)) favouritedBy.push(account.id)
    },
    'DELETE /api/courses/:id/favourite': ({ state, params, account }) => {
      const course = findPublished(state, params.id)
      course.favouritedBy = course.favouritedBy.filter(id => id !== account.id)
    },
    'GET /api/courses/:id/records': ({ state, params, query }): CourseRecords => {
      const { directoryCourseId, versions } = findPublished(state, params.id)
      const par = parOf(findCourse(state, directoryCourseId))
      const isPlayed = versions.some(({ isActive }) => isActive)
      const entries = recordsToPar.map((toPar, index) => ({
        // Equal scores share a rank.
        rank: recordsToPar.indexOf(toPar) + 1,
        displayName: people[index * 3]!.displayName,
        teeId: index % 3 === 1 ? 'Blue' : 'White',
        strokes: par + toPar,
        toPar,
        roundId: `record-${index + 1}`,
      }))
      const limit = Number(query.get('limit') ?? 5)
      return { presetName: 'Tour', entries: isPlayed ? entries.slice(0, limit) : [] }
    },
    'GET /api/courses/:id/versions': ({ state, params }) => ({
      items: findPublished(state, params.id).versions,
    }),
    'GET /api/courses/:id/versions/:version/download': ({ state, params, query, address }) => {
      const { directoryCourseId, versions } = findPublished(state, params.id)
      const { packageKeys } = findRow(versions, params.version, 'Version')
      const key = packageKeys?.[query.get('platform') ?? ''] ?? Object.values(packageKeys ?? {})[0]
      if (key) return { downloadUrl: uploadAddress(address, key) }
      return { downloadUrl: `${address}/api/files/runtime-package/${directoryCourseId}.zip` }
    },
    'PATCH /api/courses/:id/versions/:version': ({ state, params, body }) => {
      const { versions } = findPublished(state, params.id)
      const version = findRow(versions, params.version, 'Version')
      // A course plays one version at a time.
      if (body.isActive) for (const other of versions) other.isActive = false
      return Object.assign(version, body, { id: version.id })
    },
    'DELETE /api/courses/:id/versions/:version': ({ state, params }) => {
      const { versions } = findPublished(state, params.id)
      versions.splice(versions.indexOf(findRow(versions, params.version, 'Version')), 1)
    },
    // Of the large course alone was a build kept.
    'GET /api/courses/builds/:build/map': ({ params, address }) =>
      params.build === greatHeathBuild
        ? {
            downloadUrl: `${address}/api/files/built-maps/${greatHeathBuild}`,
            canvasSizeMeters: 2000,
          }
        : { downloadUrl: null },
  },
}

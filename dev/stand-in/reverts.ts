/**
 * Taking published changes back. The history says so; the course itself keeps its shapes,
 * because the stand-in server remembers no earlier state of them.
 */

import type { RouteGroup, SignedInCall } from './routing'
import { findRow } from './rows'
import { type Course, findCourse } from './world/course/course'

type Change = { id: string; reverted?: boolean }

const changesOf = ({ history }: Course) => history.flatMap(version => version.changes as Change[])

function revert({ state, account }: SignedInCall, course: Course, changes: Change[]) {
  const standing = changes.filter(change => !change.reverted)
  if (standing.length > 0) {
    for (const change of standing) change.reverted = true
    course.revision++
    course.history.unshift({
      id: state.nextId('changeset'),
      version: course.revision,
      source: 'revert',
      author: account.displayName,
      authorId: account.id,
      publishedAt: new Date().toISOString(),
      changes: standing.map(change => ({ ...change, id: state.nextId('change') })),
    })
  }
  return { reverted: standing.length, failed: 0 }
}

function revertVersion(call: SignedInCall) {
  const course = findCourse(call.state, call.params.id)
  const version = findRow(course.history, call.params.version, 'Version')
  return revert(call, course, version.changes as Change[])
}

const changesBy = (course: Course, authorId: string | undefined) =>
  course.history
    .filter(version => version.authorId === authorId && version.source !== 'revert')
    .flatMap(version => version.changes as Change[])

export const revertRoutes: RouteGroup = {
  signedIn: {
    'POST /api/course-history/:id/versions/:version/put-back': call => ({
      ...revertVersion(call),
      refused: [],
    }),
    'POST /api/course-history/:id/changes/put-back': call => {
      const course = findCourse(call.state, call.params.id)
      const ids = new Set<string>(call.body?.changeIds)
      const chosen = changesOf(course).filter(({ id }) => ids.has(id))
      return { ...revert(call, course, chosen), refused: [] }
    },
  },
  admin: {
    'POST /api/course-history/:id/versions/:version/revert': revertVersion,
    'POST /api/course-history/:id/authors/:author/revert': call => {
      const course = findCourse(call.state, call.params.id)
      return revert(call, course, changesBy(course, call.params.author))
    },
    // No course here differs from OpenStreetMap, so there is nothing to take over.
    'POST /api/course-history/:id/sources/:feature/revert-to-osm': () => undefined,
    'POST /api/edits/admin/authors/:author/revert': call => {
      const results = call.state.courses.map(course =>
        revert(call, course, changesBy(course, call.params.author)),
      )
      return { reverted: results.reduce((sum, { reverted }) => sum + reverted, 0), failed: 0 }
    },
  },
}

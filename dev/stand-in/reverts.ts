/**
 * Taking published changes back. The history says so; the course itself keeps its shapes,
 * because the stand-in server remembers no earlier state of them.
 */

import type { HistoryChange, OsmDifference } from '../../server/types/course-history'
import { notFound, type RouteGroup, type SignedInCall } from './routing'
import { findRow } from './rows'
import { type Course, findCourse } from './world/course/course'

type Change = Pick<HistoryChange, 'id' | 'reverted'> & Partial<HistoryChange>

function publishRevert({ state, account }: SignedInCall, course: Course, changes: Change[]) {
  course.revision++
  course.history.unshift({
    id: state.nextId('changeset'),
    version: course.revision,
    source: 'revert',
    author: account.displayName,
    authorId: account.id,
    publishedAt: new Date().toISOString(),
    changes: changes.map(change => ({ ...change, id: state.nextId('change') })),
  })
}

const changesOf = ({ history }: Course) => history.flatMap(version => version.changes as Change[])

function revert(call: SignedInCall, course: Course, changes: Change[]) {
  const standing = changes.filter(change => !change.reverted)
  if (standing.length > 0) {
    for (const change of standing) change.reverted = true
    publishRevert(call, course, standing)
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
    'GET /api/course-history/:id/osm-diff': ({ state, params }) => ({
      differences: findCourse(state, params.id).osmDifferences,
    }),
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
    'POST /api/course-history/:id/sources/:feature/revert-to-osm': call => {
      const course = findCourse(call.state, call.params.id)
      const field = call.body?.field ?? null
      const isMeant = (one: OsmDifference) =>
        one.featureId === call.params.feature && one.field === field
      const change = course.osmDifferences.find(isMeant)
      if (!change) throw notFound('Difference')
      course.osmDifferences = course.osmDifferences.filter(one => one !== change)
      publishRevert(call, course, [
        {
          id: change.featureId,
          table: 'osm.corrections',
          field: field ?? 'deleted',
          kind: 'setField',
          before: change.value,
          after: change.osm,
        },
      ])
    },
    'POST /api/edits/admin/authors/:author/revert': call => {
      const results = call.state.courses.map(course =>
        revert(call, course, changesBy(course, call.params.author)),
      )
      return { reverted: results.reduce((sum, { reverted }) => sum + reverted, 0), failed: 0 }
    },
  },
}

/** Taking published changes back, as a new version of the course. */

import type { HistoryChange, OsmDifference } from '../../../server/types/course-history'
import { notFound } from '../refusal'
import type { RouteGroup, SignedInCall } from '../routing'
import { findRow } from '../rows'
import { type Course, findCourse } from '../world/course/course'
import type { Row } from '../world/row'
import { settleTeeNames } from './changed-card'
import { isRemoval, isSameThing } from './check-changes'
import { type HistoryRecord, partsOf } from './history-records'
import { putPlantsBack } from './plants-put-back'
import { publishVersion } from './publish-version'
import { putBack } from './put-back'

const changesOf = (version: Row) => version.changes as HistoryChange[]

/** The latest first, as they have to go back. */
const latestFirst = (versions: readonly Row[]) =>
  versions.flatMap(version => changesOf(version).toReversed())

function revert(call: SignedInCall, course: Course, changes: readonly HistoryChange[]) {
  const standing = changes.filter(change => !change.reverted)
  for (const version of course.history) {
    putPlantsBack(course, Number(version.version), changesOf(version), standing)
  }
  const isAlignment = ({ table }: HistoryChange) => table === 'course.surveyOffset'
  // Outlines were kept as they lay before the map was lined up.
  const inTurn = [...standing.filter(isAlignment), ...standing.filter(one => !isAlignment(one))]
  for (const change of inTurn) {
    change.reverted = true
    putBack(course, change, call.state)
  }
  settleTeeNames(course)
  if (standing.length > 0) {
    publishVersion(call, course, standing.toReversed(), { source: 'revert' })
  }
  return { reverted: standing.length, failed: 0 }
}

/** Leaves alone what a later version has changed. */
function revertUnlessChanged(
  call: SignedInCall,
  course: Course,
  changes: readonly HistoryChange[],
) {
  const refused = changes.flatMap(change => {
    const since = changedSince(course, change, changes)
    return since ? { changeId: change.id, version: since.version, author: since.author } : []
  })
  const isLeftAlone = ({ id }: HistoryChange) => refused.some(({ changeId }) => changeId === id)
  const free = changes.filter(change => !isLeftAlone(change))
  return { ...revert(call, course, free), refused }
}

/**
 * The latest version that did, unless that was taken back itself. It may be the change's own, where what
 * followed there does not go back along with it.
 */
function changedSince(
  { history }: Course,
  change: HistoryChange,
  goingBack: readonly HistoryChange[],
) {
  const isAgainst = (later: HistoryChange) =>
    !later.reverted &&
    (isRenumbered(change, later) ||
      partsOf(later).some(done => partsOf(change).some(part => isBuiltOn(part, done))))
  const own = history.findIndex(version => changesOf(version).includes(change))
  const later = history
    .slice(0, own)
    .find(version => version.source !== 'revert' && changesOf(version).some(isAgainst))
  const made = changesOf(history[own]!)
  const followed = made.slice(made.indexOf(change) + 1).filter(one => !goingBack.includes(one))
  return later ?? (followed.some(isAgainst) ? history[own] : undefined)
}

function isBuiltOn(change: HistoryRecord, later: HistoryRecord) {
  // An opening that was filled can be cut out again, whatever became of the shape around it.
  if (change.field === 'geometry' && change.after === null) return false
  // What was added would go with all that was changed of it, and rows of the map go back whole.
  const isWhole =
    (change.kind === 'add' && change.field !== 'clubId') ||
    change.table === 'directory.feature_fields'
  return isSameThing(later, change) && (isWhole || isRemoval(later) || later.field === change.field)
}

/** What stands on a hole goes by the hole's number. */
const isRenumbered = (change: HistoryChange, later: HistoryChange) =>
  change.table === 'directory.hole_elements' && later.table === 'directory.hole_order'

function versionOf(call: SignedInCall) {
  const course = findCourse(call.state, call.params.id)
  const version = findRow(course.history, call.params.version, 'Version')
  return { course, changes: latestFirst([version]) }
}

const changesBy = (course: Course, authorId: string | undefined) =>
  latestFirst(
    course.history.filter(({ authorId: by, source }) => by === authorId && source !== 'revert'),
  )

export const revertRoutes: RouteGroup = {
  signedIn: {
    'GET /api/course-history/:id/osm-diff': ({ state, params }) => ({
      differences: findCourse(state, params.id).osmDifferences,
    }),
    'POST /api/course-history/:id/versions/:version/put-back': call => {
      const { course, changes } = versionOf(call)
      return revertUnlessChanged(call, course, changes)
    },
    'POST /api/course-history/:id/changes/put-back': call => {
      const course = findCourse(call.state, call.params.id)
      const ids = new Set<string>(call.body?.changeIds)
      const chosen = latestFirst(course.history).filter(({ id }) => ids.has(id))
      return revertUnlessChanged(call, course, chosen)
    },
  },
  admin: {
    'POST /api/course-history/:id/versions/:version/revert': call => {
      const { course, changes } = versionOf(call)
      return revert(call, course, changes)
    },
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
      const record = {
        table: 'osm.corrections',
        field: field ?? 'deleted',
        kind: 'setField',
        before: change.value,
        after: change.osm,
      }
      publishVersion(call, course, [record], { source: 'revert' })
    },
    'POST /api/edits/admin/authors/:author/revert': call => {
      const results = call.state.courses.map(course =>
        revert(call, course, changesBy(course, call.params.author)),
      )
      return { reverted: results.reduce((sum, { reverted }) => sum + reverted, 0), failed: 0 }
    },
  },
}

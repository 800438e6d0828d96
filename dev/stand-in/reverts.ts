/** Taking published changes back: of the card, the look, golf shapes and what stands on the holes. */

import { isPair, isPlainObject } from '../../course/catalogs/json-value'
import type {
  GroundBlockChange,
  LayoutOp,
  RockEdit,
  ShapeSettingChange,
  TreeEdit,
} from '../../course/draft/draft-change'
import { layoutElementOfKey } from '../../course/draft/layout-words'
import type { Ring } from '../../course/geometry/point'
import type { CurveRecord } from '../../course/sources/document/document'
import type { HistoryChange, OsmDifference } from '../../server/types/course-history'
import type { HoleElement } from '../../server/types/directory-course'
import type { MetreOffset } from '../../server/types/terrain-canvas'
import { applyChanges, isCardTable } from './apply-changes'
import { reorderHoles } from './changed-card'
import { nameOf } from './check-changes'
import { joinPieces } from './golf-shapes'
import type { HistoryRecord } from './history-records'
import { hasRow, putRowBack, takeRowOff } from './map-rows'
import { mergedListings, partListings } from './merges'
import { putRockBack, putTreesBack } from './placed-things'
import { publishVersion } from './publish-version'
import { notFound, type RouteGroup, type SignedInCall } from './routing'
import { findRow } from './rows'
import type { State } from './state'
import { type Course, findCourse } from './world/course/course'

type Change = Pick<HistoryChange, 'id' | 'reverted'> & Partial<HistoryChange>

const changesOf = ({ history }: Course) => history.flatMap(version => version.changes as Change[])

const plain = (value: unknown) =>
  (isPlainObject(value) && 'value' in value ? value.value : value) ?? null

function putBack(state: State, course: Course, change: Change) {
  const { table = '', targetId, field = '', before, after } = change
  if (isCardTable(table) && targetId) {
    course.cardFields.set(`${table}:${targetId}:${field}`, plain(before) as string)
  }
  if (table === 'tees' && change.kind === 'add') {
    applyChanges(course, [{ op: 'removeTee', name: String(after) }])
  }
  if (table === 'tees' && change.kind === 'remove') {
    const place = course.formerTees.findLastIndex(({ name }) => name === before)
    if (place >= 0) course.tees.push(...course.formerTees.splice(place, 1))
  }
  if (table === 'course.look' && isPlainObject(after)) {
    const { [field]: _, ...rest } = course.look
    const value = plain(before)
    course.look = value === null ? rest : { ...rest, [field]: String(value) }
  }
  if (table === 'directory.tree_tiles') putTreesBack(course, after as TreeEdit)
  if (table === 'holes' && change.kind === 'add') {
    course.holes = course.holes.filter(({ number }) => number !== after)
  }
  if (field === 'clubId' || (table === 'clubs' && change.kind === 'add')) {
    course.club = course.formerClubs.pop() ?? course.club
  }
  if (table === mergedListings) partListings(state, course, change)
  if (table === 'directory.hole_order') putOrderBack(course, (after as { order: number[] }).order)
  const isOnMap = table === 'directory.landmarks' || table === 'directory.features'
  const isAdded = change.kind === 'add' && (isOnMap || table === 'directory.feature_fields')
  if (isAdded && targetId) takeRowOff(course, targetId)
  // A thing may have been taken away under two of its names.
  const isGone = isOnMap && field === 'deleted' && targetId && !hasRow(course, targetId)
  if (targetId && (isGone || field.startsWith('v/'))) putRowBack(course, targetId)
  const isSetting = settings.includes(field)
  if (isSetting && isPlainObject(after)) putSettingBack(course, field, after, before)
  if (table === 'directory.scenery_pieces') putRockBack(course, after as RockEdit)
  if (table === 'directory.golf_shapes') putShapeBack(course, change)
  if (table === 'directory.hole_elements') applyChanges(course, elementsPutBack(change))
}

const settings = ['surveyOffset', 'canopyOffset', 'overlayOffset', 'groundBlock', 'shapeSetting']

function putOrderBack(course: Course, order: readonly number[]) {
  const numbers = course.holes.map(({ number }) => number)
  reorderHoles(
    course,
    // Holes that were added since stay.
    numbers.map(number => numbers[order.indexOf(number)] ?? number),
  )
}

function putSettingBack(course: Course, field: string, after: object, before: unknown) {
  const { overlay } = after as { overlay?: string }
  if (field === 'surveyOffset') course.alignment.shapes = (before ?? null) as MetreOffset | null
  else if (field === 'canopyOffset') {
    course.alignment.canopy = (before ?? null) as MetreOffset | null
  } else if (field === 'shapeSetting') {
    const value = String(before ?? '')
    applyChanges(course, [{ ...(after as ShapeSettingChange), op: 'shapeSetting', value }])
  } else if (field === 'groundBlock') {
    const deltasCm = (before ?? []) as number[]
    applyChanges(course, [{ ...(after as GroundBlockChange), op: 'groundBlock', deltasCm }])
  } else if (before) course.alignment.imagery[overlay!] = before as MetreOffset
  else delete course.alignment.imagery[overlay!]
}

type StoredRing = { coordinates?: Ring[]; ring?: number; curve?: CurveRecord }

function putShapeBack(course: Course, { targetId, field, before }: Change) {
  const shape = course.golf.find(({ id }) => id === targetId)
  if (!shape) return
  joinPieces(course, shape)
  if (field === 'shape') shape.removed = true
  if (field === 'deleted') shape.removed = false
  const { coordinates, ring = 0, curve } = (before ?? {}) as StoredRing
  const stored = shape.rings[ring]
  if (field !== 'geometry' || !coordinates?.[0] || !stored) return
  stored.points = coordinates[0]
  if (curve) stored.curve = curve
  else delete stored.curve
}

/** The change of the layout that undoes this one. */
function elementsPutBack({ targetId: key, kind, field, before, subject }: Change): LayoutOp[] {
  if (!key) return []
  if (kind === 'add') return [{ op: 'layoutRemove', key }]
  const { holeNumber = 0, label = null } = subject ?? {}
  if (kind === 'remove') {
    const gone = before as HoleElement | undefined
    if (!gone) return []
    const { lon, lat, ...element } = gone
    const hole = layoutElementOfKey(key).hole ?? holeNumber
    return [
      {
        ...element,
        op: 'layoutAdd',
        ref: key,
        label: gone.label ?? null,
        holeNumber: hole,
        at: { lon, lat },
      },
    ]
  }
  if (field !== 'position') return [{ op: 'layoutRetag', key, [field!]: before }]
  if (!isPair(before)) return []
  const elementKind = (subject?.elementKind ?? 'teeBox') as HoleElement['kind']
  const to = { lon: before[0], lat: before[1] }
  return [{ op: 'layoutMove', key, kind: elementKind, label, holeNumber, to }]
}

function revert(call: SignedInCall, course: Course, changes: Change[]) {
  const standing = changes.filter(change => !change.reverted)
  if (standing.length > 0) {
    for (const change of standing.toReversed()) {
      change.reverted = true
      putBack(call.state, course, change)
    }
    publishVersion(call, course, standing, { source: 'revert' })
  }
  return { reverted: standing.length, failed: 0 }
}

function versionOf(call: SignedInCall) {
  const course = findCourse(call.state, call.params.id)
  const version = findRow(course.history, call.params.version, 'Version')
  return { course, changes: version.changes as Change[] }
}

function revertVersion(call: SignedInCall) {
  const { course, changes } = versionOf(call)
  return revert(call, course, changes)
}

/** What a later change of the same stands under; what is set for the whole course has no row to go by. */
function namesOf(change: Change): string[] {
  const { table = '', targetId, kind } = change
  const isOfCourse = table.startsWith('course.') || table === 'directory.hole_order'
  if (!targetId) return isOfCourse ? [nameOf(change as HistoryRecord)] : []
  return [
    nameOf(change as HistoryRecord),
    targetId,
    ...(kind === 'remove' ? [`no ${targetId}`] : []),
  ]
}

/** What was added would go with all that was changed of it, and rows of the map go back whole. */
const isWhole = ({ kind, table }: Change) => kind === 'add' || table === 'directory.feature_fields'

/** Leaves alone what somebody changed since. */
function revertUnlessChanged(call: SignedInCall, course: Course, changes: Change[]) {
  const later = new Map<string, { version: number; author: string }>()
  const refused: { changeId: string; version: number; author: string }[] = []
  const free: Change[] = []
  for (const { version, author, source, changes: made } of course.history) {
    for (const change of made as Change[]) {
      if (!changes.includes(change)) continue
      const [own = '', thing = ''] = namesOf(change)
      const since = later.get(isWhole(change) ? thing : own) ?? later.get(`no ${thing}`)
      if (since) refused.push({ changeId: change.id, ...since })
      else free.push(change)
    }
    if (source === 'revert') continue
    const standing = (made as Change[]).filter(({ reverted }) => !reverted)
    for (const name of standing.flatMap(namesOf)) {
      if (!later.has(name)) later.set(name, { version: Number(version), author: String(author) })
    }
  }
  return { ...revert(call, course, free), refused }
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
    'POST /api/course-history/:id/versions/:version/put-back': call => {
      const { course, changes } = versionOf(call)
      return revertUnlessChanged(call, course, changes)
    },
    'POST /api/course-history/:id/changes/put-back': call => {
      const course = findCourse(call.state, call.params.id)
      const ids = new Set<string>(call.body?.changeIds)
      const chosen = changesOf(course).filter(({ id }) => ids.has(id))
      return revertUnlessChanged(call, course, chosen)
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

/** The player's draft of a course, its submission and the versions that come of it. */
import { randomUUID } from 'node:crypto'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { changeClub, findClub, findClubConflicts } from '../courses/shared-club'
import { Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Club, type Course, findCourse, newClub } from '../world/course/course'
import { changePlants } from '../world/course/placed-things'
import { applyChanges, inTurn } from './apply-changes'
import { teeBoxesGone } from './changed-card'
import { findConflicts, findRefused } from './check-changes'
import { patchDraft, publishOnce, putDraft, readDraft, stampAfter } from './draft-rules'
import { withElementKeys } from './element-keys'
import { historyRecords, newTypesOf, tellNewTypes, tellRemovalsTogether } from './history-records'
import { mergeListings } from './merges'
import { publishVersion } from './publish-version'
import { shapeSubjects } from './shape-subjects'
import { asStored } from './stored-places'

const versionsPerPage = 20

export const submitRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/editor/draft': ({ state, params, account }) =>
      readDraft(findCourse(state, params.id), account.id),
    'PUT /api/directory/:id/editor/draft': ({ state, params, account, body }) =>
      putDraft(findCourse(state, params.id), account.id, body),
    'PATCH /api/directory/:id/editor/draft': ({ state, params, account, body }) =>
      patchDraft(findCourse(state, params.id), account.id, body),

    'POST /api/directory/:id/changesets': call => {
      const { state, params, account, body, header } = call
      const course = findCourse(state, params.id)
      return publishOnce(course, account.id, header('x-course-publish'), () => {
        const changes = asStored(withElementKeys(body?.changes ?? []), course, body?.live)
        const clubs = state.courses.map(({ club }) => club)
        const named = [...state.towns, ...clubs, ...state.assets]
        const nameOf = (id: unknown) => named.find(one => one.id === id)?.name
        const where = {
          course,
          traced: body.live,
          subjectOf: shapeSubjects(course, body.live, body.changes, nameOf),
          nameOf,
        }
        const records = changes.map(change => historyRecords(change, where))
        const recordsOf = new Map(changes.map((change, index) => [change, records[index]!]))
        const newTypes = newTypesOf(changes, where)
        const retyped = new Set<DraftChange>(newTypes.values())
        const conflicts = [
          ...findConflicts(course, body?.baseRevision, changes, records, retyped),
          ...findClubConflicts(state, course.club, changes),
        ]
        if (conflicts.length > 0) {
          const message = 'Somebody changed the same things since your draft was made'
          throw new Refusal(409, message, 'changeset_conflict', { conflicts })
        }
        const refused = findRefused(state, changes)
        if (refused.length > 0) {
          const message = 'Some of your changes were not accepted'
          throw new Refusal(422, message, 'changeset_refused', { refused })
        }
        tellNewTypes(recordsOf, newTypes)
        tellRemovalsTogether(recordsOf, where)
        const along = teeBoxesGone(course, changes)
        for (const change of along) recordsOf.set(change, historyRecords(change, where))
        const all = [...changes, ...along]
        changePlants(course, changes)
        applyChanges(course, all, body.live)
        for (const change of changes) changeDirectory(state, course, change)
        const merge = changes.find(change => change.op === 'mergeListings')
        // It may have merged this course into another, which then has its history.
        const merged = merge && mergeListings(state, merge)
        const told = inTurn(all, body.live).flatMap(change => recordsOf.get(change)!)
        const made = [...told, ...(merged?.changes ?? [])]
        const changed = merged?.survivor ?? course
        publishVersion(call, changed, made, { comment: body.comment })
        return changed.revision
      })
    },

    'GET /api/course-history': ({ state, query }) => {
      const text = (query.get('search') ?? '').toLowerCase()
      const found = state.courses.filter(({ name }) => name.toLowerCase().includes(text))
      const items = found.slice(Number(query.get('offset') ?? 0)).map(({ id, name, revision }) => ({
        courseId: id,
        name,
        version: revision,
      }))
      return { items, total: found.length }
    },
    'GET /api/course-history/:id': ({ state, params, query }) => {
      const { history } = findCourse(state, params.id)
      const before = Number(query.get('before') ?? Infinity)
      const older = history.filter(({ version }) => Number(version) < before)
      const items = older
        .slice(0, versionsPerPage)
        .map(({ id, ...version }) => ({ changesetId: id, ...version }))
      const next = older.length > items.length && String(older[items.length - 1]!.version)
      return { items, ...(next && { next }) }
    },
  },
}

/** What reaches beyond the course itself. */
function changeDirectory(state: State, course: Course, change: DraftChange) {
  const moveTo = (club: Club | undefined) => {
    if (!club) return
    course.formerClubs.push(course.club)
    course.club = club
  }
  if (change.op === 'addClub') {
    const { name, address, cityId } = change
    const old = course.club
    const town = cityId && state.towns.find(({ id }) => id === cityId)
    const city = town ? town.name : old.city
    // What was left blank is as it was at the old club.
    moveTo(newClub(randomUUID(), name, { address: address ?? old.address, city }))
  }
  if (change.op === 'field' && change.table === 'clubs') changeClub(state, change)
  if (change.op === 'field' && change.field === 'clubId') {
    moveTo(findClub(state, change.value))
  }
}

/** Adds what the server itself made for a player to their draft of the course. */
export function fileIntoDraft(course: Course, accountId: string, change: DraftChange) {
  const { drafts, revision } = course
  const stored = drafts.get(accountId)
  drafts.set(accountId, {
    baseRevision: stored?.baseRevision ?? String(revision),
    batches: [...(stored?.batches ?? []), [change]],
    updatedAt: stampAfter(stored?.updatedAt),
  })
}

/** The player's draft of a course, its submission and the versions that come of it. */
import type { DraftChange } from '../../course/draft/draft-change'
import { applyChanges } from './apply-changes'
import { findConflicts, findRefused } from './check-changes'
import { historyRecords } from './history-records'
import { mergeListings } from './merges'
import { Refusal, type RouteGroup } from './routing'
import type { State } from './state'
import { asStored } from './stored-places'
import { type Club, type Course, findCourse, newClub } from './world/course/course'

const versionsPerPage = 20

export const editorRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/editor/draft': ({ state, params, account }) => {
      const { drafts, revision } = findCourse(state, params.id)
      return { draft: drafts.get(account.id) ?? null, revision: String(revision) }
    },
    'PUT /api/directory/:id/editor/draft': ({ state, params, account, body }) => {
      const { drafts } = findCourse(state, params.id)
      const updatedAt = stampAfter(drafts.get(account.id)?.updatedAt)
      drafts.set(account.id, { baseRevision: body.baseRevision, batches: body.batches, updatedAt })
      return { updatedAt }
    },
    'PATCH /api/directory/:id/editor/draft': ({ state, params, account, body }) => {
      const { drafts } = findCourse(state, params.id)
      const stored = drafts.get(account.id)
      if (!stored || stored.updatedAt !== body.since || stored.batches.length < body.keep) {
        throw new Refusal(409, 'The draft has changed since', 'draft_changed')
      }
      const batches = [...stored.batches.slice(0, body.keep), ...body.append]
      const updatedAt = stampAfter(stored.updatedAt)
      drafts.set(account.id, { baseRevision: body.baseRevision, batches, updatedAt })
      return { updatedAt }
    },

    'POST /api/directory/:id/changesets': ({ state, params, account, body, header }) => {
      const course = findCourse(state, params.id)
      const publishId = header('x-course-publish')
      const publishKey = `${account.id} ${publishId}`
      const earlier = publishId && course.published.get(publishKey)
      if (earlier) return earlier

      const changes = asStored(body?.changes ?? [], course, body?.live)
      const clubs = state.courses.map(({ club }) => club)
      const named = [...state.towns, ...clubs, ...state.assets]
      const nameOf = (id: unknown) => named.find(one => one.id === id)?.name
      const records = changes.map(change =>
        historyRecords(change, { course, live: body.live, nameOf }),
      )
      const conflicts = findConflicts(course, body?.baseRevision, changes, records)
      if (conflicts.length > 0) {
        const message = 'Somebody changed the same things since your draft was made'
        throw new Refusal(409, message, 'changeset_conflict', { conflicts })
      }
      const refused = findRefused(changes)
      if (refused.length > 0) {
        const message = 'Some of your changes were not accepted'
        throw new Refusal(422, message, 'changeset_refused', { refused })
      }
      applyChanges(course, changes, body.live)
      for (const change of changes) changeDirectory(state, course, change)
      course.revision++
      const changesetId = state.nextId('changeset')
      course.history.unshift({
        id: changesetId,
        version: course.revision,
        source: 'player',
        author: account.displayName,
        authorId: account.id,
        publishedAt: new Date().toISOString(),
        ...(body.comment && { comment: body.comment }),
        changes: records
          .flat()
          .map((record, index) => ({ id: `${changesetId}-${index}`, ...record })),
      })
      course.drafts.delete(account.id)
      const reply = { revision: String(course.revision), version: course.revision }
      if (publishId) course.published.set(publishKey, reply)
      return reply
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
  if (change.op === 'mergeListings') mergeListings(state, change)
  if (change.op === 'addClub') {
    const { name, address, cityId } = change
    const town = state.towns.find(({ id }) => id === cityId)
    const city = town?.name ?? course.club.city
    moveTo(newClub(state.nextId('club'), name, { address: address ?? '', city }))
  }
  if (change.op === 'field' && change.field === 'clubId') {
    moveTo(state.courses.find(({ club }) => club.id === change.value)?.club)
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

/** Two saves within a millisecond still get different stamps. */
function stampAfter(earlier: string | undefined): string {
  const now = Date.now()
  const last = earlier ? Date.parse(earlier) : 0
  return new Date(Math.max(now, last + 1)).toISOString()
}

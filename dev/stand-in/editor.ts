/** The player's draft of a course, its submission and the versions that come of it. */
import { applyChanges, type PublishedChange } from './apply-changes'
import { Refusal, type RouteGroup } from './routing'
import { type Course, findCourse } from './world/course/course'

const versionsPerPage = 20

const notKnown = (course: Course, baseRevision: unknown) =>
  String(baseRevision) !== String(course.revision)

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

      const changes: PublishedChange[] = body?.changes ?? []
      // A client that never loaded the course knows no revision, and says 0.
      if (notKnown(course, body?.baseRevision) && String(body?.baseRevision) !== '0') {
        const conflicts = changes.map((_, index) => ({ index, current: null }))
        throw new Refusal(
          409,
          'Somebody changed the course since you began',
          'changeset_conflict',
          { conflicts },
        )
      }
      applyChanges(course, changes, body.live)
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
        changes: changes.map((change, index) => historyChange(change, `${changesetId}-${index}`)),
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

/** Two saves within a millisecond still get different stamps. */
function stampAfter(earlier: string | undefined): string {
  const now = Date.now()
  const last = earlier ? Date.parse(earlier) : 0
  return new Date(Math.max(now, last + 1)).toISOString()
}

const historyChange = (change: PublishedChange, id: string) => ({
  id,
  table: change.table ?? change.row?.table ?? 'courses',
  field: change.field ?? change.op,
  kind: change.op === 'add' || change.op === 'remove' ? change.op : 'setField',
  before: change.from ?? null,
  after: change.value ?? null,
})

/** Makes a draft part of the course that everybody plays, or throws it away. */
import type { QueryClient } from '@tanstack/react-query'
import {
  changesOfGoneShapes,
  changesToPost,
  missingPointListWarnings,
  type PostedChange,
  withLiveRows,
} from '../../course/draft/changeset'
import type { CanvasChange, DraftChange } from '../../course/draft/draft-change'
import { unnamedTeeText } from '../../course/draft/draft-lines'
import { holdsAll } from '../../course/draft/merge-drafts'
import {
  buildNewCourseProposal,
  type ProposalOptions,
} from '../../course/draft/new-course-proposal'
import type { directoryEndpoints } from '../../server/directory'
import type { editsEndpoints } from '../../server/edits'
import type { ChangesetReply } from '../../server/types/directory-course'
import type { SimilarListing } from '../../server/types/edits'
import { invalidateCourse, showFootprint } from './course-queries'
import type { DraftClient } from './draft-saver'
import type { Conflict, Objection, Publish, Refused } from './draft-state'
import type { DraftStore } from './draft-store'
import { markGameEditsTaken } from './game-edits-log'

export type SubmitClient = DraftClient &
  Pick<ReturnType<typeof directoryEndpoints>, 'submitChangeset'> &
  Pick<ReturnType<typeof editsEndpoints>, 'proposeAddCourse'>

export class SimilarCourseError extends Error {
  override name = 'SimilarCourseError'
  constructor(readonly similar: SimilarListing[]) {
    super('The directory may already have this course')
  }
}

/** A submit is over even if the course can't be read again. */
const mostRenewalMs = 15_000

/** A large course opens slowly, and some have no map to open. */
const mostOpeningMs = 30_000

/** A player who waits for a server that says nothing has to get on, too. */
const mostSilenceMs = 120_000

const doubtText =
  "Your changes may still be going in. Give it a minute, then submit again: if they went in, that's what it will show."

type ServerError = { status?: number; code?: string; details?: unknown }

/** No answer, or none that tells whether the changes went in. */
const isSubmitInDoubt = ({ status, code }: ServerError) =>
  status === undefined || status >= 500 || code === 'changeset_in_progress'

/** Turned away before anybody looked at the changes: this says nothing of an earlier try. */
const isTurnedAway = ({ status }: ServerError) =>
  status === 401 || status === 403 || status === 408 || status === 429

const inDoubt = ({ status, code }: ServerError) =>
  Object.assign(new Error(doubtText), { status, code })

export function draftSubmits(store: DraftStore, client: SubmitClient, cache: QueryClient) {
  const { courseId } = store
  let underWay: Promise<ChangesetReply> | null = null

  /**
   * Others may have changed the course, too. Only what is read after the revision is known is as new
   * as that.
   */
  async function courseChanged(revision?: string): Promise<void> {
    const now = revision ?? (await client.getEditorDraft(courseId).catch(() => null))?.revision
    await invalidateCourse(cache, courseId)
    if (now) store.showRevision(now)
  }

  /**
   * Edits of shapes are sent with the server's rows that they change, and only the open map knows
   * those: without them a server may not find the shapes.
   */
  async function mapOpened(): Promise<void> {
    const isReady = () =>
      store.state().mapContext !== null ||
      !store.view().lines.some(({ origin }) => origin.part === 'map')
    if (isReady()) return
    let stop = () => {}
    const opened = new Promise<void>(resolve => {
      stop = store.subscribe(() => isReady() && resolve())
    })
    await atMost(mostOpeningMs, [opened])
    stop()
  }

  async function post(note: string): Promise<ChangesetReply> {
    await mapOpened()
    await answered(store.whenCaughtUp())
    const { mapContext, baseRevision, content } = store.state()
    const { blockers, lines } = store.view()
    if (blockers.length > 0) throw new Error(blockers.join(' '))
    const sources = mapContext?.sources ?? null
    const posted = changesToPost(lines, content.overruled, sources)
    if (posted.length === 0) throw new Error('There are no changes to submit')
    const gone = sources ? changesOfGoneShapes(posted, sources) : []
    if (gone.length > 0) {
      const said = { index: 0, current: true }
      store.learn({ conflicts: gone.map(({ lines }) => ({ said, lines })), refused: [] })
      throw new Error('Somebody deleted a shape that your draft changes')
    }
    for (const warning of missingPointListWarnings(posted, sources)) {
      console.warn(`[draft] course ${courseId}: ${warning}`)
    }

    const { changes, live } = withLiveRows(
      posted.map(({ change }) => change),
      mapContext?.live ?? null,
    )
    const comment = note.trim()
    const body = { baseRevision: baseRevision ?? '0', ...(comment && { comment }), changes }
    const text = JSON.stringify(body)
    const changeset = { ...body, ...(live && { live }) }

    store.learn({ isSubmitting: true, conflicts: [], refused: [] })
    try {
      const last = store.state().publish
      const isRepeated = last?.text === text
      if (last && !isRepeated) {
        const isKept = holdsAll(store.lists(), last.lists)
        const earlier = isKept && (await settleDoubt(last))
        forgetPublish()
        if (earlier) return store.lists().length > 0 ? await post(note) : earlier
      }
      const publish = isRepeated
        ? last
        : { id: crypto.randomUUID(), text, changeset, lists: store.lists() }
      store.learn({ publish })
      const sent = client.submitChangeset(courseId, changeset, publish.id)
      const reply = await answered(sent).catch(error =>
        Promise.reject(failedSubmit(error, posted, isRepeated)),
      )
      forgetPublish()
      markGameEditsTaken(courseId, 'filed')
      const footprint = changes.find(isCanvasChange)
      if (footprint) showFootprint(cache, courseId, footprint)
      store.keepSince(publish.lists, reply.revision ?? body.baseRevision)
      store.saveNow()
      // The changes are in: neither a slow save of the emptied draft nor a slow course may hide that.
      await atMost(mostRenewalMs, [store.whenSaved(), renewed(reply, body.baseRevision)])
      return reply
    } finally {
      store.learn({ isSubmitting: false })
      store.saveSoon()
    }
  }

  /**
   * What others have changed since the base has to be read before the next edit, which would undo it
   * otherwise.
   */
  async function renewed({ revision }: ChangesetReply, baseRevision: string) {
    const renewal = courseChanged(revision)
    if (Number(revision) === Number(baseRevision) + 1) return
    await atMost(mostRenewalMs, [renewal])
  }

  function forgetPublish() {
    store.learn({ publish: null })
  }

  /**
   * The draft was changed since a submit whose outcome is unknown. Sending all of it as a new one could
   * put the same things on the course twice, so that the earlier one is finished first.
   */
  async function settleDoubt({ id, changeset, lists }: Publish): Promise<ChangesetReply | null> {
    try {
      const reply = await answered(client.submitChangeset(courseId, changeset, id))
      forgetPublish()
      store.keepSince(lists, reply.revision ?? changeset.baseRevision)
      if (store.lists().length === 0) markGameEditsTaken(courseId, 'filed')
      await renewed(reply, changeset.baseRevision)
      return reply
    } catch (error) {
      if (isSubmitInDoubt(error as ServerError)) throw inDoubt(error as ServerError)
      if (isTurnedAway(error as ServerError)) throw error
      // It never went in.
      forgetPublish()
      return null
    }
  }

  function failedSubmit(
    error: ServerError,
    posted: readonly PostedChange[],
    isRepeated: boolean,
  ): ServerError {
    if (isSubmitInDoubt(error)) return inDoubt(error)
    if (isRepeated && isTurnedAway(error)) return error
    forgetPublish()
    const details = error.details as { conflicts?: Conflict[]; refused?: Refused[] } | undefined
    if (error.status === 409 && error.code === 'changeset_conflict') {
      store.learn({ conflicts: objections(details?.conflicts, posted) })
      // Whoever keeps theirs shall see it.
      void courseChanged()
    } else if (error.status === 422 && error.code === 'changeset_refused') {
      store.learn({ refused: objections(details?.refused, posted) })
    }
    return error
  }

  return {
    /** After anything else that gave the course a new version. */
    courseChanged: () => courseChanged(),

    /** A second press while the first is under way is the same submit. */
    submit(note: string): Promise<ChangesetReply> {
      underWay ??= post(note).finally(() => {
        underWay = null
      })
      return underWay
    },

    async submitNow(changes: readonly DraftChange[], note: string): Promise<ChangesetReply> {
      store.learn({ isSubmitting: true })
      try {
        const baseRevision = store.state().baseRevision ?? '0'
        const body = { baseRevision, comment: note, changes }
        const reply = await client.submitChangeset(courseId, body, crypto.randomUUID())
        // Other edits of the draft may be older than what somebody has changed meanwhile.
        void courseChanged(reply.revision)
        return reply
      } finally {
        store.learn({ isSubmitting: false })
      }
    },

    async discard(): Promise<void> {
      forgetPublish()
      markGameEditsTaken(courseId, 'discarded')
      store.empty()
      if (!store.isStored) return
      store.saveNow()
      await store.whenSaved()
      try {
        const { revision } = await client.getEditorDraft(courseId)
        store.learn({ baseRevision: revision })
      } catch {
        // The next edits are based on the revision that was known before.
      }
    },

    async proposeNewCourse(options: ProposalOptions = {}): Promise<{ courseId: string | null }> {
      const { drafts, addedRows, slots } = store.state().content
      const footprint = slots.terrain.changes.find(isCanvasChange)
      const { proposal, unnamed } = buildNewCourseProposal(drafts, addedRows, options, footprint)
      if (unnamed > 0) throw new Error(unnamedTeeText)
      const reply = await client.proposeAddCourse(proposal)
      if (!reply.proposed) throw new SimilarCourseError(reply.similar ?? [])
      store.empty()
      return { courseId: reply.courseId ?? null }
    },
  }
}

const isCanvasChange = (change: DraftChange): change is CanvasChange => change.op === 'canvas'

const atMost = (ms: number, work: readonly Promise<unknown>[]) =>
  Promise.race([Promise.all(work), new Promise(resolve => setTimeout(resolve, ms))])

const answered = <Answer>(work: Promise<Answer>) =>
  Promise.race([
    work,
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new TypeError('Network error: no answer')), mostSilenceMs),
    ),
  ])

const objections = <Said extends { index: number }>(
  records: readonly Said[] | undefined,
  posted: readonly PostedChange[],
): Objection<Said>[] =>
  (records ?? []).map(said => ({ said, lines: posted[said.index]?.lines ?? [] }))

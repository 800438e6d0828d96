/** Makes a draft part of the course that everybody plays, or throws it away. */
import type { QueryClient } from '@tanstack/react-query'
import { duplicateTeeNameMessage } from '../../course/draft/card/given-twice'
import {
  buildNewCourseProposal,
  type ProposalOptions,
} from '../../course/draft/card/new-course-proposal'
import { isSourceEdit, mapOpsOnly } from '../../course/draft/changes/change-keys'
import type { CanvasChange, DraftChange } from '../../course/draft/changes/draft-change'
import { emptyMapHistory } from '../../course/draft/changes/map-history'
import { withMap } from '../../course/draft/content/draft-content'
import { unnamedTeeText } from '../../course/draft/content/draft-lines'
import type { SubmittedEdits } from '../../course/draft/merge/edits-since-submit'
import { holdsAll, overwriteKeyOf } from '../../course/draft/merge/merge-drafts'
import { oppositeEdits } from '../../course/draft/merge/opposite-change'
import {
  changesOfGoneShapes,
  changesToPost,
  missingPointListWarnings,
  type PostedChange,
  withRows,
} from '../../course/draft/submit/changeset'
import type { directoryEndpoints } from '../../server/directory'
import type { editsEndpoints } from '../../server/edits'
import type { ChangesetRecord, ChangesetReply } from '../../server/types/directory-course'
import type { SimilarListing } from '../../server/types/edits'
import { cacheSubmittedFootprint } from '../courses/course-queries'
import { failureText } from '../frame/failure-text'
import type { Conflict, DraftState, Objection, Refused, SubmitAttempt } from './draft-state'
import type { DraftStore } from './draft-store'
import { draftedGameEdits, markGameEditsTaken } from './game-edits-log'
import { atMost, withAnswerTimeout } from './sync/answer-timeout'
import type { DraftClient } from './sync/draft-saver'

export type SubmitClient = DraftClient &
  Pick<ReturnType<typeof directoryEndpoints>, 'submitChangeset'> &
  Pick<ReturnType<typeof editsEndpoints>, 'proposeAddCourse'>

export class SimilarCourseError extends Error {
  override name = 'SimilarCourseError'
  constructor(readonly similar: SimilarListing[]) {
    super('The directory may already have this course')
  }
}

/** After that, a submit ends even if the draft could not be saved. */
const mostSavingMs = 15_000

/** A large course is read slowly from a server far away, and some have no map to open. */
const mostReadingMs = 30_000

const noMapText =
  "The course's map hasn't opened yet, and changes of its shapes can't go in without it. Your draft is kept: submit again once the map is there."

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

type Posted = Pick<ChangesetRecord, 'comment' | 'changes' | 'live'> &
  Pick<SubmittedEdits, 'lists' | 'mapOpposites' | 'gameEdits'> & {
    /** What each change was made from. */
    posted: readonly PostedChange[]
  }

/** Has no version if nothing was left to submit, or if the answer was lost. */
export type SubmitReply = Partial<ChangesetReply> & {
  /** An earlier try had submitted everything already, with its own note. */
  hasEarlierNote?: true
}

export function createDraftSubmitter(store: DraftStore, client: SubmitClient, cache: QueryClient) {
  const { courseId } = store
  let underWay: Promise<SubmitReply> | null = null

  async function rereadCourse(): Promise<void> {
    const { revision } = await client.getEditorDraft(courseId)
    await store.rereadCourse(revision)
  }

  /**
   * Edits of shapes are sent with the server's rows that they change, and only the open map knows
   * those: without them a server may not find the shapes. After a submit, it knows them as they were before.
   */
  async function mapOpened(): Promise<void> {
    const isRead = ({ mapContext, unreadSubmits }: DraftState) =>
      mapContext !== null && unreadSubmits.length === 0
    const isReady = () =>
      isRead(store.state()) || !store.view().lines.some(({ origin }) => origin.part === 'map')
    await atMost(mostReadingMs, store.until(isReady))
  }

  /** The whole draft, as it is to be sent. */
  function draftToPost(note: string): Posted {
    const { mapContext, content } = store.state()
    const { blockers, lines } = store.view()
    if (blockers.length > 0) throw new Error(blockers.join(' '))
    const sources = mapContext?.sources ?? null
    const posted = changesToPost(lines, content.overruled, sources)
    if (posted.length === 0) {
      // Somebody else may have done the same on the map.
      if (lines.length > 0) store.editElsewhere(content => withMap(content, emptyMapHistory))
      throw new Error('There are no changes to submit')
    }
    if (!sources && posted.some(({ change }) => isSourceEdit(change))) throw new Error(noMapText)
    const gone = sources ? changesOfGoneShapes(posted, sources) : []
    if (gone.length > 0) {
      const said = { index: 0, current: true }
      store.showObjections({ conflicts: gone.map(({ lines }) => ({ said, lines })) })
      throw new Error('Somebody deleted a shape that your draft changes')
    }
    for (const warning of missingPointListWarnings(posted, sources)) {
      console.warn(`[draft] course ${courseId}: ${warning}`)
    }
    const comment = note.trim()
    const lists = store.lists()
    return {
      posted,
      lists,
      ...(comment && { comment }),
      ...withRows(
        posted.map(({ change }) => change),
        mapContext?.trace ?? null,
      ),
      mapOpposites: sources ? oppositeEdits(sources, mapOpsOnly(lists.flat())) : [],
      gameEdits: draftedGameEdits(courseId),
    }
  }

  /**
   * `read` says what to send once the draft is as the server has it. An earlier submit of unknown
   * outcome is settled first: its changes could go in twice otherwise.
   */
  async function post(read: () => Posted): Promise<SubmitReply> {
    const { isEarlierOut } = await withAnswerTimeout(store.whenCaughtUp())
    const { posted, lists, mapOpposites, gameEdits, live, ...sent } = read()
    if (sent.changes.length === 0) return { revision: store.state().baseRevision ?? '0' }
    const body = { baseRevision: store.state().baseRevision ?? '0', ...sent }
    const text = JSON.stringify(body)
    const earlier = store.pendingSubmit()
    if (earlier && earlier.text !== text) {
      const isKept = holdsAll(store.lists(), earlier.draft)
      // It is sent again, unless it never went in and holds what the player has taken back since.
      const reply = isEarlierOut && !isKept ? null : await sending(() => finishEarlier(earlier))
      if (!reply) await store.forgetSubmit()
      return reply && store.lists().length === 0
        ? { ...reply, hasEarlierNote: true }
        : await post(read)
    }
    const reply = await sending(async () => {
      const changeset = { ...body, ...(live && { live }) }
      const id = crypto.randomUUID()
      const publish = await store.submitting(
        earlier ?? { id, text, changeset, lists, mapOpposites, gameEdits },
      )
      const reply = await withAnswerTimeout(
        client.submitChangeset(courseId, publish.changeset, publish.id),
      ).catch(async error => Promise.reject(await failedSubmit(error, posted, earlier !== null)))
      await applySubmitReply(publish, reply, earlier ? 'repeated' : 'new')
      return reply
    })
    // The changes are in: a slow save of the emptied draft may not hide that.
    await atMost(mostSavingMs, store.whenSaved())
    return reply
  }

  async function locked<Reply>(work: () => Promise<Reply>): Promise<Reply> {
    store.beginSubmit()
    try {
      return await work()
    } finally {
      store.endSubmit()
      store.saveNow()
    }
  }

  async function sending<Reply>(work: () => Promise<Reply>): Promise<Reply | SubmitReply> {
    try {
      return await locked(work)
    } catch (error) {
      if (!isSubmitInDoubt(error as ServerError)) throw error
      // Perhaps only the answer was lost: the next save reads the server's draft first, which shows it.
      await atMost(mostSavingMs, store.whenSaved())
      if (store.pendingSubmit()) throw error
      return {}
    }
  }

  async function applySubmitReply(
    publish: SubmitAttempt,
    reply: ChangesetReply,
    how: 'new' | 'repeated',
  ) {
    const { baseRevision, changes } = publish.changeset
    const revision = reply.revision ?? baseRevision
    const footprint = changes.find(isCanvasChange)
    if (footprint) cacheSubmittedFootprint(cache, courseId, footprint)
    store.settleSubmit(publish, revision, how)
    const read = store.rereadCourse(revision)
    // A course that was merged into another one can't be read any more.
    if (changes.some(change => change.op === 'mergeListings' && change.survivorId !== courseId))
      return
    // What was submitted gets new names by that, which further edits need.
    await atMost(mostReadingMs, read)
  }

  async function finishEarlier(earlier: SubmitAttempt): Promise<ChangesetReply | null> {
    try {
      await store.submitting(earlier)
      const reply = await withAnswerTimeout(
        client.submitChangeset(courseId, earlier.changeset, earlier.id),
      )
      await applySubmitReply(earlier, reply, 'repeated')
      return reply
    } catch (error) {
      if (isSubmitInDoubt(error as ServerError)) throw inDoubt(error as ServerError)
      if (isTurnedAway(error as ServerError)) throw error
      return null
    }
  }

  async function failedSubmit(
    error: ServerError,
    posted: readonly PostedChange[],
    isRepeated: boolean,
  ): Promise<ServerError> {
    if (isSubmitInDoubt(error)) return inDoubt(error)
    if (isRepeated && isTurnedAway(error)) return error
    await store.forgetSubmit()
    const details = error.details as { conflicts?: Conflict[]; refused?: Refused[] } | undefined
    if (error.status === 409 && error.code === 'changeset_conflict') {
      store.showObjections({ conflicts: objections(details?.conflicts, posted) })
      // Shows the other's change to a player who keeps it.
      rereadCourse().catch(() => {})
    } else if (error.status === 422 && error.code === 'changeset_refused') {
      store.showObjections({ refused: objections(details?.refused, posted) })
    }
    return error
  }

  let last: Promise<unknown> = Promise.resolve()

  /** One at a time: each submit needs the outcome of the one before. */
  function inTurn(read: () => Posted): Promise<SubmitReply> {
    const mine = last.then(() => store.inTurn(() => post(read)))
    last = mine.catch(() => {})
    return mine
  }

  return {
    /** After anything else that gave the course a new version: the next submit asks what clashes with that. */
    rereadCourse(): Promise<void> {
      store.clearConflicts()
      return rereadCourse()
    },

    /** A second press while the first is under way is the same submit. */
    submit(note: string): Promise<SubmitReply> {
      const earlier = store.pendingSubmit()
      underWay ??= mapOpened()
        .then(() => inTurn(() => draftToPost(note)))
        .catch((error): SubmitReply => {
          // It turned out to be in as the draft caught up with the server.
          const isIn = earlier && !store.pendingSubmit() && store.lists().length === 0
          if (isIn) return { hasEarlierNote: true }
          throw error
        })
        .finally(() => {
          underWay = null
        })
      return underWay
    },

    /** Makes these changes part of the course alone; whatever else is in the draft stays there. */
    submitNow(changes: readonly DraftChange[], comment: string): Promise<SubmitReply> {
      const placesIn = () =>
        new Map(store.lists().flatMap(list => list.map(change => [overwriteKeyOf(change), change])))
      const before = placesIn()
      return inTurn(() => {
        // While an earlier submit took its time, the draft may have got others, or they went in.
        const now = placesIn()
        const wanted = changes.flatMap(change => {
          const place = overwriteKeyOf(change)
          return before.has(place) ? (now.get(place) ?? []) : change
        })
        const sent = { lists: [wanted], mapOpposites: [], gameEdits: [] }
        return { posted: [], ...sent, comment, changes: wanted }
      })
    },

    async discard(): Promise<void> {
      markGameEditsTaken(courseId, 'discarded')
      store.empty()
      if (!store.isStored) return
      // The next edits start from the course as it is by then.
      await store.whenCaughtUp().catch(() => {})
    },

    async proposeNewCourse(options: ProposalOptions = {}): Promise<{ courseId: string | null }> {
      const { content } = store.state()
      const { editedCells, addedRows, slots } = content
      const footprint = slots.terrain.find(isCanvasChange)
      const { proposal, unnamed } = buildNewCourseProposal(
        editedCells,
        addedRows,
        options,
        footprint,
      )
      const shared = duplicateTeeNameMessage(content, store.view().rowLabels.teeNames)
      if (unnamed > 0 || shared) throw new Error(shared ?? unnamedTeeText)
      try {
        const reply = await locked(() => client.proposeAddCourse(proposal))
        if (!reply.proposed) throw new SimilarCourseError(reply.similar ?? [])
        store.setFailure(null)
        store.empty()
        return { courseId: reply.courseId ?? null }
      } catch (error) {
        store.setFailure(failureText(error, String(error)))
        throw error
      }
    },
  }
}

const isCanvasChange = (change: DraftChange): change is CanvasChange => change.op === 'canvas'

const objections = <Said extends { index: number }>(
  records: readonly Said[] | undefined,
  posted: readonly PostedChange[],
): Objection<Said>[] =>
  (records ?? []).map(said => ({ said, lines: posted[said.index]?.lines ?? [] }))

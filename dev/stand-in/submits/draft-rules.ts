/** What the server keeps of a player's draft, and when a submit takes it away. */
import { Refusal } from '../refusal'
import type { Course } from '../world/course/course'

export type DraftedCourse = Pick<Course, 'drafts' | 'published' | 'revision'>

type Batches = object[][]

export const readDraft = ({ drafts, revision }: DraftedCourse, accountId: string) => ({
  draft: drafts.get(accountId) ?? null,
  revision: String(revision),
})

export function putDraft(
  { drafts }: DraftedCourse,
  accountId: string,
  { baseRevision, batches }: { baseRevision: string; batches: Batches },
) {
  const updatedAt = stampAfter(drafts.get(accountId)?.updatedAt)
  drafts.set(accountId, { baseRevision, batches, updatedAt })
  return { updatedAt }
}

export function patchDraft(
  course: DraftedCourse,
  accountId: string,
  patch: { baseRevision: string; since: string; keep: number; append: Batches },
) {
  const stored = course.drafts.get(accountId)
  if (!stored || stored.updatedAt !== patch.since || stored.batches.length < patch.keep) {
    throw new Refusal(409, 'The draft has changed since', 'draft_changed')
  }
  const batches = [...stored.batches.slice(0, patch.keep), ...patch.append]
  return putDraft(course, accountId, { baseRevision: patch.baseRevision, batches })
}

/** The same submit sent again gets the same answer, and is not carried out again. */
export function publishOnce(
  course: DraftedCourse,
  accountId: string,
  publishId: string | undefined,
  /** Gives the number of the version that it made. */
  publish: () => number,
) {
  const key = `${accountId} ${publishId}`
  const earlier = publishId && course.published.get(key)
  if (earlier) return earlier
  const version = publish()
  course.drafts.delete(accountId)
  const reply = { revision: String(course.revision), version }
  if (publishId) course.published.set(key, reply)
  return reply
}

/** Two saves within a millisecond still get different stamps. */
export function stampAfter(earlier: string | undefined): string {
  const now = Date.now()
  const last = earlier ? Date.parse(earlier) : 0
  return new Date(Math.max(now, last + 1)).toISOString()
}

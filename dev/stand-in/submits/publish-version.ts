import type { SignedInCall } from '../routing'
import type { Course } from '../world/course/course'
import type { HistoryRecord } from './history-records'

/** Every change of a course makes a version of it, by the player who asked for it. */
export function publishVersion(
  { state, account }: Pick<SignedInCall, 'state' | 'account'>,
  course: Course,
  changes: readonly Partial<HistoryRecord>[],
  { source = 'player', comment }: { source?: 'player' | 'revert'; comment?: string } = {},
) {
  const id = state.nextId('changeset')
  course.revision++
  course.history.unshift({
    id,
    version: course.revision,
    source,
    author: account.displayName,
    authorId: account.id,
    publishedAt: new Date().toISOString(),
    ...(comment && { comment }),
    changes: changes.map((change, index) => ({ ...change, id: `${id}-${index}` })),
  })
}

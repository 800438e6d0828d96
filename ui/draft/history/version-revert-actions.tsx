import { useQueryClient } from '@tanstack/react-query'
import { countNoun } from '../../../course/basics/word-forms'
import type { CourseVersion } from '../../../server/types/course-history'
import type { RevertResult } from '../../../server/types/edits'
import { invalidateCourse, invalidateEveryCourse } from '../../courses/course-queries'
import { courseHistoryApi, editsApi } from '../../frame/api/server'
import { useTwoTaps } from './two-tap-buttons'
import styles from './version-history-panel.module.css'

const armedTooltip = "Tap again to revert; it can't be taken back except by reverting the revert"

export const revertedText = ({ reverted, failed }: RevertResult) =>
  `${countNoun(reverted, 'change')} reverted${failed > 0 ? `, ${failed} couldn't be` : ''}.`

/** Lets administrators take back a version, or all that its author did. */
export function VersionRevertActions({
  courseId,
  version,
}: {
  courseId: string
  version: CourseVersion
}) {
  const cache = useQueryClient()
  const { changesetId, source, author, authorId, changes } = version
  const { button, result, failure } = useTwoTaps<RevertResult & { isEverywhere?: boolean }>(
    ['versions', 'revert', changesetId],
    result =>
      void (result?.isEverywhere
        ? invalidateEveryCourse(cache)
        : invalidateCourse(cache, courseId)),
  )
  const isRevertible = source !== 'revert' && changes.some(({ reverted }) => !reverted)
  // What the last revert came to is still to be read once there is nothing left to revert.
  if (!isRevertible && !authorId && !result) return null
  return (
    <div className={styles.reverts}>
      {isRevertible &&
        button('version', {
          label: 'Revert this version',
          tooltip: 'Take every change in this version back, as a new version',
          armedTooltip,
          run: () => courseHistoryApi.revertVersion(courseId, changesetId),
        })}
      {authorId && (
        <>
          {button('author here', {
            label: `Revert ${author}'s changes here`,
            tooltip: `Take back every change ${author} made to this course`,
            armedTooltip,
            run: () => courseHistoryApi.revertAuthorOnCourse(courseId, authorId),
          })}
          {button('author', {
            label: `Revert all of ${author}'s changes`,
            tooltip: `Take back every change ${author} made to any course`,
            armedTooltip,
            run: async () => ({ ...(await editsApi.revertAuthor(authorId)), isEverywhere: true }),
          })}
        </>
      )}
      {result && <p role="status">{revertedText(result)}</p>}
      {failure}
    </div>
  )
}

import { useInfiniteQuery } from '@tanstack/react-query'
import { courseHistoryKey } from '../../courses/course-queries'
import { courseHistoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import type { StudioContext } from '../dialogs/studio-context'
import styles from './course-history-dialog.module.css'
import { HistoryVersionRow } from './history-version-row'

type Props = { courseId: string; studio: StudioContext; onClose(): void }

/** Every version of a course, with what changed in it and the way back. */
export function CourseHistoryDialog({ courseId, studio, onClose }: Props) {
  const history = useInfiniteQuery({
    // All pages are one entry, unlike those that the Play page shows one by one.
    queryKey: courseHistoryKey(courseId, 'studio'),
    queryFn: ({ pageParam }) => courseHistoryApi.versions(courseId, pageParam),
    initialPageParam: null as string | null,
    getNextPageParam: ({ next }) => next,
    staleTime: 30_000,
    meta: { quiet: true },
  })
  const { hasNextPage, fetchNextPage, isFetchingNextPage } = history
  const versions = history.data?.pages.flatMap(({ items }) => items)
  return (
    <Dialog
      open
      size="lg"
      focusBody
      title="History"
      label="Course history"
      closeTitle="Close the course's history"
      onClose={onClose}
    >
      <p>
        Every version of this course, newest first. Revert a version, or some of its changes, and
        they go back as a new version under your name.
      </p>
      {!versions && (
        <ReadState
          read={history}
          loading="Loading the course's history…"
          failed="Couldn't load the course's history."
        />
      )}
      {versions?.length === 0 && <p>No versions yet.</p>}
      {versions && versions.length > 0 && (
        <ul aria-label="Versions" className={styles.versions}>
          {versions.map(version => (
            <HistoryVersionRow
              key={version.changesetId}
              version={version}
              courseId={courseId}
              studio={studio}
            />
          ))}
        </ul>
      )}
      {hasNextPage && (
        <Button
          size="sm"
          className={styles.older}
          title="Show older versions"
          disabled={isFetchingNextPage}
          onClick={() => void fetchNextPage()}
        >
          {isFetchingNextPage ? 'Loading…' : 'Older versions'}
        </Button>
      )}
    </Dialog>
  )
}

/** A course gets its first footprint ahead of the rest of the draft, as its terrain is built on it. */
import { useQueryClient } from '@tanstack/react-query'
import type { CanvasChange } from '../../../course/draft/changes/draft-change'
import { useDraft } from '../../draft/use-draft'
import { failureText } from '../../frame/failure-text'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { directoryCourseQuery } from '../terrain-queries'
import styles from './footprint-placing-page.module.css'

export type FootprintSubmission = ReturnType<typeof useFootprintSubmission>

export function useFootprintSubmission(directoryId: string | null) {
  const cache = useQueryClient()
  const { setSlot, submitNow } = useDraft(({ setSlot, submitNow }) => ({ setSlot, submitNow }))
  return useSingleMutation({
    mutationKey: ['courses', 'place', directoryId],
    toast: ['Footprint', 'placed'],
    async mutationFn(canvas: CanvasChange) {
      await submitNow([canvas], "Placed the course's footprint")
      // First, or the page would have no footprint at all for a moment.
      await cache.invalidateQueries({ queryKey: directoryCourseQuery(directoryId!).queryKey })
      setSlot('terrain', [])
    },
    // The page says what failed.
    meta: { quiet: true },
  })
}

type ButtonProps = { submission: FootprintSubmission; change: CanvasChange }

export function SubmitFootprintButton({ submission, change }: ButtonProps) {
  return (
    <Button
      size="sm"
      variant="primary"
      title="Give the course this footprint now, for everybody, so its terrain can be built"
      disabled={submission.isPending}
      onClick={() => submission.mutate(change)}
    >
      {submission.isPending ? 'Placing…' : 'Place its footprint'}
    </Button>
  )
}

/** How it ended. */
export function FootprintSubmissionNote({ submission }: { submission: FootprintSubmission }) {
  const { isSuccess, error } = submission
  return (
    <>
      {isSuccess && (
        <p role="status" className={styles.status}>
          Placed. Build its terrain below.
        </p>
      )}
      {error && (
        <p role="alert" className={styles.status}>
          Couldn't place it: {failureText(error, 'something went wrong')}
        </p>
      )}
    </>
  )
}

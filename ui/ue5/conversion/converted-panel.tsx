/*
 * Reports the outcome of a conversion and offers the next steps: open the runtime course or, if
 * the UE5 original was not kept as a course of its own, delete it. Deleting takes two steps,
 * because the first button only opens a question and the confirm button starts the write. Both
 * ways end in onDone with a course id, and the deletion calls refresh before that. While the write
 * runs, the buttons of this section are disabled, and a failure is shown below them.
 */
import { useState } from 'react'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Notice } from '../../kit/notice'
import { onFirstClick } from '../../kit/second-click'
import { showToast } from '../../kit/toast'
import { BringUe5AssetsPanel } from './bring-ue5-assets-panel'
import styles from './convert-to-runtime-course.module.css'
import type { Converted } from './join-ways-section'

type ConvertedPanelProps = {
  courseId: string
  projectId?: string
  converted: Converted
  /** Makes what is known of both courses stale. */
  refresh: (otherId?: string) => void
  /**
   * Gets converted.id from the open button, or the id that the deletion hands back.
   */
  onDone: (courseId: string) => void
}

/** What can be done once a course was converted. */
export function ConvertedPanel(props: ConvertedPanelProps) {
  const { courseId, projectId, converted, refresh, onDone } = props
  // True while the delete question stands open. A failed write doesn't reset it, so the confirm
  // button stays and the deletion can be tried again.
  const [isAsking, setAsking] = useState(false)
  // The stale list is empty here; refresh in onSaved does that work, because it needs an id that
  // is only known after the write.
  const removal = useWrite({
    mutationKey: ['ue5-convert', 'delete-original', courseId],
    // Takes courseId, the UE5 course this panel was given, and not converted.id, which is the
    // runtime course.
    write: () => directoryApi.ue5DeleteOriginal(courseId),
    stale: [],
    // The id comes with the saved result, so the course shown next is the one the deletion names.
    // refresh goes first, so old data is marked stale before the caller moves on to that course.
    onSaved(_, { into }) {
      showToast('The original UE5 course is deleted', 'success')
      refresh(into)
      onDone(into)
    },
  })
  // Also disables "Keep it", so the question can't be closed while the deletion is under way.
  const { isPending: isDeleting } = removal
  return (
    <>
      <section className={styles.section}>
        <p className={styles.outcome}>
          {converted.kept
            ? 'It is its own fantasy course now: a runtime course in a world of its own, exactly as you made it. Its UE5 pak no longer plays.'
            : 'Converted: its shapes and layout are on the real course (or your draft on it). Your original UE5 course is still there, exactly as it was.'}
        </p>
        <div className={styles.row}>
          <Button
            variant="primary"
            title="Open the runtime course in Greenloft"
            disabled={isDeleting}
            onClick={() => onDone(converted.id)}
          >
            Open the runtime course
          </Button>
          {!converted.kept &&
            (isAsking ? (
              <>
                <Button
                  variant="danger"
                  title="Delete the original UE5 course: its project goes, its build is kept, and its links lead to the runtime course"
                  disabled={isDeleting}
                  onClick={onFirstClick(() => removal.mutate())}
                >
                  Yes, delete the original
                </Button>
                <Button
                  title="Keep the original UE5 course"
                  disabled={isDeleting}
                  onClick={() => setAsking(false)}
                >
                  Keep it
                </Button>
              </>
            ) : (
              <Button
                title="Delete the original UE5 course now that it has been converted (asked again first)"
                disabled={isDeleting}
                onClick={() => setAsking(true)}
              >
                Delete the original UE5 course
              </Button>
            ))}
          {isDeleting && <span role="status">Deleting the original…</span>}
        </div>
        {removal.error && (
          <Notice tone="danger">
            {failureText(removal.error, "The original couldn't be deleted")}
          </Notice>
        )}
      </section>
      <BringUe5AssetsPanel courseId={courseId} projectId={projectId} />
    </>
  )
}

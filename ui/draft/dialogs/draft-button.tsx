import { useMemo, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import { Button } from '../../kit/button'
import { useDraft } from '../use-draft'
import { DraftDialog } from './draft-dialog'
import { changeCount, noStudio, type StudioContext } from './studio-context'

type Props = {
  /** Leaves the studio. */
  onLeave(): void
  onMergedInto(courseId: string): void
  studio?: StudioContext
}

/** The end of the studio's header: the draft with its number of changes, and the way out. */
export function DraftButton({ onLeave, onMergedInto, studio = noStudio }: Props) {
  const { courseId, count, loaded, saveError, comeBack, retrySave } = useDraft(draft => ({
    courseId: draft.courseId,
    count: changeCount(draft, studio),
    loaded: draft.loaded,
    saveError: draft.saveError,
    comeBack: draft.comeBack,
    retrySave: draft.retrySave,
  }))
  const changes = count ?? 0
  // Some are whole sentences.
  const reason = saveError?.replace(/\.$/, '')
  /** The list belongs to the course that it was opened for. */
  const [openFor, setOpenFor] = useState<string | null>(null)
  const listed = useMemo(() => {
    const { onSelect } = studio
    if (!onSelect) return studio
    const select: typeof onSelect = selection => {
      setOpenFor(null)
      onSelect(selection)
    }
    return { ...studio, onSelect: select }
  }, [studio])
  return (
    <>
      {saveError && (
        <span role="alert">
          <Button
            size="sm"
            variant="danger"
            title={
              loaded
                ? `Your draft isn't saved: ${reason}. ${changes > 0 ? 'Your changes are still here; press' : 'Press'} to try saving again.`
                : `Your draft didn't open: ${reason}. Press to try again.`
            }
            onClick={retrySave}
          >
            {loaded ? 'Not saved · Retry' : 'Not opened · Retry'}
          </Button>
        </span>
      )}
      <Button
        size="sm"
        variant={changes > 0 ? 'primary' : 'secondary'}
        data-tour="studio-draft"
        title="Your changes to this course, and Submit"
        disabled={count === null}
        // A press follows, and the list shall be there at once.
        onPointerEnter={studio.namer.prepare}
        onFocus={studio.namer.prepare}
        onClick={() => {
          // The list says what a submit sends, and that is the draft of all machines.
          comeBack()
          setOpenFor(courseId)
        }}
      >
        {changes > 0
          ? `${countNoun(changes, 'change')} · Submit`
          : count === null
            ? 'Opening…'
            : 'No changes'}
      </Button>
      <Button
        size="sm"
        data-tour="studio-exit"
        title={
          changes > 0
            ? 'Leave Greenloft. Your draft is kept for when you come back.'
            : 'Leave Greenloft'
        }
        onClick={onLeave}
      >
        Exit
      </Button>
      {openFor === courseId && (
        <DraftDialog
          key={courseId}
          onClose={() => setOpenFor(null)}
          onMergedInto={onMergedInto}
          studio={listed}
        />
      )}
    </>
  )
}

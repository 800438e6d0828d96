import { type ReactNode, startTransition, useCallback, useEffect, useMemo, useState } from 'react'
import { capitalise, countNoun } from '../../../course/basics/word-forms'
import { isSourceEdit } from '../../../course/draft/changes/change-keys'
import type { DraftLine } from '../../../course/draft/changes/draft-change'
import { countItems } from '../../../course/draft/list/change-list'
import {
  type DraftItem,
  draftGroups,
  isTakeable,
  withoutItems,
} from '../../../course/draft/list/draft-groups'
import { isPlacedByNoun } from '../../../course/draft/list/shape-rows'
import { ownIdOf } from '../../../course/draft/shapes/map-edit-subjects'
import { draftChangeWords } from '../../../course/draft/words/draft-change-words'
import { failureText } from '../../frame/failure-text'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { Dialog } from '../../kit/dialog'
import { TextAreaField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import { submittedDespiteUndoText } from '../draft-state'
import type { SubmitReply } from '../submit-draft'
import { useDraft } from '../use-draft'
import { ChangeListGroup, type TakeBackWords, useFoldState } from './change-list'
import styles from './draft-dialog.module.css'
import { DraftConflicts, RefusedChanges } from './objections'
import type { StudioContext } from './studio-context'
import { useTakeBackFocus } from './use-take-back-focus'

const draftTakeBackWords: TakeBackWords = {
  group: (label, count) =>
    count === 1 ? `Take back the change in ${label}` : `Take back all ${count} changes in ${label}`,
  row: (title, count) =>
    count === 1 ? `Take back ${title}'s change` : `Take back ${title}'s ${count} changes`,
  item: text => `Take back: ${text}`,
}

function submittedText({ version, hasEarlierNote }: SubmitReply): string {
  const submitted = version ? `Submitted: version ${version} of the course.` : 'Submitted.'
  return hasEarlierNote
    ? `${submitted} It went in with your first try, and has the note that you wrote then.`
    : submitted
}

type Props = {
  onClose(): void
  /** The draft has merged its own course into that one, and is gone with it. */
  onMergedInto(courseId: string): void
  studio: StudioContext
}

/** Everything that the player has changed and not submitted yet. */
export function DraftDialog({ onClose, onMergedInto, studio }: Props) {
  const rowLabels = useLastingLabels()
  const draft = useDraft(draft => ({
    courseId: draft.courseId,
    survivorId: draft.merge?.survivorId ?? draft.courseId,
    count: draft.count,
    blockers: draft.blockers,
    conflicts: draft.conflicts,
    submittedDespiteUndo: draft.submittedDespiteUndo,
    submitting: draft.submitting,
    submit: draft.submit,
    discard: draft.discard,
  }))
  const { count, blockers, courseId, survivorId } = draft
  const whatOf = useLineNames(studio, rowLabels)
  const submitKey = ['drafts', 'submit', courseId]
  const [note, setNote] = useState(useUnfinishedWrite<string>(submitKey)?.variables ?? '')
  const { mutate, reset, isPending, error, data } = useSingleMutation({
    mutationKey: submitKey,
    toast: ['Draft', 'submitted', submittedText],
    mutationFn: (note: string) => draft.submit(note),
    // The dialog says what failed.
    meta: { quiet: true },
    onSuccess: () => setNote(''),
  })
  // The draft may first have to catch up with the server, which can take long.
  const submitting = isPending || draft.submitting
  // Beside the button that they disable: a long list would hide them.
  const reasons = blockers.map(blocker => (
    <p key={blocker} role="status" className={styles.blocker}>
      {blocker}
    </p>
  ))

  return (
    <Dialog
      open
      size="lg"
      focusBody
      title="Your draft"
      closeTitle="Close the list; your draft is kept"
      onClose={submitting ? undefined : onClose}
      footer={
        count > 0 && (
          <div className={styles.footer}>
            {reasons}
            <TextAreaField
              label="What did you change? (optional, shown in the course's history)"
              rows={2}
              maxLength={500}
              placeholder="Hole 7 is a par 4 on the club's card"
              value={note}
              onChange={setNote}
            />
            {error && (
              <p role="alert" className={styles.error}>
                Not submitted: {failureText(error, 'something went wrong')}
              </p>
            )}
            <div className={styles.buttons}>
              <DiscardButton
                count={count}
                disabled={submitting}
                onDiscard={() => {
                  reset()
                  void draft.discard()
                }}
              />
              <Button
                variant="primary"
                title="Make your changes part of the course everybody plays, as one version in its history"
                disabled={submitting || blockers.length > 0 || draft.conflicts.length > 0}
                onClick={() =>
                  mutate(note, {
                    onSuccess(reply) {
                      if (survivorId === courseId) return
                      onMergedInto(survivorId)
                      showToast(submittedText(reply), 'success')
                    },
                  })
                }
              >
                {submitting ? 'Submitting…' : `Submit ${countNoun(count, 'change')}`}
              </Button>
            </div>
          </div>
        )
      }
    >
      <DraftConflicts whatOf={whatOf} onSettled={reset} />
      <RefusedChanges whatOf={whatOf} onSettled={reset} />
      {draft.submittedDespiteUndo.length > 0 && (
        <p role="status" className={styles.blocker}>
          {submittedDespiteUndoText(draft.submittedDespiteUndo.length)}
        </p>
      )}
      {count === 0 ? (
        (blockers.length === 0 || data || submitting) && (
          <p role="status">
            {submitting
              ? 'Your changes are in. Reading the course again…'
              : data
                ? submittedText(data)
                : 'No changes yet. Everything you change in Greenloft is listed here until you submit it.'}
          </p>
        )
      ) : (
        <>
          {data && !submitting && (
            <p role="status">{submittedText(data)} You have changed more since:</p>
          )}
          <DraftChanges studio={studio} rowLabels={rowLabels} onTakeBack={reset} />
        </>
      )}
      {count === 0 && reasons}
    </Dialog>
  )
}

type DiscardProps = { count: number; disabled: boolean; onDiscard(): void }

function DiscardButton({ count, disabled, onDiscard }: DiscardProps) {
  const [isAsking, setAsking] = useState(false)
  const changes = countNoun(count, 'change')
  return (
    <>
      <Button
        variant="quiet"
        title="Throw your whole draft away"
        disabled={disabled}
        onClick={() => setAsking(true)}
      >
        Discard draft
      </Button>
      <ConfirmDialog
        open={isAsking}
        destructive
        title={`Discard ${changes}?`}
        confirmLabel={`Discard ${changes}`}
        onConfirm={onDiscard}
        onCancel={() => setAsking(false)}
      >
        Your whole draft of this course is thrown away. This can't be undone.
      </ConfirmDialog>
    </>
  )
}

/** Before it is known what clashes, the course is read again, and what somebody has deleted is gone from it. */
function useLastingLabels() {
  const rowLabels = useDraft(draft => draft.rowLabels)
  const [before] = useState(rowLabels)
  return useMemo(() => {
    const both = <Name,>(of: (labels: typeof rowLabels) => ReadonlyMap<string, Name>) =>
      new Map([...of(before), ...of(rowLabels)])
    const [teeNames, yardageRows] = [both(one => one.teeNames), both(one => one.yardageRows)]
    return { ...rowLabels, teeNames, yardageRows }
  }, [before, rowLabels])
}

type Labels = ReturnType<typeof useLastingLabels>

/** A shape on the map goes by its name where it has one. */
function useLineNames({ namer }: StudioContext, rowLabels: Labels) {
  const { editedCells, shapeChanges } = useDraft(({ editedCells, shapeChanges }) => ({
    editedCells,
    shapeChanges,
  }))
  return useCallback(
    ({ change }: DraftLine): string => {
      const what = capitalise(draftChangeWords(change, rowLabels, editedCells).what)
      if (!isSourceEdit(change)) return what
      const key = ownIdOf(change)
      // A setting is told with the shape that it is for.
      const shape = shapeChanges?.find(one => one.key === key)
      const place = namer.shape(shape ?? { key, kind: 'changed', noun: 'Shape' })
      if (isPlacedByNoun(place)) return what
      return `${shape?.setting ? 'A course setting' : what}: ${place.row.title}`
    },
    [namer, rowLabels, editedCells, shapeChanges],
  )
}

type ChangesProps = Pick<Props, 'studio'> & { rowLabels: Labels; onTakeBack(): void }

function DraftChanges({ studio: { namer, onSelect }, rowLabels, onTakeBack }: ChangesProps) {
  const { lines, editedCells, shapeChanges, mapSources, takeOut, submitting } = useDraft(draft => ({
    lines: draft.lines,
    editedCells: draft.editedCells,
    shapeChanges: draft.shapeChanges,
    mapSources: draft.mapSources,
    takeOut: draft.takeOut,
    submitting: draft.submitting,
  }))
  const groups = useMemo(
    () => draftGroups({ lines, rowLabels, editedCells, shapeChanges }, namer),
    [lines, rowLabels, editedCells, shapeChanges, namer],
  )
  const { isOpen, toggle } = useFoldState()
  const { list, remember } = useTakeBackFocus<HTMLElement>(groups)
  const takeBack = useCallback(
    (items: readonly DraftItem[]) => {
      onTakeBack()
      takeOut(content => withoutItems(content, items, mapSources))
    },
    [onTakeBack, takeOut, mapSources],
  )
  const [asked, setAsked] = useState<readonly DraftItem[]>([])
  const press = useCallback(
    (items: readonly DraftItem[]) => {
      remember()
      // No undo brings them back, and in a small window the button that opened the list lies over the first "×".
      if (countItems(items) > 1) setAsked(items)
      else takeBack(items)
    },
    [remember, takeBack],
  )
  const changes = countNoun(countItems(asked), 'change')

  let rowsLeft = useRowLimit(groups.reduce((sum, { rows }) => sum + rows.length, 0))
  const shown: ReactNode[] = []
  for (const group of groups) {
    shown.push(
      <ChangeListGroup
        key={group.id}
        group={group}
        isOpen={isOpen(group.id)}
        onToggle={toggle}
        rowLimit={rowsLeft}
        isTakeable={isTakeable}
        onTakeBack={press}
        words={draftTakeBackWords}
        busy={submitting}
        onSelect={onSelect}
      />,
    )
    if (isOpen(group.id)) rowsLeft = Math.max(0, rowsLeft - group.rows.length)
  }
  return (
    <section ref={list} aria-label="Changes">
      {shown}
      <ConfirmDialog
        open={asked.length > 0}
        destructive
        title={`Take back ${changes}?`}
        confirmLabel={`Take back ${changes}`}
        onConfirm={() => {
          setAsked([])
          // While the question is open, it keeps the focus that the next "×" is to get.
          setTimeout(() => takeBack(asked))
        }}
        onCancel={() => setAsked([])}
      >
        This can't be undone.
      </ConfirmDialog>
    </section>
  )
}

const firstRows = 40
const furtherRows = 200

/** A long list shows its beginning at once, and the rest as fast as it is drawn. */
function useRowLimit(total: number): number {
  const [limit, setLimit] = useState(firstRows)
  useEffect(() => {
    if (limit >= total) return
    const timer = setTimeout(() => startTransition(() => setLimit(limit + furtherRows)))
    return () => clearTimeout(timer)
  }, [limit, total])
  return limit
}

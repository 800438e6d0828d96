import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { cardDraftKey, isNewCourseId } from '../../../course/draft/changes/card-draft-keys'
import type { DraftContent } from '../../../course/draft/content/draft-content'
import { useEditableCard } from '../../courses/course-queries'
import { useDraft } from '../../draft/use-draft'
import { useWithSubmitted } from '../../draft/use-with-submitted'
import { ReadState } from '../../frame/read-state'
import { useSameRecord } from '../../frame/use-same-record'
import { ClubSection } from './club-section'
import { CourseRecordContext } from './course-record-context'
import { CourseFields, CourseSection, parentCourseCell } from './course-section'
import styles from './record.module.css'
import { newCourseCard, pendingCells, recordHoles } from './record-cells'
import { type RecordSection, recordStepCheck } from './record-step-check'
import { ScorecardSection } from './scorecard-section'
import { lastTeeHole, listTees } from './tee-list'
import { TeesSection } from './tees-section'
import type { HeldPlace } from './use-place'

type Props = {
  /** `new` for a course that is being added. */
  directoryId: string
  /** Without one, all are shown. */
  section?: RecordSection
  /** A practice facility is being added. */
  addsPractice?: boolean
  /** Where the club of a course is that is being added. */
  newPlace?: HeldPlace
  /** Shows the course's own fields in its place. */
  courses?: (fields: ReactNode) => ReactNode
  /** Is told the first thing that the open section lacks. */
  block(reason: string | null): void
}

const cardPartsOf = ({
  editedCells,
  addedRows,
  removedTees,
}: Pick<DraftContent, 'editedCells' | 'addedRows' | 'removedTees'>) => ({
  editedCells,
  addedRows,
  removedTees,
})

/** A course's record in the directory. Every edit goes into the draft. */
export function CourseRecordEditor(props: Props) {
  const { directoryId, section, addsPractice = false, newPlace, courses, block } = props
  const isNew = isNewCourseId(directoryId)
  const stored = useEditableCard(directoryId, !isNew)
  const card = isNew ? newCourseCard : stored.data
  const edited = useDraft(cardPartsOf)
  const setDraft = useDraft(draft => draft.setDraft)
  const { editedCells, addedRows, removedTees } = useWithSubmitted(
    edited,
    cardPartsOf,
    stored.dataUpdatedAt,
  )
  const pendingFor = useMemo(() => pendingCells(card ?? newCourseCard), [card])
  const [held, setHeld] = useState<readonly string[]>([])
  const hold = useCallback((reason: string) => {
    setHeld(all => [...all, reason])
    return () => setHeld(all => all.toSpliced(all.indexOf(reason), 1))
  }, [])
  const record = useSameRecord({ editedCells, pendingFor, setDraft, hold })
  const holes = useMemo(() => (card ? recordHoles(card, editedCells) : []), [card, editedCells])
  const tees = useMemo(
    () => (card ? listTees({ card, holes, editedCells, addedRows, removedTees }) : []),
    [card, holes, editedCells, addedRows, removedTees],
  )
  const isPractice = isNew ? addsPractice : card?.course.isPracticeFacility === true
  const missing = card
    ? (held[0] ?? recordStepCheck(section, { card, editedCells, holes, tees, isPractice }))
    : null
  useEffect(() => block(missing), [block, missing])

  if (!card) {
    return (
      <ReadState
        isWhole
        read={stored}
        loading="Reading this course's record…"
        failed="Could not read this course's record"
      />
    )
  }

  const shows = (one: RecordSection) => section === undefined || section === one
  const isAtParent =
    isNew && isPractice && Boolean(editedCells.get(cardDraftKey(parentCourseCell))?.value)
  const course =
    shows('club') &&
    (courses ? (
      courses(<CourseFields card={card} isNew={isNew} />)
    ) : (
      <CourseSection card={card} isNew={isNew} isPractice={isPractice} />
    ))
  const hasCard = holes.length > 0 && !isPractice
  return (
    <CourseRecordContext value={record}>
      <div className={styles.record}>
        {isNew && course}
        {card.club && !isAtParent && shows('club') && (
          <ClubSection card={card} newPlace={newPlace} isNew={isNew} />
        )}
        {!isNew && course}
        {hasCard && (shows('scorecard') || shows('teeCard')) && (
          <section className={styles.section}>
            <h2>{section === 'teeCard' ? 'Tees' : 'Scorecard'}</h2>
            {shows('scorecard') && <ScorecardSection card={card} holes={holes} isNew={isNew} />}
            {shows('teeCard') && (
              <TeesSection
                card={card}
                tees={tees}
                lastHole={lastTeeHole(card, holes, editedCells)}
                isNew={isNew}
              />
            )}
          </section>
        )}
      </div>
    </CourseRecordContext>
  )
}

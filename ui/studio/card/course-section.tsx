/*
 * Shows the fields of a course's own record and, for a course that already exists, the choice of
 * its club. Edits are drafts kept in the record context by table, row and field; the wind hint and
 * the club choice read the draft first and the card second. The clubs come from a server search
 * that follows the typed text. Choosing one drafts its id together with a label, so that it can
 * still be named when a later search no longer lists it.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { cardDraftKey, newClubRowId } from '../../../course/draft/changes/card-draft-keys'
import type { ClubListing } from '../../../server/types/directory'
import type { EditableCard } from '../../../server/types/directory-course'
import { courseKey } from '../../courses/course-queries'
import { directoryApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { Field } from '../../kit/field'
import { SelectField } from '../../kit/select-field'
import { useCourseRecord } from './course-record-context'
import styles from './record.module.css'
import { compassPoint, draftValue, isSameName, metresPerFoot } from './record-cells'
import { RecordField } from './record-field'

/**
 * The row 'new' is the id that newCourseCard gives its course, so the parent is drafted on the
 * course being added.
 */
export const parentCourseCell = { table: 'courses', rowId: 'new', field: 'parentCourseId' }

type Props = { card: EditableCard; isNew: boolean }

/** The course's own fields. */
export function CourseFields({ card, isNew }: Props) {
  const { editedCells } = useCourseRecord()
  const { displayName = '' } = useAuth().authState?.user ?? {}
  const { id, name, altitudeM, windTowardDeg, designer } = card.course
  const own = (field: string) => ({ table: 'courses', rowId: id, field })
  // The hint follows the draft, not only the stored value: 65 gives "toward the ENE", as 65 / 22.5
  // rounds to 3. A cleared wind is null and gets no hint.
  const wind = draftValue(editedCells, own('windTowardDeg'), windTowardDeg)
  // An unknown value has to stay null, or the field would show the word "null".
  const text = (value: number | null) => (value === null ? null : String(value))
  return (
    <div className={styles.fields}>
      <RecordField label="Course name" {...own('name')} value={name || null} />
      {!isNew && <ClubChoice card={card} />}
      <RecordField
        label="Altitude (ft)"
        {...own('altitudeM')}
        value={text(altitudeM)}
        scale={metresPerFoot}
      />
      <RecordField
        label="Prevailing wind, blowing toward (°)"
        {...own('windTowardDeg')}
        value={text(windTowardDeg)}
        numeric="bearing"
        hint={typeof wind === 'number' && `toward the ${compassPoint(wind)}`}
      />
      <RecordField
        label="Course architect"
        {...own('designer')}
        value={designer}
        hint="Whoever designed the course in real life, not you: Donald Ross or Alister MacKenzie, for example."
        error={shown =>
          isSameName(shown, displayName)
            ? "That's your name. The architect is the person who designed the course in real life; leave it blank if you don't know."
            : null
        }
      />
    </div>
  )
}

export function CourseSection({
  card,
  isNew,
  isPractice,
}: Props & { isPractice: boolean }): ReactNode {
  const { editedCells } = useCourseRecord()
  const parent = editedCells.get(cardDraftKey(parentCourseCell))
  return (
    <section className={styles.section}>
      <header>
        <h2>{isPractice ? 'The practice facility' : 'The course'}</h2>
        {isNew && isPractice && parent && (
          <p>At {parent.label}: it is on that course's club, and listed under it.</p>
        )}
      </header>
      <CourseFields card={card} isNew={isNew} />
    </section>
  )
}

function ClubChoice({ card }: { card: EditableCard }) {
  const { editedCells, pendingFor, setDraft } = useCourseRecord()
  const [text, setText] = useState('')
  const { course, club, courseId } = card
  const search = text.trim()
  const { data, isPlaceholderData, isFetchedAfterMount } = useQuery({
    queryKey: courseKey('directory-clubs', courseId, search),
    queryFn: () => directoryApi.clubsForCourse(courseId, search || undefined),
    staleTime: 60_000,
    // Keeps the last list on show while the next one loads, so the options don't vanish with each
    // letter typed.
    placeholderData: before => before,
    meta: { quiet: true },
  })
  // A list held over from the previous search counts as unread, since it doesn't answer the text
  // now typed.
  const isUnread = !data || isPlaceholderData
  const cell = { table: 'courses', rowId: course.id, field: 'clubId' }
  const draft = editedCells.get(cardDraftKey(cell))
  const chosen = typeof draft?.value === 'string' ? draft.value : course.clubId
  const found = (data?.items ?? []).map(one => ({ value: one.id, label: clubText(one) }))
  // The option for a new club is in the select anyway, so it counts as listed. Another chosen club
  // that the search didn't return gets an option of its own below, or the select would have no
  // label for it.
  const isListed = chosen === newClubRowId || found.some(({ value }) => value === chosen)
  const recordName = club?.name || undefined
  const current =
    chosen === course.clubId
      ? recordName || 'this club'
      : (draft?.label ?? recordName ?? 'this club')

  function choose(id: string) {
    setText('')
    const listed = data?.items.find(one => one.id === id)?.name
    const label =
      id === newClubRowId
        ? 'a new club'
        : (listed ?? (id === course.clubId ? (recordName ?? 'this club') : 'another club'))
    // A club without a name adds no fromLabel at all, as spreading undefined adds nothing.
    const from = recordName && { fromLabel: recordName }
    setDraft({ ...cell, value: id, label, ...from }, course.clubId)
  }

  return (
    <div data-tour="course-club">
      <Field
        label={
          <>
            Club
            {pendingFor.has(cardDraftKey(cell)) && (
              <span className={styles.pending}>not published</span>
            )}
          </>
        }
        error={isUnread && isFetchedAfterMount && 'Could not load the clubs — trying again.'}
      >
        <SelectField
          size="md"
          value={chosen}
          options={[
            ...(chosen && !isListed ? [{ value: chosen, label: current }] : []),
            ...found,
            // An Enter right after the typing is meant for the club that is being looked up.
            { value: newClubRowId, label: '+ a new club…', isDisabled: search !== '' && isUnread },
          ]}
          alwaysShow={[newClubRowId]}
          placeholder="Search for a club…"
          onInputChange={(typed, { action }) => action === 'input-change' && setText(typed)}
          onChange={choose}
        />
      </Field>
    </div>
  )
}

/**
 * Parts that are null or false drop out: a club 12 km away with 2 courses and no city reads "Pines
 * · 12 km · 2 courses". A distance of 0 stays, as "0 km".
 */
const clubText = ({ name, city, km, courses }: ClubListing) =>
  [name, city, km !== null && `${km} km`, courses > 1 && `${courses} courses`]
    .filter(Boolean)
    .join(' · ')

import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { countNoun } from '../../../course/basics/word-forms'
import type { ClubCourse } from '../../../server/types/directory'
import type { MergePicks } from '../../../server/types/directory-merges'
import { courseKey } from '../../courses/course-queries'
import { mergeLetter } from '../../courses/listing-texts'
import { MergeLetter } from '../../courses/merge-choice-group'
import { ListingMergePicker } from '../../courses/merge-pickers'
import { useDraft } from '../../draft/use-draft'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { Checkbox } from '../../kit/checkbox'
import { guideAddress } from '../guide-address'
import styles from './club-courses.module.css'
import { compassPoint, metresPerFoot } from './record-cells'

type Props = {
  directoryId: string
  /** The fields of the open course. */
  current: ReactNode
}

/** Every course of the club, the open one with its fields to edit. */
export function ClubCourses({ directoryId, current }: Props) {
  const read = useQuery({
    queryKey: courseKey('club-courses', directoryId),
    queryFn: () => directoryApi.getClubCourses(directoryId),
    staleTime: 60_000,
    meta: { quiet: true },
  })
  const [ticked, setTicked] = useState<readonly string[]>([])
  const editing = <Badge tone="success">This course · editing</Badge>

  const { data } = read
  const courses = data?.courses ?? []
  const hasSeveral = courses.length > 1
  const toggle = (id: string) =>
    setTicked(ticked.includes(id) ? ticked.filter(other => other !== id) : [...ticked, id])
  const rows = courses.map(course => {
    const { id, name, nine, holes, here } = course
    const isOpen = id === directoryId
    return (
      <li key={id} data-current={isOpen || undefined} data-here={here || undefined}>
        <header
          title={hasSeveral ? 'Tick the listings that are one course, to merge them' : undefined}
        >
          {hasSeveral && (
            <Checkbox
              label={<MergeLetter letter={mergeLetter(ticked, id)} />}
              aria-label={`${name} is a duplicate`}
              title={`Tick ${name} to merge it with another listing of the same course`}
              checked={ticked.includes(id)}
              onChange={() => toggle(id)}
            />
          )}
          <strong>{name}</strong>
          <span className={styles.holes}>
            {nine && 'Nine · '}
            {countNoun(holes, 'hole')}
          </span>
          {isOpen ? (
            editing
          ) : (
            <Button asChild size="sm">
              <Link
                to={guideAddress(id, 'club')}
                title={`Open ${name} in Greenloft to change its details. Your draft of this one is kept.`}
              >
                Open
              </Link>
            </Button>
          )}
        </header>
        {isOpen ? current : <ClubCourseDetails course={course} />}
      </li>
    )
  })
  // Until the club's courses are read, and for practice facilities, which are not among them. Its
  // place in the list is the same, since its fields may be typed in when the others arrive.
  if (!courses.some(({ id }) => id === directoryId)) {
    rows.unshift(
      <li key={directoryId} data-current>
        <header>
          <strong>This course</strong>
          {editing}
        </header>
        {current}
      </li>,
    )
  }
  return (
    <section className={styles.club} data-tour="club-courses">
      <h2>Every course at this club</h2>
      {data ? (
        <p>
          {courses.some(({ nine }) => nine) && "Any two of the club's nines play as an 18. "}
          Check this course's details here. Open another course to change its own.
          {hasSeveral && ' If two listings here are one course, tick both and merge them into one.'}
        </p>
      ) : (
        <ReadState
          read={read}
          loading="Reading this club's courses…"
          failed="Couldn't read this club's courses:"
        />
      )}
      <ul>{rows}</ul>
      {data && (
        <>
          <MergeTicked ticked={ticked} onMerged={() => setTicked([])} />
          <DraftedMerge courses={courses} />
        </>
      )}
    </section>
  )
}

function MergeTicked({ ticked, onMerged }: { ticked: readonly string[]; onMerged(): void }) {
  const setMerge = useDraft(draft => draft.setMerge)
  const [picks, setPicks] = useState<MergePicks | null>(null)
  if (ticked.length === 0) return null
  if (ticked.length === 1) return <p>Tick the other listing that is the same course.</p>
  return (
    <div className={styles.merge}>
      <p>Merge {ticked.length} listings into one course. What the merged course keeps:</p>
      <ListingMergePicker courseIds={ticked} onChange={setPicks} />
      <Button
        variant="primary"
        disabled={!picks}
        title="Put this merge in your draft: it is made when you submit the draft, each listing a version in the course's History"
        onClick={() => {
          if (!picks) return
          const { survivorId, nameFrom, cardFrom } = picks
          const courseIds = [...ticked]
          setMerge({ op: 'mergeListings', courseIds, survivorId, nameFrom, cardFrom })
          onMerged()
        }}
      >
        Merge {ticked.length} listings
      </Button>
    </div>
  )
}

function DraftedMerge({ courses }: { courses: readonly ClubCourse[] }) {
  const { merge, setMerge } = useDraft(({ merge, setMerge }) => ({ merge, setMerge }))
  if (!merge) return null
  const names = merge.courseIds.map(
    id => courses.find(course => course.id === id)?.name ?? 'a listing',
  )
  return (
    <p className={styles.drafted}>
      In your draft: {names.join(', ')} merged into one course, when you submit it.
      <Button size="sm" title="Take this merge out of your draft" onClick={() => setMerge(null)}>
        Don't merge
      </Button>
    </p>
  )
}

export function ClubCourseDetails({ course }: { course: ClubCourse }) {
  const { name, altitudeM, windTowardDeg: wind, designer } = course
  const rows = [
    ['Course name', name],
    [
      'Altitude (ft)',
      altitudeM !== null && Math.round(altitudeM / metresPerFoot).toLocaleString('en-US'),
    ],
    [
      'Prevailing wind, blowing toward (°)',
      wind !== null && `${wind}° · toward the ${compassPoint(wind)}`,
    ],
    ['Course architect', designer?.trim()],
  ] as const
  return (
    <dl className={styles.details} aria-label={`${name}'s details`}>
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value || '—'}</dd>
        </div>
      ))}
    </dl>
  )
}

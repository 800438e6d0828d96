import type { ReactNode } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { DirectoryHit } from '../../../server/types/directory'
import {
  courseDisplayName,
  directoryClubSummary,
  hasNines,
  holesAndParText,
  joinParts,
  maxMergeListings,
  mergeLetter,
  placeLine,
} from '../../courses/listing-texts'
import { MergeLetter } from '../../courses/merge-choice-group'
import { CourseBadges } from '../../frame/course-badges'
import { Badge } from '../../kit/badge'
import { DirectoryRow } from './directory-row'
import styles from './directory-rows.module.css'
import { clubCourseTick, clubTick, listingTick, type MergeMode, type Tick } from './merge-mode'

type Ticking = { mode: MergeMode; onTick: (tick: Tick) => void }

/** A listing's rows while duplicates are being ticked. */
export function TickRows({ hit, ...ticking }: Ticking & { hit: DirectoryHit }) {
  if (ticking.mode.kind === 'club') return <ClubTickRow hit={hit} {...ticking} />
  if (!hasNines(hit)) {
    return (
      <TickRow
        tick={listingTick(hit)}
        heading={courseDisplayName(hit)}
        badges={<CourseBadges hit={hit} />}
        summary={directoryClubSummary(hit)}
        {...ticking}
      />
    )
  }
  const courses = [
    ...(hit.courses ?? []).map(course => ({ course, isNine: false })),
    ...(hit.nines ?? []).map(course => ({ course, isNine: true })),
  ]
  return (
    <>
      <DirectoryRow
        heading={courseDisplayName(hit)}
        badges={<CourseBadges hit={hit} club />}
        summary={`${directoryClubSummary(hit)} · tick each course that is a listing of the same course`}
      />
      {courses.map(({ course, isNine }) => (
        <TickRow
          key={course.id}
          level={1}
          tick={clubCourseTick(hit, course)}
          heading={course.name}
          badges={isNine && <Badge>Nine</Badge>}
          summary={holesAndParText(course)}
          {...ticking}
        />
      ))}
    </>
  )
}

function ClubTickRow({ hit, ...ticking }: Ticking & { hit: DirectoryHit }) {
  const tick = clubTick(hit)
  const listed = [...(hit.courses ?? []), ...(hit.nines ?? [])].map(({ name }) => name)
  const names = listed.length > 0 ? listed : [hit.name]
  const its = names.length === 1 ? 'Its course' : `Its ${countNoun(names.length, 'course')}`
  const row = {
    heading: tick?.name ?? courseDisplayName(hit),
    badges: <Badge>Club</Badge>,
    summary: joinParts([placeLine(hit), `${its}: ${names.join(', ')}`]),
  }
  return tick ? <TickRow tick={tick} {...row} {...ticking} /> : <DirectoryRow {...row} />
}

type TickRowProps = Ticking & {
  tick: Tick
  level?: 0 | 1
  heading: string
  badges?: ReactNode
  summary: string
}

function TickRow({ tick, mode, onTick, level = 0, heading, badges, summary }: TickRowProps) {
  const { kind, ticks } = mode
  const ids = ticks.map(({ id }) => id)
  const letter = mergeLetter(ids, tick.id)
  const isFull = !letter && ticks.length >= maxMergeListings
  const what = kind === 'club' ? `the club ${tick.name}` : tick.name
  const title = letter
    ? `Untick ${what}: it is not one of them`
    : isFull
      ? `At most ${maxMergeListings} listings at a time`
      : kind === 'club'
        ? `Tick ${what}: it is a listing of the same club, and its courses move with it`
        : `Tick ${what}: it is a listing of the same course`
  return (
    <label
      className={styles.tick}
      data-level={level}
      data-selected={!!letter || undefined}
      data-disabled={isFull || undefined}
      title={title}
    >
      <input
        type="checkbox"
        checked={!!letter}
        disabled={isFull}
        aria-label={tick.name}
        onChange={() => onTick(tick)}
      />
      <span className={styles.letter}>
        <MergeLetter letter={letter} />
      </span>
      <span className={styles.words}>
        <span className={styles.heading}>
          {level > 0 && <span aria-hidden="true">└</span>}
          <span className={styles.name}>{heading}</span>
          {badges}
        </span>
        <span className={styles.summary}>{summary}</span>
      </span>
    </label>
  )
}

/*
 * Words what changes when one of a club's nines gets holes 10–18, and shows each text as a
 * paragraph. The text about pairings and what was played on them appears only when the nine is
 * paired with others.
 */
import type { EditableCard } from '../../../server/types/directory-course'
import styles from './record.module.css'

/** What it means for a club's nine to become an eighteen of its own. */
export function NineConversionNote({ card }: { card: EditableCard }) {
  return (
    <div className={styles.paragraphs}>
      {nineConversionTexts(card).map(text => (
        <p key={text}>{text}</p>
      ))}
    </div>
  )
}

export function nineConversionTexts({ course, club }: Pick<EditableCard, 'course' | 'club'>) {
  const usage = course.nineUsage
  // Without usage the list is empty, and then both the mention in the first text and the whole
  // second text fall away.
  const pairs = usage?.eighteensWith ?? []
  const paired = pairs.length > 0 ? `, played as an 18 with ${pairs.join(', ')}` : ''
  const counts = [
    counted(usage?.rounds, 'round', 'rounds'),
    counted(usage?.records, 'course record', 'course records'),
    counted(usage?.events, 'tournament or challenge', 'tournaments or challenges'),
    counted(usage?.builds, 'build', 'builds'),
  ].filter(text => text !== null)
  const isOne = pairs.length === 1
  return [
    `${course.name} is one of ${club?.name || 'its club'}'s nines${paired}. With holes 10–18 it is an 18 of its own, and no longer one of the club's nines.`,
    ...(pairs.length > 0
      ? [
          `It can't be paired with ${isOne ? 'that nine' : 'those nines'} into a new 18. ${
            counts.length > 0
              ? `What was played on its 18s with ${isOne ? 'it' : 'them'} (${counts.join(', ')}) stays as it was.`
              : 'Nothing has been played on its 18s yet.'
          }`,
        ]
      : []),
    'If the club has another nine, add it as a course of its own at the club instead.',
  ]
}

/**
 * A missing or zero count gives null, which the filter above drops: 1 round and 3 builds read "1
 * round, 3 builds".
 */
const counted = (count = 0, one: string, several: string) =>
  count > 0 ? `${count} ${count === 1 ? one : several}` : null

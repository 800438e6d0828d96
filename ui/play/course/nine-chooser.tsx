import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useRef } from 'react'
import type { NinesToPlay } from '../../../server/types/directory'
import { directoryQueryKeys } from '../../courses/course-queries'
import { directoryStaleMs } from '../../courses/listing-texts'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import styles from './nine-chooser.module.css'
import type { NinesChoice } from './open-place'

type Nine = NinesToPlay['nines'][number]

type NineChooserProps = {
  /** The club's listing. */
  clubCourseId: string
  current: { front: string; back: string | null } | null
  onChoose: (choice: NinesChoice) => void
  disabled?: boolean
}

export function defaultNines([front, back]: readonly Nine[]): NinesChoice | null {
  return front ? { front: choiceOf(front), back: back ? choiceOf(back) : null } : null
}

const choiceOf = ({ courseId, name }: Nine) => ({ courseId, name })

/** Which of a club's nines are played, and in which order. */
export function NineChooser({ clubCourseId, current, onChoose, disabled }: NineChooserProps) {
  const read = useQuery({
    queryKey: directoryQueryKeys.ninesToPlay(clubCourseId),
    queryFn: () => directoryApi.ninesToPlay(clubCourseId),
    staleTime: directoryStaleMs,
    meta: { quiet: true },
  })
  const { data } = read
  const nines = useMemo(
    () => data && [...data.nines].sort((a, b) => a.name.localeCompare(b.name)),
    [data],
  )
  const choose = useRef(onChoose)
  useEffect(() => {
    choose.current = onChoose
  })
  const isUnchosen = current === null
  useEffect(() => {
    const choice = isUnchosen && nines && defaultNines(nines)
    if (choice) choose.current(choice)
  }, [isUnchosen, nines])

  if (!nines) {
    return (
      <ReadState
        read={read}
        loading="Loading the club's nines…"
        failed="Couldn't load this club's nines:"
      />
    )
  }
  const front = nines.find(({ courseId }) => courseId === current?.front)
  const back = nines.find(({ courseId }) => courseId === current?.back)
  const report = (nextFront: Nine | undefined, nextBack: Nine | undefined) => {
    if (!nextFront) return
    onChoose({ front: choiceOf(nextFront), back: nextBack ? choiceOf(nextBack) : null })
  }
  return (
    <div className={styles.chooser}>
      <NineRow label="Front nine">
        {nines.map(nine => (
          <NineButton
            key={nine.courseId}
            isPressed={nine === front}
            disabled={disabled}
            title={`Start on the ${nine.name} nine (${nine.holes} holes${nine.par ? `, par ${nine.par}` : ''})`}
            onClick={() => report(nine, back === nine ? undefined : back)}
          >
            {nine.name}
          </NineButton>
        ))}
      </NineRow>
      <NineRow label="Back nine">
        <NineButton
          isPressed={!!front && !back}
          disabled={disabled || !front}
          title="Play the front nine on its own: 9 holes"
          onClick={() => report(front, undefined)}
        >
          None: 9 holes
        </NineButton>
        {nines
          .filter(nine => nine !== front)
          .map(nine => (
            <NineButton
              key={nine.courseId}
              isPressed={nine === back}
              disabled={disabled || !front}
              title={`Finish on the ${nine.name} nine: 18 holes`}
              onClick={() => report(front, nine)}
            >
              {nine.name}
            </NineButton>
          ))}
      </NineRow>
    </div>
  )
}

function NineRow({ label, children }: { label: string; children: React.ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would stand above the row
    <div role="group" aria-label={label} className={styles.row}>
      <span className={styles.label}>{label}</span>
      {children}
    </div>
  )
}

type NineButtonProps = {
  isPressed: boolean
  disabled?: boolean
  title: string
  onClick: () => void
  children: string
}

const NineButton = ({ isPressed, ...button }: NineButtonProps) => (
  <button type="button" className={styles.nine} aria-pressed={isPressed} {...button} />
)

import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { DirectoryHit } from '../../../server/types/directory'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { TextField } from '../../kit/text-field'
import admin from '../shared/admin.module.css'
import styles from './competitions.module.css'
import { PickedCourse } from './picked-course'
import { hitText, placeText } from './venue-text'

const leastLetters = 3
const pauseMs = 300

type Props = {
  venue: DirectoryHit | null
  onPick: (venue: DirectoryHit | null) => void
  label?: string
  pickedLabel?: string
}

/** Picks a course by a search of the course directory. */
export function VenuePicker({
  venue,
  onPick,
  label = 'Venue (directory course)',
  pickedLabel = 'Venue',
}: Props) {
  const [text, setText] = useState('')
  const taken = useAfterPause(text.trim())
  const search = useQuery({
    queryKey: ['admin', 'venueSearch', taken],
    queryFn: ({ signal }) => directoryApi.search(taken, 8, {}, { signal }),
    enabled: !venue && taken.length >= leastLetters,
  })

  if (venue) {
    return (
      <PickedCourse label={pickedLabel} place={placeText(venue)} onChange={() => onPick(null)}>
        {hitText(venue)}
      </PickedCourse>
    )
  }

  return (
    <div className={styles.picker}>
      <TextField
        label={label}
        placeholder="Search the directory…"
        value={text}
        onChange={setText}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          // It would send the form around this field.
          event.preventDefault()
          const first = search.data?.items[0]
          if (first && taken === text.trim()) onPick(first)
        }}
      />
      {!search.data && taken.length >= leastLetters && (
        <ReadState
          read={search}
          loading="Searching…"
          failed="The directory couldn't be searched."
        />
      )}
      {search.data && taken.length >= leastLetters && (
        <ul className={styles.hits} aria-label="Courses found">
          {search.data.items.map(hit => (
            <li key={hit.id}>
              <Button size="sm" variant="quiet" onClick={() => onPick(hit)}>
                {hitText(hit)}
                <span className={admin.muted}>{placeText(hit)}</span>
              </Button>
            </li>
          ))}
          {search.data.items.length === 0 && (
            <li className={admin.muted}>No course of this name.</li>
          )}
        </ul>
      )}
    </div>
  )
}

/** The text once its writer pauses. */
function useAfterPause(text: string): string {
  const [taken, setTaken] = useState(text)
  useEffect(() => {
    const timer = setTimeout(() => setTaken(text), pauseMs)
    return () => clearTimeout(timer)
  }, [text])
  return taken
}

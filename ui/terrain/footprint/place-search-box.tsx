import { useRef, useState } from 'react'
import type { FoundPlace } from '../../../server/types/directory'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { retryAfterSignIn } from '../../frame/password-needed'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import { moveThroughResults } from '../../kit/move-through-results'
import { usePressOutside } from '../../kit/use-press-outside'
import styles from './place-search-box.module.css'

export type PlaceResult = Pick<FoundPlace, 'label' | 'lat' | 'lon' | 'bounds'>

type Props = { placeholder?: string; onPlaceSelected: (place: PlaceResult) => void }

const fewestCharacters = 3

/** Finds a town, a road or a course by its name. */
export function PlaceSearchBox({ placeholder, onPlaceSelected }: Props) {
  const [text, setText] = useState('')
  const [places, setPlaces] = useState<readonly PlaceResult[] | null>(null)
  const [note, setNote] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const request = useRef(0)
  const box = useRef<HTMLFormElement>(null)
  const isShort = text.trim().length < fewestCharacters

  const close = () => {
    setPlaces(null)
    setNote(null)
  }
  usePressOutside(box, places !== null || note !== null, close)

  async function search() {
    const wanted = text.trim()
    if (wanted.length < fewestCharacters) {
      setPlaces(null)
      setNote(wanted ? 'Type at least three characters.' : null)
      return
    }
    request.current += 1
    const mine = request.current
    const isNewest = () => mine === request.current
    setBusy(true)
    setNote(null)
    try {
      const found = await retryAfterSignIn(() => directoryApi.searchPlaces(wanted))
      if (!isNewest()) return
      setPlaces(found.places.length > 0 ? found.places : null)
      if (found.places.length === 0) setNote('Nothing found for that.')
    } catch (error) {
      if (!isNewest()) return
      setPlaces(null)
      setNote(failureText(error, 'Search failed.'))
    } finally {
      if (isNewest()) setBusy(false)
    }
  }

  return (
    <form
      ref={box}
      className={styles.box}
      onSubmit={event => {
        event.preventDefault()
        void search()
      }}
      onKeyDown={event => {
        if (event.key === 'Escape') close()
        moveThroughResults(event)
      }}
    >
      <FormInput
        type="search"
        aria-label="Find a place"
        className={styles.text}
        placeholder={placeholder}
        value={text}
        onChange={event => {
          setText(event.target.value)
          setNote(null)
        }}
        onKeyDown={event => {
          // A form whose button is disabled takes no Enter.
          if (event.key !== 'Enter') return
          event.preventDefault()
          void search()
        }}
      />
      <Button
        size="sm"
        type="submit"
        disabled={isBusy || isShort}
        title={isShort ? 'Type at least three characters.' : 'Look for this place'}
      >
        {isBusy ? '…' : 'Search'}
      </Button>
      {note && (
        <p role="status" className={styles.note}>
          {note}
        </p>
      )}
      {places && (
        <ul className={styles.places} aria-label="Places found">
          {places.map(place => (
            <li key={`${place.label} ${place.lat} ${place.lon}`}>
              <button
                type="button"
                title="Centre the footprint here"
                onClick={() => {
                  close()
                  setText(place.label)
                  onPlaceSelected(place)
                }}
              >
                {place.label}
              </button>
            </li>
          ))}
        </ul>
      )}
    </form>
  )
}

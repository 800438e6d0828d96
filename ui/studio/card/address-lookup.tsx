import { useRef, useState } from 'react'
import type { FoundPlace } from '../../../server/types/directory'
import type { LatLon } from '../../../server/types/place'
import { directoryApi } from '../../frame/api/server'
import { retryAfterSignIn } from '../../frame/password-needed'
import { Button } from '../../kit/button'
import { moveThroughResults } from '../../kit/move-through-results'
import { TextField } from '../../kit/text-field'
import { usePressOutside } from '../../kit/use-press-outside'
import styles from './place-fields.module.css'

type Props = {
  label: React.ReactNode
  value: string
  onChange(address: string): void
  near?: LatLon | null
}

const shortestSearch = 4

/** A street address, typed or picked from what a search finds. */
export function AddressLookup({ label, value, onChange, near = null }: Props) {
  const [places, setPlaces] = useState<readonly FoundPlace[]>([])
  const [note, setNote] = useState<string | null>(null)
  const [isSearching, setSearching] = useState(false)
  const latestSearch = useRef(0)
  const box = useRef<HTMLDivElement>(null)
  // The list lies over the fields below.
  usePressOutside(box, places.length > 0, () => setPlaces([]))

  function clear() {
    latestSearch.current++
    setSearching(false)
    setPlaces([])
    setNote(null)
  }

  async function search() {
    clear()
    const text = value.trim()
    if (text.length < shortestSearch) return
    const ours = latestSearch.current
    setSearching(true)
    const found = await retryAfterSignIn(() => directoryApi.searchPlaces(text, near)).then(
      ({ places }) => places,
      () => null,
    )
    if (ours !== latestSearch.current) return
    setSearching(false)
    setPlaces(found ?? [])
    if (!found) setNote('Look-up failed — what you typed will be used as it is.')
    else if (found.length === 0) setNote('No match — what you typed will be used as it is.')
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are pressed in its field and list
    <div
      ref={box}
      className={styles.address}
      data-tour="club-address"
      onKeyDown={event => {
        if (event.key === 'Escape') clear()
        moveThroughResults(event)
      }}
    >
      <TextField
        label={label}
        hint={note}
        value={value}
        placeholder="Street address"
        autoComplete="off"
        onChange={text => {
          clear()
          onChange(text)
        }}
        onKeyDown={event => event.key === 'Enter' && void search()}
      />
      <Button
        title="Search for this address"
        disabled={isSearching || value.trim().length < shortestSearch}
        onClick={search}
      >
        {isSearching ? '…' : 'Search'}
      </Button>
      {places.length > 0 && (
        <ul className={styles.places} aria-label="Addresses found">
          {places.map((place, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a new search brings a new list
            <li key={index}>
              <button
                type="button"
                onClick={() => {
                  clear()
                  onChange(place.address ?? place.label)
                }}
              >
                {placeText(place)}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

const placeText = ({ address, label, city, postcode }: FoundPlace) =>
  address ? [address, city, postcode].filter(Boolean).join(' · ') : label

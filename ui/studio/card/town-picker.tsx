import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { InputActionMeta } from 'react-select'
import type { City, CityRecord, FoundCity, Region } from '../../../server/types/directory'
import type { LatLon } from '../../../server/types/place'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import { SelectField } from '../../kit/select-field'
import { type ViewerArea, viewerAreaFromBounds } from '../../terrain/viewer-area'
import styles from './place-fields.module.css'
import type { ClubPlace, HeldPlace } from './use-place'

export type Town = { id: string; name: string }

type Props = {
  held: HeldPlace
  town: Town | null
  /** With nothing when another country or state was chosen, where the town that was picked is not. */
  onChange(town: Town | null): void
  /** Where a town that the directory lacks would be added. */
  position?: LatLon | null
  onAreaChange?: (area: ViewerArea | null) => void
  tourMark?: string
}

const minutes = (count: number) => count * 60_000
const townRadius = 6_000

const regionOptions = (regions: readonly Region[], stored: string, isKnown: boolean) => {
  const options = regions.map(({ name }) => ({ value: name, label: name }))
  if (isKnown || !stored) return options
  const label = regions.length > 0 ? `${stored} (as stored)` : stored
  return [{ value: stored, label }, ...options]
}

export function TownPicker(props: Props) {
  const { held, onChange, position = null, tourMark } = props
  const { place, onPlaceChange, countries, inCountry, states, inState } = held
  const [picked, setPicked] = useState<LatLon | null>(null)
  const areStatesLoading = inCountry
    ? !states.isFetched
    : Boolean(place.country) && !countries.isFetched

  const adding = useAddTown(onChange, setPicked)
  function leaveTown(to: Partial<ClubPlace>) {
    setPicked(null)
    adding.forget()
    onPlaceChange(to)
    onChange(null)
  }

  const [stored, setStored] = useState<LatLon | null>(null)
  const centre = picked ?? stored
  const region = inState ?? inCountry
  const area = centre
    ? { lat: centre.lat, lon: centre.lon, radiusM: townRadius }
    : region?.bounds
      ? viewerAreaFromBounds(region.bounds)
      : null
  useReportedArea(area, props.onAreaChange)

  return (
    <div className={styles.town} data-tour={tourMark}>
      <Field
        label="Country"
        error={
          countries.isFetched &&
          !countries.data &&
          'Could not load the country list — showing the stored value.'
        }
      >
        <SelectField
          size="md"
          value={place.country}
          options={regionOptions(countries.data?.items ?? [], place.country, !!inCountry)}
          disabled={!countries.isFetched}
          placeholder={countries.isFetched ? 'Select a country' : 'Loading…'}
          onChange={country => country !== place.country && leaveTown({ country, state: '' })}
        />
      </Field>
      <StateField
        states={states.data?.items ?? []}
        isLoading={areStatesLoading}
        state={place.state}
        isKnown={inState !== undefined}
        onType={state => onPlaceChange({ state })}
        onChoose={state => leaveTown({ state })}
      />
      {inCountry && inState ? (
        <TownOfState
          key={`${inCountry.code} ${inState.code}`}
          {...props}
          position={position}
          countryCode={inCountry.code}
          stateCode={inState.code}
          adding={adding}
          onPick={setPicked}
          onStored={setStored}
        />
      ) : (
        <TownByName
          {...props}
          countryCode={inCountry?.code ?? null}
          isLoading={place.state !== '' && areStatesLoading}
          adding={adding}
          onPick={setPicked}
        />
      )}
      {inState && !position && (
        <p className={styles.note}>
          Place the course's footprint to use a town the directory does not hold yet — adding one
          needs a position, since a town with no coordinates could never be matched to the course
          that asked for it.
        </p>
      )}
    </div>
  )
}

type StateFieldProps = {
  states: readonly Region[]
  isLoading: boolean
  state: string
  isKnown: boolean
  onType(name: string): void
  onChoose(name: string): void
}

/**
 * A list, also while it loads: what is typed meanwhile searches it as soon as it is there. In
 * countries without states a plain input takes its place, with that text.
 */
function StateField({ states, isLoading, state, isKnown, onType, onChoose }: StateFieldProps) {
  const hasList = states.length > 0 || isLoading
  /** Into the list; null while the player is elsewhere. */
  const [typed, setTyped] = useState<string | null>(null)
  useEffect(() => {
    if (hasList || typed === null) return
    if (typed) onType(typed)
    setTyped(null)
  }, [hasList, typed, onType])

  return (
    <Field label="State / Province">
      {hasList ? (
        <SelectField
          size="md"
          value={state}
          options={regionOptions(states, state, isKnown)}
          isLoading={isLoading}
          placeholder={isLoading ? 'Loading…' : 'Select a state or province'}
          onFocus={() => setTyped('')}
          // The list also empties its text after it was left.
          onInputChange={text => setTyped(before => (before === null ? null : text))}
          onBlur={() => {
            if (isLoading && typed) onType(typed)
            setTyped(null)
          }}
          onChange={name => name !== state && onChoose(name)}
        />
      ) : (
        <FormInput
          autoFocus={typed !== null}
          value={state}
          placeholder="State, province or region"
          onChange={event => onType(event.target.value)}
        />
      )}
    </Field>
  )
}

/** The same area is reported once, however often it is worked out. */
function useReportedArea(
  area: ViewerArea | null,
  report: ((area: ViewerArea | null) => void) | undefined,
) {
  const text = area && `${area.lat.toFixed(5)} ${area.lon.toFixed(5)} ${Math.round(area.radiusM)}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text stands for the area
  useEffect(() => report?.(area), [text])
}

type NewTown = CityRecord & { country: string }

/** Adds a town to the directory and chooses it, unless another was chosen meanwhile. */
function useAddTown(choose: (town: Town) => void, pick: (position: LatLon | null) => void) {
  const cache = useQueryClient()
  const latest = useRef<NewTown | null>(null)
  const { mutate, isPending, error, reset } = useSingleMutation({
    toast: ['Town', 'added'],
    mutationFn: async ({ country, ...record }: NewTown) =>
      (await directoryApi.createCity(country, record)).city,
    meta: { quiet: true },
    onSuccess(town, record) {
      if (latest.current !== record) return
      pick({ lat: record.lat, lon: record.lon })
      choose(town)
    },
    // Also after a failure: it may be added, and must not be offered as a new one again.
    onSettled() {
      void cache.invalidateQueries({ queryKey: ['regions', 'cities'] })
      void cache.invalidateQueries({ queryKey: ['regions', 'towns'] })
    },
  })
  return {
    isPending,
    error: error && failureText(error, 'Could not add that town'),
    add(record: NewTown) {
      latest.current = record
      mutate(record)
    },
    /** Something else was chosen. */
    forget() {
      latest.current = null
      reset()
    },
  }
}

type Adding = ReturnType<typeof useAddTown>

/** Choosing an option also reports a text, which is no typing. */
const typedText = (take: (text: string) => void) => (text: string, meta: InputActionMeta) => {
  if (meta.action === 'input-change') take(text)
}

const optionOf = ({ id, name }: Town) => ({ value: id, label: name.trim() || 'the town on record' })

const noTowns: readonly City[] = []
const townsFailed = 'Could not load the towns — trying again.'
const newTown = 'new:'

type TownOfStateProps = Props & {
  position: LatLon | null
  countryCode: string
  stateCode: string
  adding: Adding
  onPick(position: LatLon | null): void
  onStored(position: LatLon | null): void
}

function TownOfState(props: TownOfStateProps) {
  const {
    town: chosen,
    onChange,
    position,
    countryCode,
    stateCode,
    adding,
    onPick,
    onStored,
  } = props
  const [text, setText] = useState('')
  const { data, isPending, isPlaceholderData, isFetchedAfterMount } = useQuery({
    queryKey: ['regions', 'cities', countryCode, stateCode, text],
    queryFn: () => directoryApi.listCities(countryCode, { state: stateCode, q: text }),
    staleTime: minutes(5),
    placeholderData: before => before,
    meta: { quiet: true },
  })
  const towns = data?.items ?? noTowns

  const stored = chosen && towns.find(({ id }) => id === chosen.id)
  const { lat, lon } = stored ?? {}
  useEffect(() => {
    onStored(lat === undefined || lon === undefined ? null : { lat, lon })
    return () => onStored(null)
  }, [lat, lon, onStored])

  const options = towns
    .filter(({ id }) => id !== null || position)
    .map(({ id, name }) => ({ value: id ?? newTown + name, label: name }))
  if (chosen && !stored) options.unshift(optionOf(chosen))
  const isUnread = !data || isPlaceholderData
  const isFailed = isUnread && isFetchedAfterMount
  const name = text.trim()
  // An Enter right after the typing must not add a town that the directory has.
  const isNew =
    !isUnread &&
    name.length >= 2 &&
    !towns.some(town => town.name.toLowerCase() === name.toLowerCase())

  if (position && isNew) {
    options.push({ value: newTown + name, label: `Add “${name}” to the directory` })
  }

  function choose(value: string) {
    setText('')
    const town = towns.find(one => (one.id ?? newTown + one.name) === value)
    onPick(positionOf(town))
    if (value.startsWith(newTown)) {
      const name = value.slice(newTown.length)
      adding.add({ country: countryCode, name, state: stateCode, ...position! })
    } else {
      adding.forget()
      onChange({ id: value, name: options.find(option => option.value === value)?.label ?? '' })
    }
  }

  return (
    <Field
      label="Town / city"
      hint={adding.isPending && 'Adding…'}
      error={adding.error || (isFailed && townsFailed)}
    >
      <SelectField
        size="md"
        value={chosen?.id ?? null}
        options={options}
        isLoading={isUnread}
        disabled={adding.isPending}
        placeholder={isPending ? 'Loading…' : 'Search for the town'}
        noOptionsMessage={() =>
          position
            ? 'No town by that name.'
            : 'No town by that name. Go on without it: after Terrain, you can add it on the Club step.'
        }
        onInputChange={typedText(setText)}
        onChange={choose}
      />
    </Field>
  )
}

type TownByNameProps = Props & {
  countryCode: string | null
  /** The state's own list of towns may take this one's place, with what was typed here. */
  isLoading: boolean
  adding: Adding
  onPick(position: LatLon | null): void
}

function TownByName(props: TownByNameProps) {
  const { held, town: chosen, onChange, countryCode, isLoading, adding } = props
  const [text, setText] = useState('')
  const name = text.trim()
  const { data, isFetched } = useQuery({
    queryKey: ['regions', 'towns', countryCode, name],
    queryFn: () => directoryApi.searchCities(name, { country: countryCode }),
    enabled: name.length >= 2,
    staleTime: minutes(5),
    meta: { quiet: true },
  })
  const found = (data?.items ?? []).map((town, index) => ({
    town,
    value: town.id ?? `found:${index}`,
  }))
  const options = found
    .filter(({ town }) => town.id !== null || positionOf(town))
    .map(({ town, value }) => ({ value, label: foundTownText(town) }))
  // Enter picks the first, which is to be a town that was searched for.
  if (chosen && !name && !options.some(({ value }) => value === chosen.id)) {
    options.unshift(optionOf(chosen))
  }

  function choose(value: string) {
    const town = found.find(one => one.value === value)?.town
    setText('')
    if (!town) return
    props.onPick(positionOf(town))
    held.onPlaceChange({ country: town.country, state: town.state ?? '' })
    if (town.id === null) {
      const { name, stateCode, countryCode, lat, lon } = town
      adding.add({ country: countryCode, name, state: stateCode, lat, lon })
    } else {
      adding.forget()
      onChange({ id: town.id, name: town.name })
    }
  }

  return (
    <Field label="Town / city" error={adding.error}>
      <SelectField
        size="md"
        value={chosen?.id ?? null}
        options={options}
        // The server knows towns by more than the words of the list.
        filterOption={null}
        disabled={isLoading}
        isLoading={name.length >= 2 && !isFetched}
        loadingMessage={() => 'Searching…'}
        placeholder={isLoading ? 'Loading…' : adding.isPending ? 'Adding…' : 'Search for the town'}
        noOptionsMessage={() =>
          name.length < 2
            ? "Type the town's name"
            : data
              ? 'No town by that name. To add one, pick its country and state first.'
              : townsFailed
        }
        onInputChange={typedText(setText)}
        onChange={choose}
      />
    </Field>
  )
}

const foundTownText = ({ name, state, country }: FoundCity) =>
  [name, [state, country].filter(Boolean).join(', ')].filter(Boolean).join(' · ')

const positionOf = (town: Partial<LatLon> | undefined): LatLon | null =>
  Number.isFinite(town?.lat) && Number.isFinite(town?.lon)
    ? { lat: town!.lat!, lon: town!.lon! }
    : null

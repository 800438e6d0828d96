import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { cardDraftKey, newClubRowId } from '../../../course/draft/changes/card-draft-keys'
import type { DirectoryHit } from '../../../server/types/directory'
import type { LatLon } from '../../../server/types/place'
import { useDraft } from '../../draft/use-draft'
import { directoryApi } from '../../frame/api/server'
import { CourseBadges } from '../../frame/course-badges'
import { GuardedLink } from '../../frame/guarded-link'
import { ReadState } from '../../frame/read-state'
import { ownData } from '../../frame/use-read-page'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { TextField } from '../../kit/text-field'
import type { ViewerArea } from '../../terrain/viewer-area'
import { parentCourseCell } from '../card/course-section'
import { type Town, TownPicker } from '../card/town-picker'
import type { ClubPlace, HeldPlace } from '../card/use-place'
import { guideAddress } from '../guide-address'
import styles from './find-course-page.module.css'

const typingMs = 300
const facilityRadius = 1_500
const nameCell = { table: 'courses', rowId: 'new', field: 'name' }
export const townCell = { table: 'clubs', rowId: newClubRowId, field: 'cityId' }

type Parent = { id: string; name: string; position?: LatLon }

type Props = {
  isPractice: boolean
  /** The flow's: its later steps show it and may change it. */
  held: HeldPlace
  onNoMatch(area: ViewerArea | null): void
}

/** Has the player look whether the directory lists the course already. */
export function FindCoursePage({ isPractice, held, onNoMatch }: Props) {
  const { editedCells, setDraft, drop } = useDraft(({ editedCells, setDraft, drop }) => ({
    editedCells,
    setDraft,
    drop,
  }))
  const name = String(editedCells.get(cardDraftKey(nameCell))?.value ?? '')
  const townDraft = editedCells.get(cardDraftKey(townCell))
  const town: Town | null =
    typeof townDraft?.value === 'string'
      ? { id: townDraft.value, name: townDraft.label ?? '' }
      : null
  const [area, setArea] = useState<ViewerArea | null>(null)
  const [parent, setParent] = useState<Parent | null>(() => {
    const draft = editedCells.get(cardDraftKey(parentCourseCell))
    return typeof draft?.value === 'string' ? { id: draft.value, name: draft.label ?? '' } : null
  })

  const kind = isPractice ? 'practice facility' : 'course'
  const trimmed = name.trim()

  function addIt() {
    setDraft({ ...nameCell, value: trimmed }, '')
    if (isPractice && parent) {
      setDraft({ ...parentCourseCell, value: parent.id, label: parent.name }, null)
    } else if (isPractice) drop(cardDraftKey(parentCourseCell))
    const atParent = isPractice && parent?.position
    onNoMatch(atParent ? { ...atParent, radiusM: facilityRadius } : area)
  }

  return (
    <div className={styles.page}>
      <section className={styles.fields} aria-label="Your course">
        <h2>Your course</h2>
        <TextField
          label={isPractice ? 'Facility name' : 'Course name'}
          aria-label={isPractice ? 'Facility name' : 'Course name'}
          autoFocus
          autoComplete="off"
          value={name}
          placeholder={isPractice ? 'Riverside Driving Range' : 'Riverside Golf Club'}
          onChange={value => setDraft({ ...nameCell, value }, '')}
        />
        <TownPicker
          held={held}
          town={town}
          onChange={now =>
            now
              ? setDraft({ ...townCell, value: now.id, label: now.name }, null)
              : drop(cardDraftKey(townCell))
          }
          onAreaChange={setArea}
          tourMark="find-town"
        />
      </section>
      <Results
        name={trimmed}
        town={town}
        place={held.place}
        kind={kind}
        isPractice={isPractice}
        parent={parent}
        onParent={setParent}
      />
      <footer className={styles.footer}>
        {isPractice && (
          <p>
            {parent ? `At ${parent.name}.` : 'At no course: pick its course above if it has one.'}
          </p>
        )}
        <Button
          variant="primary"
          data-tour="find-none"
          title="The directory doesn't have it: describe it on the next step, with what you typed here filled in"
          disabled={!trimmed}
          onClick={onFirstClick(addIt)}
        >
          None of these: add my {kind}
        </Button>
      </footer>
    </div>
  )
}

type ResultsProps = {
  name: string
  town: Town | null
  place: ClubPlace
  kind: string
  isPractice: boolean
  parent: Parent | null
  onParent(parent: Parent | null): void
}

const leastName = 2

function Results({ name, town, place, kind, ...choice }: ResultsProps) {
  const { country, state } = place
  const query = useSettled({ name, town, country, state })
  const isAsked = (one: { name: string; town: Town | null }) =>
    one.name.length >= leastName || one.town !== null
  const search = useQuery({
    queryKey: ['find-course', query.name, query.town?.id ?? null, query.country, query.state],
    queryFn: () => findCourses(query),
    enabled: isAsked(query),
    placeholderData: before => before,
    meta: { quiet: true },
  })
  if (!isAsked({ name, town })) {
    return (
      <p className={styles.note}>
        Type the {kind}'s name, or pick its town, to see what the directory has.
      </p>
    )
  }
  const data = ownData(search)
  if (!data) {
    return (
      <ReadState
        read={search}
        loading="Looking in the directory…"
        failed="Couldn't search the directory:"
      />
    )
  }
  // Earlier results stay until the next ones are there. That there were none says nothing now.
  const none = (text: string) => (
    <p>{search.isPlaceholderData ? 'Looking in the directory…' : text}</p>
  )
  const list = (hits: readonly DirectoryHit[]) => (
    <ul>
      {hits.map(hit => (
        <Listing key={hit.id} hit={hit} {...choice} />
      ))}
    </ul>
  )
  return (
    <>
      <section className={styles.results}>
        <h2>Courses named like it</h2>
        {data.named.length > 0 ? (
          list(data.named)
        ) : name.length >= leastName ? (
          none('None by that name.')
        ) : (
          <p>Type its name to look for it by name.</p>
        )}
      </section>
      {town && (
        <section className={styles.results}>
          <h2>Other courses in {town.name}</h2>
          <p>In case it is listed under another name, such as its club's.</p>
          {data.inTown.length > 0 ? list(data.inTown) : none('No other courses there.')}
        </section>
      )}
    </>
  )
}

type Search = { name: string; town: Town | null; country: string; state: string }

async function findCourses({ name, town, country, state }: Search) {
  const filters = { country, state, fantasy: 'include' }
  const [named, inTown] = await Promise.all([
    name.length >= leastName ? directoryApi.search(name, 10, filters) : null,
    town ? directoryApi.search('', 50, { ...filters, city: town.name }) : null,
  ])
  const ids = new Set(named?.items.map(({ id }) => id))
  return {
    named: named?.items ?? [],
    inTown: (inTown?.items ?? []).filter(({ id }) => !ids.has(id)),
  }
}

/** What was typed and picked, once that has been still for a moment. */
function useSettled(search: Search): Search {
  const [settled, setSettled] = useState(search)
  const text = JSON.stringify(search)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(JSON.parse(text)), typingMs)
    return () => clearTimeout(timer)
  }, [text])
  return settled
}

type ListingProps = Pick<ResultsProps, 'isPractice' | 'parent' | 'onParent'> & { hit: DirectoryHit }

function Listing({ hit, isPractice, parent, onParent }: ListingProps) {
  const title = courseTitle(hit)
  const { id, lat, lon, facilities } = hit
  const isChosen = parent?.id === id
  return (
    <li>
      <div className={styles.listing}>
        <div>
          <strong>{title}</strong> <CourseBadges hit={hit} />
          <small>{[hit.city, hit.state, hit.country].filter(Boolean).join(', ')}</small>
        </div>
        {isPractice && !hit.isPracticeFacility ? (
          <Button
            size="sm"
            variant={isChosen ? 'primary' : 'secondary'}
            aria-pressed={isChosen}
            title={`The practice facility is at ${title}: it joins its club and is listed under it`}
            onClick={() => {
              const position = lat !== null && lon !== null && { position: { lat, lon } }
              onParent(isChosen ? null : { id, name: title, ...position })
            }}
          >
            {isChosen ? 'Its course' : "It's at this course"}
          </Button>
        ) : (
          <ThisIsIt id={id} title={title} />
        )}
      </div>
      {isPractice && facilities && facilities.length > 0 && (
        <ul aria-label={`Practice facilities at ${title}`}>
          {facilities.map(facility => (
            <li key={facility.id} className={styles.listing}>
              <span>└ {facility.name}</span>
              <ThisIsIt id={facility.id} title={facility.name} />
            </li>
          ))}
        </ul>
      )}
    </li>
  )
}

const ThisIsIt = ({ id, title }: { id: string; title: string }) => (
  <Button asChild size="sm">
    <GuardedLink to={guideAddress(id)} title={`This is it: open ${title} in Greenloft`}>
      This is it
    </GuardedLink>
  </Button>
)

export function courseTitle({ clubName, name }: Pick<DirectoryHit, 'clubName' | 'name'>): string {
  if (!clubName || !name) return name || clubName || ''
  return clubName.toLowerCase() === name.toLowerCase() ? name : `${clubName} — ${name}`
}

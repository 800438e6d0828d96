import { useEffect, useRef, useState } from 'react'
import type { OsmFreshness } from '../../../server/types/directory'
import { directoryApi } from '../../frame/api/server'
import { Spinner } from '../../kit/loading'
import styles from './osm-freshness-banner.module.css'

const freshnessPollMs = 10_000
const clockMs = 60_000

const freshnessStageTexts = new Map([
  ['detected', 'in our copy, updating the course next'],
  ['updating_course', 'updating the course'],
  ['rebuilding', 'rebuilding the course for play'],
  [
    'terrain',
    'the course area moved; it waits for terrain to be built there, which can take a while',
  ],
])

export function timeAgo(time: string, now: number): string {
  const seconds = Math.max(0, Math.round((now - Date.parse(time)) / 1000))
  if (seconds < 90) return 'just now'
  const minutes = Math.round(seconds / 60)
  if (minutes < 90) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  return hours < 36 ? `${hours} h ago` : new Date(time).toLocaleDateString()
}

type BannerProps = {
  directoryId: string
  initial: OsmFreshness | null | undefined
  /** The map's changes are in the course now. */
  onLanded: () => void
}

/** Whether a course is up to date with OpenStreetMap, or how far the map's latest changes are. */
export function OsmFreshnessBanner({ directoryId, initial, onLanded }: BannerProps) {
  const [answer, setAnswer] = useState({ initial, shown: initial, now: Date.now() })
  const { shown, now } = answer.initial === initial ? answer : { shown: initial, now: Date.now() }
  const landed = useRef(onLanded)
  useEffect(() => {
    landed.current = onLanded
  })

  const isPending = !!shown?.pending
  useEffect(() => {
    if (!isPending) return
    let isShown = true
    const timer = setInterval(async () => {
      // A failed look is repeated by the next one.
      const next = await directoryApi.getOsmFreshness(directoryId).catch(() => null)
      if (!next || !isShown) return
      setAnswer({ initial, shown: next, now: Date.now() })
      if (next.pending) return
      isShown = false
      landed.current()
    }, freshnessPollMs)
    return () => {
      isShown = false
      clearInterval(timer)
    }
  }, [isPending, directoryId, initial])

  useEffect(() => {
    const timer = setInterval(() => setAnswer(answer => ({ ...answer, now: Date.now() })), clockMs)
    return () => clearInterval(timer)
  }, [])

  if (shown?.pending) return <PendingChanges pending={shown.pending} now={now} />
  if (!shown?.currentTo) return null
  const { currentTo, lastChangeAt } = shown
  return (
    <p className={styles.banner}>
      {`OpenStreetMap: up to date as of ${timeAgo(currentTo, now)}`}
      {lastChangeAt && ` · last change pulled in ${timeAgo(lastChangeAt, now)}`}
    </p>
  )
}

const linkedIds = 3

function PendingChanges({
  pending,
  now,
}: {
  pending: NonNullable<OsmFreshness['pending']>
  now: number
}) {
  const { changesetIds, stage, since, error } = pending
  const linked = changesetIds.slice(0, linkedIds)
  const more = changesetIds.length - linked.length
  return (
    <div role="status" className={styles.banner}>
      <p className={styles.stage}>
        <Spinner />
        {`OpenStreetMap changes on their way: ${freshnessStageTexts.get(stage) ?? ''}`}
      </p>
      <p>
        {linked.length > 0 && (
          <>
            {linked.length > 1 ? 'Changesets ' : 'Changeset '}
            {linked.map((id, index) => (
              <span key={id}>
                {index > 0 && ', '}
                <a
                  href={`https://www.openstreetmap.org/changeset/${id}`}
                  target="_blank"
                  rel="noreferrer"
                >
                  {id}
                </a>
              </span>
            ))}
            {more > 0 && ` and ${more} more`}
            {' · '}
          </>
        )}
        {`seen ${timeAgo(since, now)}. The map updates here when they land.`}
      </p>
      {error && <p className={styles.error}>{error}</p>}
    </div>
  )
}

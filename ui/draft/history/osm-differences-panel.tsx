import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { OsmDifference } from '../../../server/types/course-history'
import { invalidateCourse, osmDifferencesKey } from '../../courses/course-queries'
import { courseHistoryApi } from '../../frame/api/server'
import { FoldedEntry } from './folded-entry'
import { osmSlotLabel } from './history-labels'
import { valueText } from './recorded-value'
import { useTwoTaps } from './two-tap-buttons'
import styles from './version-history-panel.module.css'

type Props = { courseId: string; isAdmin: boolean }

/** Where players left the map behind, or know better than it. */
export function OsmDifferencesPanel({ courseId, isAdmin }: Props) {
  const cache = useQueryClient()
  const { data } = useQuery({
    queryKey: osmDifferencesKey(courseId),
    queryFn: () => courseHistoryApi.osmDiff(courseId),
    meta: { quiet: true },
  })
  const { button, failure } = useTwoTaps<unknown>(
    [...osmDifferencesKey(courseId), 'revert'],
    () => void invalidateCourse(cache, courseId),
  )
  const differences = data?.differences ?? []
  if (differences.length === 0) return null
  return (
    <FoldedEntry
      title={`Differs from OpenStreetMap · ${differences.length}`}
      tooltip="Show what players changed from OpenStreetMap"
    >
      <ul className={styles.differences}>
        {differences.map(difference => {
          const { featureId, field } = difference
          const key = `${featureId}|${field ?? ''}`
          return (
            <li key={key}>
              <Difference difference={difference} />
              {isAdmin &&
                button(key, {
                  label: 'Revert to OpenStreetMap',
                  tooltip: "Put OpenStreetMap's back, and follow OpenStreetMap again",
                  armedTooltip: "Tap again to put OpenStreetMap's back",
                  run: () => courseHistoryApi.revertToOsm(courseId, featureId, field),
                })}
            </li>
          )
        })}
      </ul>
      {failure}
    </FoldedEntry>
  )
}

function Difference({ difference }: { difference: OsmDifference }) {
  const { slot, osmRef, field, value, osm } = difference
  return (
    <>
      <h4>
        {osmSlotLabel(slot)}
        {osmRef && ` (${osmRef})`} · {field ?? 'removed'}
      </h4>
      {field === null ? (
        <p>Removed here; still on OpenStreetMap.</p>
      ) : (
        <dl className={styles.compared}>
          <div>
            <dt>Here</dt>
            <dd>{valueText(value)}</dd>
          </div>
          <div>
            <dt>OpenStreetMap</dt>
            <dd>{valueText(osm)}</dd>
          </div>
        </dl>
      )}
    </>
  )
}

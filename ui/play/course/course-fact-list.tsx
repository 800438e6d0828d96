import type { ReactNode } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { NearbyCourse } from '../../../server/types/osm'
import { PlayableHolesBadge } from '../../frame/course-badges'
import { Notice } from '../../kit/notice'
import { describeElevationSource } from '../../terrain/generation/elevation-source-text'
import type { CoursePick } from '../directory/course-pick'
import { canvasText } from './course-canvas'
import styles from './course-detail.module.css'
import type { Readiness } from './readiness'
import type { CourseLookup } from './use-course-facts'

const looking = 'looking…'

export function CourseFactList({ place, facts }: { place: CoursePick; facts: CourseLookup }) {
  const { record, identity, elevation, plan, footprint, isFinding, isLoading } = facts
  return (
    <dl className={styles.facts}>
      {place.directoryId ? (
        <Fact name="Holes">
          {typeof record?.playableHoles === 'number' ? (
            <PlayableHolesBadge hit={record} />
          ) : facts.hasRecordAnswer ? (
            'unknown'
          ) : (
            looking
          )}
        </Fact>
      ) : (
        <Fact name="OSM mapping">
          {isFinding.identity
            ? looking
            : identity
              ? identityText(identity)
              : 'no course polygon nearby'}
        </Fact>
      )}
      <Fact name="Elevation">
        {isFinding.elevation
          ? looking
          : elevation
            ? describeElevationSource(elevation)
            : 'none found — flat only'}
      </Fact>
      <Fact name="Canvas">
        {isLoading || facts.unread ? looking : plan ? canvasText(plan, footprint) : '—'}
      </Fact>
    </dl>
  )
}

const identityText = ({ name, holesMapped, distanceM }: NearbyCourse) =>
  `${name || '(unnamed)'} · ${countNoun(holesMapped, 'hole')} routed · ${Math.round(distanceM)} m away`

const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)

export function ReadinessBox({ blockers, notes }: Readiness) {
  const isReady = blockers.length === 0
  const lines = isReady ? notes : blockers
  return (
    <Notice tone={isReady ? 'success' : 'warning'} className={styles.readiness}>
      <strong>{isReady ? 'Ready to play' : 'This course cannot be built yet'}</strong>
      {lines.length > 0 && (
        <ul>
          {lines.map(line => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
    </Notice>
  )
}

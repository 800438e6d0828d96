import { type ReactNode, useEffect, useState } from 'react'
import { useAuth } from '../../frame/auth-provider'
import { ReadState } from '../../frame/read-state'
import { Dialog } from '../../kit/dialog'
import type { CoursePick } from '../directory/course-pick'
import { FavouriteStar } from '../directory/directory-row'
import { boxAround, geoBoxOf } from './course-canvas'
import { CourseCardPart } from './course-card-part'
import styles from './course-detail.module.css'
import { CourseFactList, ReadinessBox } from './course-fact-list'
import { CourseMap } from './course-map'
import { GenerationProgressView } from './generation-progress'
import { LaunchControls } from './launch-controls'
import { NineChooser } from './nine-chooser'
import { backOf, chooseNines, type Opened } from './open-place'
import { OsmFreshnessBanner } from './osm-freshness-banner'
import { useCourseFacts, useDirectoryCourse } from './use-course-facts'
import { type LaunchGame, useGenerationRun } from './use-generation-run'
import { useStarred } from './use-starred'

export type LaunchProps = {
  onLaunch: LaunchGame
  /** Why the game cannot start now; null when it can. */
  launchBlocked: string | null
}

type ModalProps = LaunchProps & {
  opened: Opened | null
  onChange: (edit: (opened: Opened | null) => Opened | null) => void
}

/** What is known of the picked course, and the way into the game. */
export function CourseDetailModal({ opened, onChange, ...launch }: ModalProps) {
  const [isRunning, setRunning] = useState(false)
  const { place = null, club = null } = opened ?? {}
  const shown = place ?? club
  const close = () => onChange(() => null)
  const chooser = club && (
    <NineChooser
      clubCourseId={club.club.courseId}
      current={place?.directoryId ? { front: place.directoryId, back: backOf(place) } : null}
      disabled={isRunning}
      onChoose={choice => onChange(opened => opened && chooseNines(opened, choice))}
    />
  )
  return (
    <Dialog
      open={!!shown}
      size="xl"
      focusBody
      title={
        <>
          {shown?.name}
          <small className={styles.location}>{shown?.location}</small>
        </>
      }
      corner={place?.directoryId && <PlaceStar place={place} directoryId={place.directoryId} />}
      closeTitle="Close"
      // A running build is ended by its own button only.
      onClose={isRunning ? undefined : close}
    >
      {place ? (
        <PlaceDetail place={place} onRunning={setRunning} {...launch}>
          {chooser}
        </PlaceDetail>
      ) : (
        chooser
      )}
    </Dialog>
  )
}

function PlaceStar({ place, directoryId }: { place: CoursePick; directoryId: string }) {
  const { data: record } = useDirectoryCourse(place)
  const { isStarred, toggle } = useStarred(directoryId, record?.favourited ?? place.favourited)
  return <FavouriteStar hit={{ favourited: isStarred }} onToggle={toggle} />
}

type DetailProps = LaunchProps & {
  place: CoursePick
  onRunning: (isRunning: boolean) => void
  children: ReactNode
}

function PlaceDetail({ place, onRunning, onLaunch, launchBlocked, children }: DetailProps) {
  const isAdmin = useAuth().authState?.user.role === 'admin'
  const facts = useCourseFacts(place)
  const { geometry, record, identity, plan, builds } = facts
  const { run, start, cancel } = useGenerationRun(place, facts.elevation, onLaunch, facts.noteBuilt)
  const isIdle = run.phase === 'idle'
  // A cancelled one may have to finish its terrain tiles first. Nobody need wait for that.
  const isRunning = run.phase === 'running' && !run.isCancelling
  useEffect(() => {
    onRunning(isRunning)
    return () => onRunning(false)
  }, [isRunning, onRunning])
  const back = backOf(place)
  // A course that nobody has mapped still has its ground.
  const courseBounds = identity?.bounds
    ? geoBoxOf(identity.bounds)
    : plan && boxAround(plan.center, plan.innerMeters)
  const build = builds.find(({ id }) => id === place.versionId)
  // Nothing is built for a player's version, whatever the course itself still lacks.
  const asPublished = build?.isPlayable ? { blockers: [], notes: [] } : null
  const readiness = place.versionId ? asPublished : facts.readiness
  return (
    <div className={styles.detail}>
      <div className={styles.overview}>
        <div className={styles.ground}>
          <figure>
            <CourseMap
              className={styles.map}
              directoryId={place.directoryId}
              back={back}
              features={geometry?.features ?? noFeatures}
              courseBounds={courseBounds}
              loading={facts.isGeometryPending}
            />
            <figcaption>
              Each hole from its back tee to its aim point to the green, with its number
              {identity && geometry?.hasGeometry === false && ' · nothing is mapped here yet'}
            </figcaption>
          </figure>
          {place.directoryId && !back && record && (
            <OsmFreshnessBanner
              directoryId={place.directoryId}
              initial={record.osmFreshness}
              onLanded={facts.refresh}
            />
          )}
        </div>
        <div className={styles.side}>
          {isIdle ? (
            <CourseFactList place={place} facts={facts} />
          ) : (
            <GenerationProgressView run={run} />
          )}
          {isIdle &&
            !facts.isWaiting &&
            (facts.unread ? (
              <ReadState read={facts.unread} failed="This course couldn't be looked up." />
            ) : (
              readiness && <ReadinessBox {...readiness} />
            ))}
          <div className={styles.start}>
            {children}
            <LaunchControls
              {...{ place, run, start, cancel, build, onLaunch, launchBlocked, isAdmin }}
              isReady={facts.isReady}
            />
          </div>
        </div>
      </div>
      <CourseCardPart {...{ place, record, build }} isRecordsShown={isIdle} />
    </div>
  )
}

const noFeatures: [] = []

import { unreachableCode } from '../../../bridge/server-unreachable'
import { Button } from '../../kit/button'
import { JobProgressDialog } from '../../kit/job-progress-dialog'
import type { CourseMapEditor } from '../map/course-map-editor'
import { firstOpenTraceJob } from '../map/first-open-trace-job'
import { courseFailureWords } from './course-failure-words'
import styles from './step-states.module.css'

/** Whether the map waits for something that the Terrain step gives it. */
export const waitsForTerrainStep = ({ state, reason }: Pick<CourseMapEditor, 'state' | 'reason'>) =>
  state === 'waiting' && (reason === 'terrain_not_built' || reason === 'no_footprint')

/** Why the map steps cannot be worked on. */
export function mapStateSentence({
  state,
  reason,
}: Pick<CourseMapEditor, 'state' | 'reason'>): string {
  if (state === 'loading' || state === 'capturing') {
    return "Getting the course's map ready: its first edit stores everything it is built from, which takes a minute."
  }
  if (state === 'waiting' && reason === 'terrain_not_built') {
    return "Its terrain hasn't been built yet: build it on the Terrain step, and the map steps open once it's done."
  }
  if (state === 'waiting' && reason === 'no_footprint') {
    return "Its map needs a place first: place the course's footprint on the Terrain step."
  }
  if (reason === unreachableCode) {
    return "Getting the course's map ready went wrong: the server can't be reached. The steps that don't need the map work meanwhile."
  }
  const why = reason ? `: ${courseFailureWords(reason)}` : ''
  return `Getting the course's map ready went wrong${why}. That's ours to fix; the steps that don't need the map work meanwhile.`
}

type NoticeProps = { map: Pick<CourseMapEditor, 'state' | 'reason' | 'reload'> }

export const MapStateNotice = ({ map }: NoticeProps) => (
  <div role="status" className={styles.notice}>
    {mapStateSentence(map)}
    {map.reload && (
      <Button size="sm" onClick={map.reload}>
        Try again
      </Button>
    )}
  </div>
)

/** In place of the map, while a course that is opened for the first time has its map made. */
export const MapBeingMade = ({ progress }: Pick<CourseMapEditor, 'progress'>) => (
  <div className={styles.capture}>
    <JobProgressDialog
      open
      inline
      title="Getting the course's map ready"
      jobState={firstOpenTraceJob(progress)}
    />
  </div>
)

type Props = { map: Pick<CourseMapEditor, 'state' | 'reason'>; openTerrain(): void }

export function MapNotReady({ map, openTerrain }: Props) {
  const needsBuild = map.reason !== 'no_footprint'
  return (
    <div className={styles.notReady}>
      <p>This step works on the course's map, which isn't ready yet.</p>
      {map.state === 'waiting' && (
        <Button
          title={
            needsBuild
              ? "Build the course's terrain on its Terrain step"
              : "Place the course's footprint, which is where it is, on its Terrain step"
          }
          onClick={openTerrain}
        >
          Open Terrain
        </Button>
      )}
    </div>
  )
}

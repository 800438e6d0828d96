import { StepLoading } from '../../kit/busy-note'
import type { StepBodyProps } from '../step-body-props'
import { FlagStylePanel } from './flag-style-panel'
import { TurfSections } from './turf-sections'
import { useCourseTees } from './use-course-tees'
import styles from './whole-course-look-panel.module.css'

/** How the turf, the flags and the tee markers of the whole course look. */
export default function WholeCourseLookPanel(props: StepBodyProps) {
  const { course, directoryId, previewLook } = props
  const tees = useCourseTees(directoryId)
  if (!course.doc) return <StepLoading what="Reading the course's look…" />
  const shared = { look: course.look, changes: course.lookChanges, setLook: course.setLook }
  return (
    <div className={styles.panel}>
      <TurfSections
        {...shared}
        setLook={fields => {
          course.setLook(fields)
          // The game, too, follows the thumb.
          previewLook(fields)
        }}
      />
      {directoryId && (
        <FlagStylePanel
          {...shared}
          previewLook={fields => previewLook(fields ?? null)}
          tees={tees}
        />
      )}
    </div>
  )
}

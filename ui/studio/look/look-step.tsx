import type { StepBodyProps } from '../guide/step-bodies'
import { FlagStylePanel } from './flag-style-panel'
import styles from './look-step.module.css'
import { TurfSections } from './turf-sections'
import { useCourseTees } from './use-course-tees'

/** How the turf, the flags and the tee markers of the whole course look. */
export default function LookStep({ course, directoryId, previewLook }: StepBodyProps) {
  const { look, lookChanges: changes, setLook } = course
  const tees = useCourseTees(directoryId)
  const shared = { look, changes, setLook }
  return (
    <div className={styles.step} data-tour="look-panel">
      <div className={styles.panel}>
        <TurfSections {...shared} />
        {directoryId && (
          <FlagStylePanel
            {...shared}
            previewLook={fields => previewLook(fields ?? null)}
            tees={tees}
          />
        )}
      </div>
    </div>
  )
}

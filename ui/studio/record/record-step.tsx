import type { StepBodyProps } from '../guide/step-bodies'
import { ClubCourses } from './club-courses'
import { CourseRecordEditor } from './course-record-editor'
import type { RecordSection } from './record-step-check'
import { useRecordUndo } from './use-record-undo'

/** The steps of a course's card: `club`, `scorecard` and `teeCard`. */
export default function RecordStep({ directoryId, step, block, onUndoChange }: StepBodyProps) {
  useRecordUndo(onUndoChange)
  return (
    <CourseRecordEditor
      directoryId={directoryId}
      section={step.id as RecordSection}
      courses={fields => <ClubCourses directoryId={directoryId} current={fields} />}
      block={block}
    />
  )
}

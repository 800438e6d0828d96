import type { StepBodyProps } from '../step-body-props'
import { ClubCourses } from './club-courses'
import { CourseRecordEditor } from './course-record-editor'
import type { RecordSection } from './record-step-check'

/** The steps of a course's card: `club`, `scorecard` and `teeCard`. */
export default function RecordStep({ directoryId, step, block }: StepBodyProps) {
  return (
    <CourseRecordEditor
      directoryId={directoryId}
      section={step.id as RecordSection}
      courses={fields => <ClubCourses directoryId={directoryId} current={fields} />}
      block={block}
    />
  )
}

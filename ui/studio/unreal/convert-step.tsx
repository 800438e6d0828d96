import { useEditableCard } from '../../draft/course-queries'
import { lazyPage } from '../../frame/lazy-page'
import { useNavigateFromHere } from '../../frame/use-navigate-from-here'
import type { StepBodyProps } from '../guide/step-bodies'
import { guideAddress } from '../guide-address'
import { CourseMapPreview } from '../map/course-map-preview'
import { projectIdOf } from './project-id'

const ConvertToRuntimeCourse = lazyPage(
  () => import('../../ue5/conversion/convert-to-runtime-course'),
)

export default function ConvertStep({ directoryId, course, steps }: StepBodyProps) {
  const navigate = useNavigateFromHere()
  const { data } = useEditableCard(directoryId)
  return (
    <ConvertToRuntimeCourse
      courseId={directoryId}
      courseMap={<CourseMapPreview course={course} steps={steps} />}
      projectId={projectIdOf(data)}
      onDone={id => navigate(guideAddress(id), { replace: true })}
    />
  )
}

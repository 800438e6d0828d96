import { useNavigate } from 'react-router'
import { useEditableCard } from '../../courses/course-queries'
import { lazyPage } from '../../frame/lazy-page'
import { ReadState } from '../../frame/read-state'
import { guideAddress } from '../guide-address'
import { CourseMapPreview } from '../map/course-map-preview'
import type { StepBodyProps } from '../step-body-props'
import { projectIdOf } from './project-id'

const ConvertToRuntimeCourse = lazyPage(
  () => import('../../ue5/conversion/convert-to-runtime-course'),
)

export default function ConvertStep({ directoryId, course, steps }: StepBodyProps) {
  const navigate = useNavigate()
  const card = useEditableCard(directoryId)
  if (!card.data) {
    return (
      <ReadState
        isWhole
        read={card}
        loading="Reading your course…"
        failed="Your course couldn't be loaded"
      />
    )
  }
  return (
    <ConvertToRuntimeCourse
      courseId={directoryId}
      courseMap={<CourseMapPreview course={course} steps={steps} />}
      projectId={projectIdOf(card.data)}
      onDone={id => {
        // The deletion of the original may end once another step of it is open, or another page.
        const isStillOpen = window.location.pathname.startsWith(guideAddress(directoryId))
        if (isStillOpen) void navigate(guideAddress(id), { replace: true })
      }}
    />
  )
}

import { useEditableCard } from '../../courses/course-queries'
import { lazyPage } from '../../frame/lazy-page'
import { ReadState } from '../../frame/read-state'
import { ErrorState } from '../../kit/error-state'
import type { StepBodyProps } from '../step-body-props'
import { projectIdOf } from './project-id'

const Ue5CoursePage = lazyPage(() => import('../../ue5/course/ue5-course-page'))

/** The guide's steps by the numbers that the page has for them. */
const guideSteps = new Map([
  [1, 'unrealImport'],
  [4, 'unrealPublish'],
])

/** Exporting and publishing a course of the editor project. */
export default function ProjectStep({ directoryId, step, openStep }: StepBodyProps) {
  const card = useEditableCard(directoryId)
  const projectId = projectIdOf(card.data)
  const failed = "This build couldn't be opened."
  if (!card.data) {
    return <ReadState isWhole read={card} loading="Loading course..." failed={failed} />
  }
  if (!projectId) return <ErrorState title={failed} />
  return (
    <Ue5CoursePage
      projectId={projectId}
      step={step.id === 'unrealPublish' ? 4 : 3}
      onStep={number => openStep(guideSteps.get(number) ?? 'unrealExport')}
    />
  )
}

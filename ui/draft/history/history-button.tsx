import { useState } from 'react'
import { Button } from '../../kit/button'
import { noStudio, type StudioContext } from '../dialogs/studio-context'
import { CourseHistoryDialog } from './course-history-dialog'

type Props = { courseId: string; studio?: StudioContext }

export function HistoryButton({ courseId, studio = noStudio }: Props) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button
        size="sm"
        title="Every version of this course: who changed what and when, and revert a change"
        onClick={() => setOpen(true)}
      >
        History
      </Button>
      {isOpen && (
        <CourseHistoryDialog
          key={courseId}
          courseId={courseId}
          studio={studio}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

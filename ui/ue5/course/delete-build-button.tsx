import { useState } from 'react'
import { courseKey, directoryQueryKeys } from '../../courses/course-queries'
import { coursesApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { useHostJobs } from '../../frame/host-job'
import { useNavigateFromHere } from '../../frame/use-navigate-from-here'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { showToast } from '../../kit/toast'
import { worksOn } from '../host-work'

/** Deletes a player's own build of a course, with what it left on this machine. */
export function DeleteBuildButton({ projectId, title }: { projectId: string; title: string }) {
  const navigate = useNavigateFromHere()
  const [isAsking, setAsking] = useState(false)
  const isInUse = useHostJobs().some(job => !job.hasEnded && worksOn(job, projectId))
  const { mutate, isPending } = useWrite({
    mutationKey: ['delete-build', projectId],
    write: () => deleteBuild(projectId),
    // Not what is read of the build itself: its page stays until the next one is there.
    stale: [
      directoryQueryKeys.all,
      courseKey('directory-user-courses'),
      courseKey('directory-editable-card'),
    ],
    onSaved() {
      showToast(`${title} is deleted`, 'success')
      setAsking(false)
      navigate('/app/courses')
    },
  })
  const isDesktop = getBridge() !== null
  return (
    <>
      <Button
        size="sm"
        title={
          isInUse
            ? 'Something is still at work on this build: wait for it, or cancel it on the Export step'
            : 'Delete this build: its paks stop being played; its rounds and history are kept'
        }
        disabled={isPending || isInUse}
        onClick={() => setAsking(true)}
      >
        Delete
      </Button>
      <ConfirmDialog
        open={isAsking}
        title="Delete this build?"
        confirmLabel="Delete build"
        destructive
        busy={isPending}
        onConfirm={() => mutate()}
        onCancel={() => setAsking(false)}
      >
        <p>
          {`${title} is deleted${isDesktop ? ', with its local UE5 plugin and export files' : ''}, and its published paks stop being played.`}
        </p>
        <p>Every round played on it, and its history, are kept.</p>
      </ConfirmDialog>
    </>
  )
}

async function deleteBuild(projectId: string) {
  await coursesApi.deleteCourse(projectId)
  try {
    await getBridge()?.removeCourseLocalFiles(projectId)
  } catch {
    showToast("The build is deleted, but its local files couldn't all be removed")
  }
}

import { useStoreValue } from '../../frame/value-store'
import { JobProgressDialog } from '../../kit/job-progress-dialog'
import { measuringLabel, viewshedJobId } from '../surroundings/viewshed-job'
import type { TerrainRunner, TerrainWork } from './terrain-runner'

export const isInDialog = (work: TerrainWork) =>
  work.isOpen && work.job !== undefined && work.kind !== 'idle'

/** The steps of a build, or of other work that has some. */
export function TerrainWorkDialog({ runner }: { runner: TerrainRunner }) {
  const work = useStoreValue(runner.work)
  return (
    <JobProgressDialog
      open={isInDialog(work)}
      title={work.job?.id === viewshedJobId ? measuringLabel : undefined}
      jobState={work.job && { label: doingOf(work), ...work.job }}
      isFinished={work.kind === 'done'}
      jobError={work.kind === 'failed' ? work.error : null}
      isCanceled={work.kind === 'running' && work.canceller.signal.aborted}
      onCancel={runner.cancel}
      onClose={runner.close}
    />
  )
}

/** The course's surroundings are measured after the last step, and that can take minutes. */
function doingOf(work: TerrainWork) {
  const { steps, currentStepId } = work.job ?? {}
  const isOver = steps?.every(({ status }) => status === 'completed')
  return isOver && work.kind === 'running'
    ? work.message
    : steps?.find(({ id }) => id === currentStepId)?.label
}

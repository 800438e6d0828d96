import type { HostJob } from '../../../bridge/types/host-job'
import { useStoreValue } from '../../frame/value-store'
import { classNames } from '../../kit/class-names'
import { Progress } from '../../kit/progress'
import { fetchingPictures, type TerrainJobs } from './terrain-jobs'
import type { TerrainPageStatus } from './terrain-runner'
import styles from './terrain-sidebar.module.css'
import { isInDialog } from './terrain-work-dialog'

type Props = {
  jobs: TerrainJobs
  /** Of another course, which keeps this one from being built. */
  otherBuild: HostJob | undefined
}

/** How the latest work went, or how far it is. */
export function TerrainStatus({ jobs, otherBuild }: Props) {
  const work = useStoreValue(jobs.runner.work)
  const picturesAsked = useStoreValue(jobs.picturesAsked)
  const status: TerrainPageStatus =
    work.kind === 'idle' && picturesAsked ? { kind: 'running', message: fetchingPictures } : work
  if (work.kind === 'running' && isInDialog(work)) return null
  if (status.kind === 'idle' && !otherBuild) return null
  return (
    <section className={classNames(styles.card, styles.status)} aria-live="polite">
      {otherBuild && (
        <p className={styles.note}>
          {`The terrain of ${otherBuild.subject} is being built. Once it is done, or cancelled on that course's Terrain step, you can build this one.`}
        </p>
      )}
      {status.kind === 'running' ? (
        <>
          <p className={styles.note}>{status.message}</p>
          <Progress thin label="Progress" percent={Math.max(2, status.percent ?? 4)} />
        </>
      ) : status.kind === 'done' ? (
        <p className={styles.success}>{status.message}</p>
      ) : (
        status.kind === 'failed' && (
          <p role="alert" className={styles.failure}>
            {status.error}
          </p>
        )
      )}
    </section>
  )
}

import type { ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import { Progress } from '../../kit/progress'
import type { TerrainPageStatus } from './terrain-runner'
import styles from './terrain-sidebar.module.css'

type Props = {
  status: TerrainPageStatus
  /** What keeps other work from being started. */
  children?: ReactNode
}

/** How the latest work went, or how far it is. */
export function TerrainStatus({ status, children }: Props) {
  if (status.kind === 'idle' && !children) return null
  return (
    <section className={classNames(styles.card, styles.status)} aria-live="polite">
      {children && <p className={styles.note}>{children}</p>}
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

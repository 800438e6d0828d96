import type { ReactNode } from 'react'
import styles from './step-frame.module.css'

type Props = { kind: string; title: string; status?: ReactNode; actions?: ReactNode }

/** The bar over every page of the studio: what is edited, and what can be done with all of it. */
export function StudioStepHeader({ kind, title, status, actions }: Props) {
  return (
    <header className={styles.header}>
      <div className={styles.course}>
        <p className={styles.kind}>{kind}</p>
        <p className={styles.title} title={title}>
          {title}
        </p>
        {status && <div className={styles.status}>{status}</div>}
      </div>
      <div className={styles.actions}>{actions}</div>
    </header>
  )
}

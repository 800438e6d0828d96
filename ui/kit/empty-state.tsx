import type { ReactNode } from 'react'
import { classNames } from './class-names'
import styles from './empty-state.module.css'

type EmptyStateProps = {
  title: ReactNode
  /** What belongs here, or how to fill it. */
  children?: ReactNode
  action?: ReactNode
  className?: string
}

export function EmptyState({ title, children, action, className }: EmptyStateProps) {
  return (
    <div className={classNames(styles.state, className)}>
      <svg viewBox="0 0 96 56" width="96" height="56" aria-hidden="true" className={styles.green}>
        <ellipse cx="48" cy="44" rx="46" ry="10" />
        <ellipse cx="56" cy="43" rx="4" ry="1.25" className={styles.hole} />
        <path d="M56 43V5" className={styles.pin} />
        <path d="M56 5l17 6-17 6z" className={styles.flag} />
      </svg>
      <h3>{title}</h3>
      {children && <div className={styles.words}>{children}</div>}
      {action}
    </div>
  )
}

import type { ReactNode } from 'react'
import { Button } from './button'
import { classNames } from './class-names'
import styles from './empty-state.module.css'

type ErrorStateProps = {
  title: ReactNode
  /** What went wrong, in words that help. */
  children?: ReactNode
  onRetry?: () => void
  retryLabel?: string
  className?: string
}

export function ErrorState({
  title,
  children,
  onRetry,
  retryLabel = 'Try again',
  className,
}: ErrorStateProps) {
  return (
    <div role="alert" className={classNames(styles.state, className)}>
      <span className={styles.mark} aria-hidden="true">
        !
      </span>
      <h3>{title}</h3>
      {children && <div className={styles.words}>{children}</div>}
      {onRetry && <Button onClick={onRetry}>{retryLabel}</Button>}
    </div>
  )
}

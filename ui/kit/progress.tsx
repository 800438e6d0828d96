import { classNames } from './class-names'
import styles from './progress.module.css'

type ProgressProps = {
  /** What is progressing, for a screen reader. */
  label: string
  /** 0 to 100. Without it the bar shows that work goes on, not how far it is. */
  percent?: number | null
  tone?: 'active' | 'done' | 'failed' | 'idle'
  thin?: boolean
  className?: string
}

export function Progress({
  label,
  percent,
  tone = 'active',
  thin = false,
  className,
}: ProgressProps) {
  const known = typeof percent === 'number' && Number.isFinite(percent)
  const shown = known ? Math.min(100, Math.max(0, percent)) : undefined
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={shown}
      className={classNames(styles.track, thin && styles.thin, className)}
      data-tone={tone}
    >
      <div
        className={classNames(styles.bar, !known && styles.unknown)}
        style={known ? { width: `${shown}%` } : undefined}
      />
    </div>
  )
}

import { classNames } from './class-names'
import reading from './hidden.module.css'
import styles from './loading.module.css'

export function Spinner({ label = 'Loading…', className }: { label?: string; className?: string }) {
  return (
    <span role="status" data-loading="" className={classNames(styles.spinner, className)}>
      <span className={reading.hidden}>{label}</span>
    </span>
  )
}

/** Holds the place of text that is on its way. The last line is shorter, as in a paragraph. */
export function Skeleton({ lines = 3, className }: { lines?: number; className?: string }) {
  return (
    <div role="status" data-loading="" className={classNames(styles.skeleton, className)}>
      <span className={reading.hidden}>Loading…</span>
      {Array.from({ length: lines }, (_, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines are all alike
        <div key={line} className={styles.line} />
      ))}
    </div>
  )
}

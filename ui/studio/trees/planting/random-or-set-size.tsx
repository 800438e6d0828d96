import type { ReactNode } from 'react'
import styles from '../tree-panels.module.css'

type RandomOrSetSizeProps = {
  label: string
  title: string
  /** Null when each one placed gets a size of its own. */
  value: number | null
  onSet(value: null): void
  children: ReactNode
}

/** The frame around the size of what is placed next. */
export const RandomOrSetSize = (props: RandomOrSetSizeProps) => {
  const { label, title, value, onSet, children } = props
  return (
    <div className={styles.field} title={title}>
      <div className={styles.fieldHead}>
        Size
        <output aria-label={`${label} is`}>{value === null ? 'Random' : 'Set'}</output>
        {value !== null && (
          <button
            type="button"
            className={styles.link}
            aria-label={`${label} random`}
            title="Give each one placed a random size again"
            onClick={() => onSet(null)}
          >
            Random
          </button>
        )}
      </div>
      {children}
    </div>
  )
}

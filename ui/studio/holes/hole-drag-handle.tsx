import styles from './hole-list.module.css'
import type { DragGrip } from './use-hole-drag-list'

type HoleDragHandleProps = { grip: DragGrip; lifted: boolean; number: number }

export function HoleDragHandle({ grip, lifted, number }: HoleDragHandleProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.grip}
      data-lifted={lifted || undefined}
      aria-label={`Drag hole ${number} to a new number`}
      title="Drag this hole to give it a new number"
      {...grip}
    >
      <DragHandleIcon />
    </button>
  )
}

const DragHandleIcon = () => (
  <svg viewBox="0 0 16 16" width="16" height="16" fill="currentColor" aria-hidden="true">
    {[5, 11].flatMap(x => [4, 8, 12].map(y => <circle key={`${x} ${y}`} cx={x} cy={y} r={1.3} />))}
  </svg>
)

import type { ReactNode } from 'react'
import styles from './competitions.module.css'

type Props = {
  isOpen: boolean
  onToggle: () => void
  /** The cells; one of them holds the `RowToggle`. */
  children: ReactNode
  columns: number
  panel: ReactNode
}

/** A table row that opens a panel under it. */
export function OpeningRow({ isOpen, onToggle, columns, children, panel }: Props) {
  return (
    <>
      <tr className={styles.opens} data-open={isOpen || undefined} onClick={onToggle}>
        {children}
      </tr>
      {isOpen && (
        <tr className={styles.opened}>
          <td colSpan={columns}>{panel}</td>
        </tr>
      )}
    </>
  )
}

/** For the keyboard. A press reaches the row, which opens by it. */
export const RowToggle = ({ isOpen, children }: { isOpen: boolean; children: ReactNode }) => (
  <button type="button" className={styles.toggle} aria-expanded={isOpen}>
    {children}
  </button>
)

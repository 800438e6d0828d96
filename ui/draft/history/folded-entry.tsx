import { type ReactNode, useState } from 'react'
import styles from './folded-entry.module.css'

type Props = {
  title: ReactNode
  tooltip: string
  /** Drawn from the first opening on: there may be hundreds of entries. */
  children: ReactNode
  onOpen?: () => void
}

export function FoldedEntry({ title, tooltip, children, onOpen }: Props) {
  const [wasOpened, setOpened] = useState(false)
  return (
    <details
      className={styles.entry}
      onToggle={({ currentTarget }) => {
        if (!currentTarget.open || wasOpened) return
        setOpened(true)
        onOpen?.()
      }}
    >
      <summary title={tooltip}>{title}</summary>
      {wasOpened && <div className={styles.content}>{children}</div>}
    </details>
  )
}

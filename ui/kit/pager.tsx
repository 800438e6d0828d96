import type { Ref } from 'react'
import { Button } from './button'
import styles from './pager.module.css'

type Props = {
  ref?: Ref<HTMLElement>
  offset: number
  pageSize: number
  total: number
  onOffset: (offset: number) => void
}

export function Pager({ ref, offset, pageSize, total, onOffset }: Props) {
  if (total <= pageSize) return null
  const end = offset + pageSize
  return (
    <nav ref={ref} className={styles.pager} aria-label="Pages">
      <Button
        size="sm"
        disabled={offset === 0}
        onClick={() => onOffset(Math.max(0, offset - pageSize))}
      >
        Previous
      </Button>
      <span className={styles.range}>
        {offset + 1}–{Math.min(end, total)} of {total}
      </span>
      <Button size="sm" disabled={end >= total} onClick={() => onOffset(end)}>
        Next
      </Button>
    </nav>
  )
}

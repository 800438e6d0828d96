import { Button } from '../../kit/button'
import styles from './player.module.css'

type PageStepsProps = {
  /** Counted from 0. */
  page: number
  pageSize: number
  total: number
  onPage: (page: number) => void
  /** Says what is counted after the number of pages. */
  what?: string
}

/** Turns the pages of a list; nothing while all of it fits on one. */
export function PageSteps({ page, pageSize, total, onPage, what }: PageStepsProps) {
  if (total <= pageSize) return null
  return (
    <nav className={styles.row} aria-label="Pages">
      <Button size="sm" disabled={page === 0} onClick={() => onPage(page - 1)}>
        Previous
      </Button>
      <span className={styles.number}>
        {`Page ${page + 1} of ${Math.ceil(total / pageSize)}${what ? ` · ${total} ${what}` : ''}`}
      </span>
      <Button size="sm" disabled={(page + 1) * pageSize >= total} onClick={() => onPage(page + 1)}>
        Next
      </Button>
    </nav>
  )
}

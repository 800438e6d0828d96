import type { ReactNode } from 'react'
import type { DirectoryHit } from '../../../server/types/directory'
import { classNames } from '../../kit/class-names'
import { onFirstClick } from '../../kit/second-click'
import styles from './directory-rows.module.css'

type RowProps = {
  /** How far it stands below its club. */
  level?: 0 | 1 | 2
  heading: ReactNode
  badges?: ReactNode
  summary?: ReactNode
  title?: string
  selected?: boolean
  /** Absent where the row itself does nothing. */
  onPick?: () => void
  before?: ReactNode
  action?: ReactNode
}

export function DirectoryRow(row: RowProps) {
  const { level = 0, heading, badges, summary, title, selected, onPick, before, action } = row
  const words = (
    <>
      <span className={styles.heading}>
        {level > 0 && <span aria-hidden="true">└</span>}
        <span className={styles.name}>{heading}</span>
        {badges}
      </span>
      {summary && <span className={styles.summary}>{summary}</span>}
    </>
  )
  return (
    <div className={styles.row} data-level={level} data-selected={selected || undefined}>
      {before}
      {onPick ? (
        <button
          type="button"
          className={classNames(styles.words, styles.pick)}
          title={title}
          aria-current={selected || undefined}
          onClick={onPick}
        >
          {words}
        </button>
      ) : (
        <div className={styles.words} title={title}>
          {words}
        </div>
      )}
      {action}
    </div>
  )
}

export function FavouriteStar({
  hit,
  onToggle,
}: {
  hit: Pick<DirectoryHit, 'favourited'>
  onToggle: () => void
}) {
  const { favourited = false } = hit
  return (
    <button
      type="button"
      className={styles.star}
      data-on={favourited || undefined}
      title={favourited ? 'Favourited' : 'Add to favourites'}
      aria-label={favourited ? 'Remove from favourites' : 'Add to favourites'}
      onClick={onFirstClick(onToggle)}
    >
      {favourited ? '★' : '☆'}
    </button>
  )
}

/** Holds the place of rows that are on their way. */
export function PlaceholderRows({ count }: { count: number }) {
  return (
    <ul className={styles.list} aria-busy="true" aria-label="Loading courses">
      {Array.from({ length: count }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <li key={row} className={styles.placeholder}>
          <span />
          <span />
        </li>
      ))}
    </ul>
  )
}

import type { ComponentPropsWithRef } from 'react'
import { classNames } from './class-names'
import styles from './table.module.css'

/**
 * A plain table that scrolls sideways when its place is too narrow.
 * Cells with `data-number` line up their digits at the right.
 */
export function Table({ className, ...rest }: ComponentPropsWithRef<'table'>) {
  return (
    <div className={styles.scroller}>
      <table className={classNames(styles.table, className)} {...rest} />
    </div>
  )
}

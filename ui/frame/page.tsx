import type { ReactNode } from 'react'
import { classNames } from '../kit/class-names'
import styles from './page.module.css'

/** The margins and rhythm of an ordinary page in the shell. */
export function Page({ className, children }: { className?: string; children: ReactNode }) {
  return <div className={classNames(styles.page, className)}>{children}</div>
}

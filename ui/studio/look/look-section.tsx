import type { ReactNode } from 'react'
import { Badge } from '../../kit/badge'
import styles from './look-section.module.css'

type LookSectionProps = {
  title: string
  /** The draft changes something in it. */
  changed: boolean
  children: ReactNode
}

export function LookSection({ title, changed, children }: LookSectionProps) {
  return (
    <section className={styles.section} aria-label={title}>
      <h4>
        {title} {changed && <Badge tone="success">Changed</Badge>}
      </h4>
      {children}
    </section>
  )
}

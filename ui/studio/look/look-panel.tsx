import type { ReactNode } from 'react'
import { SidebarFoldButton } from '../../map/studio-sidebar'
import styles from './look-controls.module.css'

type LookPanelProps = {
  /** What it is called for those who cannot see it. */
  name: string
  title: ReactNode
  /** Where a tour can point at it. */
  tour?: string
  children: ReactNode
}

/** The frame of one panel in a side panel of the studio. */
export const LookPanel = ({ name, title, tour, children }: LookPanelProps) => (
  <section className={styles.panel} aria-label={name} data-tour={tour}>
    <header>
      <h3>{title}</h3>
      <SidebarFoldButton />
    </header>
    {children}
  </section>
)

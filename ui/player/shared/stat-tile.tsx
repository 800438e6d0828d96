import type { ReactNode } from 'react'
import styles from './stat-tile.module.css'

type StatTileProps = {
  label: ReactNode
  value: ReactNode
  unit?: string
  hint?: ReactNode
  tone?: 'success' | 'danger'
  title?: string
}

export function StatTile({ label, value, unit, hint, tone, title }: StatTileProps) {
  const isMissing = value === null || value === undefined
  return (
    <div className={styles.tile} title={title}>
      <dt className={styles.label}>{label}</dt>
      <dd className={styles.value} data-tone={tone}>
        {isMissing ? '--' : value}
        {!isMissing && unit && <span className={styles.unit}> {unit}</span>}
      </dd>
      {hint && <dd className={styles.hint}>{hint}</dd>}
    </div>
  )
}

export const StatTiles = ({ label, children }: { label: string; children: ReactNode }) => (
  <dl className={styles.tiles} aria-label={label}>
    {children}
  </dl>
)

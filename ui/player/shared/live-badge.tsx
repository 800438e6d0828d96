import { Badge } from '../../kit/badge'
import styles from './live-badge.module.css'

export function LiveBadge() {
  return (
    <Badge tone="success">
      <span className={styles.dot} aria-hidden="true" />
      Live
    </Badge>
  )
}

export function RoundBadge({
  completedAt,
  abandoned,
}: {
  completedAt?: string | null
  abandoned?: boolean
}) {
  if (!completedAt) return <LiveBadge />
  return abandoned ? <Badge>Abandoned</Badge> : null
}

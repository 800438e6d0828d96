import type { EventStatus } from '../../../server/types/tournaments'
import { Badge, type BadgeTone } from '../../kit/badge'
import admin from '../shared/admin.module.css'

const tones: Record<EventStatus, BadgeTone> = {
  draft: 'neutral',
  published: 'accent',
  final: 'success',
}

export const StatusBadge = ({ status }: { status: EventStatus }) => (
  <Badge tone={tones[status]} className={admin.badge}>
    {status}
  </Badge>
)

export type AnnouncementSeverity = 'info' | 'warning' | 'critical'

/** An announcement as the apps show it. */
export type Announcement = {
  id: string
  title?: string | null
  message: string
  severity: AnnouncementSeverity
  linkUrl?: string | null
  linkLabel?: string | null
}

export type AnnouncementRecord = {
  title: string | null
  message: string
  severity: AnnouncementSeverity
  targetApp: 'both' | 'web' | 'desktop'
  linkUrl: string | null
  linkLabel: string | null
  startsAt: string | null
  endsAt: string | null
  isActive: boolean
}

/** An announcement as administrators edit it. */
export type ManagedAnnouncement = AnnouncementRecord & { id: string }

import type {
  AnnouncementRecord,
  AnnouncementSeverity,
  ManagedAnnouncement,
} from '../../../server/types/announcements'
import type { Tone } from '../../kit/badge'
import { scheduleToSend, toLocalInputValue } from './local-time'
import type { FormErrors } from './release-note-form'

export const severityLooks = {
  info: { label: 'Info', tone: 'info' },
  warning: { label: 'Warning', tone: 'warning' },
  critical: { label: 'Critical', tone: 'danger' },
} as const satisfies Record<AnnouncementSeverity, { label: string; tone: Tone }>

export const targetAppLabels = {
  both: 'Web + Desktop',
  web: 'Web',
  desktop: 'Desktop',
} as const satisfies Record<AnnouncementRecord['targetApp'], string>

export type AnnouncementForm = {
  title: string
  message: string
  severity: AnnouncementSeverity
  targetApp: AnnouncementRecord['targetApp']
  linkUrl: string
  linkLabel: string
  /** Local wall times of this computer. */
  startsAt: string
  endsAt: string
}

export const newAnnouncement: AnnouncementForm = {
  title: '',
  message: '',
  severity: 'info',
  targetApp: 'both',
  linkUrl: '',
  linkLabel: '',
  startsAt: '',
  endsAt: '',
}

export const announcementToForm = (stored: ManagedAnnouncement): AnnouncementForm => ({
  title: stored.title ?? '',
  message: stored.message,
  severity: stored.severity,
  targetApp: stored.targetApp,
  linkUrl: stored.linkUrl ?? '',
  linkLabel: stored.linkLabel ?? '',
  startsAt: toLocalInputValue(stored.startsAt),
  endsAt: toLocalInputValue(stored.endsAt),
})

const isWebAddress = (text: string) =>
  URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)

export function validateAnnouncement({
  title,
  message,
  linkUrl,
  linkLabel,
  startsAt,
  endsAt,
}: AnnouncementForm): FormErrors<AnnouncementForm> {
  const errors: FormErrors<AnnouncementForm> = {}
  if (title.length > 255) errors.title = 'Title must be 255 characters or less.'

  if (!message.trim()) errors.message = 'Message is required.'
  else if (message.length > 4000) errors.message = 'Message must be 4000 characters or less.'

  const address = linkUrl.trim()
  if (address && !isWebAddress(address)) {
    errors.linkUrl = 'Enter a valid URL (including https://).'
  } else if (address.length > 1024) {
    errors.linkUrl = 'Link URL must be 1024 characters or less.'
  }

  if (linkLabel.length > 64) errors.linkLabel = 'Link label must be 64 characters or less.'
  if (endsAt && endsAt <= startsAt) errors.endsAt = 'It must end after it starts.'
  return errors
}

/** What edits make of the stored announcement, or of a new one. */
export function announcementRecord(
  edits: Partial<AnnouncementForm>,
  stored?: ManagedAnnouncement,
): Omit<AnnouncementRecord, 'isActive'> {
  const form = { ...(stored ? announcementToForm(stored) : newAnnouncement), ...edits }
  return {
    title: form.title.trim() || null,
    message: form.message.trim(),
    severity: form.severity,
    targetApp: form.targetApp,
    linkUrl: form.linkUrl.trim() || null,
    linkLabel: form.linkLabel.trim() || null,
    startsAt: scheduleToSend(form.startsAt, stored?.startsAt),
    endsAt: scheduleToSend(form.endsAt, stored?.endsAt),
  }
}

/*
 * Turns the support inbox's records into the short texts its pages show: statuses, sources, player
 * names, account facts, times and attachment sizes. The functions are plain lookups and joins
 * without state to keep, apart from two date formatters that are made once and passed to
 * writtenTime. Unknown statuses and sources are shown as they came.
 */
import type {
  SupportAccount,
  SupportMessage,
  SupportStatus,
  SupportThread,
  SupportThreadDetail,
  SupportThreadListItem,
} from '../../../server/types/support'
import type { BadgeTone } from '../../kit/badge'
import { writtenTime } from '../shared/written-time'

export const statusLooks = {
  open: { label: 'Needs reply', tone: 'warning' },
  waitingOnPlayer: { label: 'Waiting on player', tone: 'success' },
  closed: { label: 'Closed', tone: 'neutral' },
} as const satisfies Record<SupportStatus, { label: string; tone: BadgeTone }>

/**
 * The optional chaining matters at run time only: a status without an entry is shown raw instead
 * of throwing.
 */
export const statusLabel = (status: SupportStatus): string => statusLooks[status]?.label ?? status

const sourceLabels: Record<SupportThread['source'], string> = {
  web: 'Website',
  launcher: 'Launcher',
  game: 'Game',
  email: 'Email',
}

export const threadPlayerLabel = ({ userDisplayName, name, email }: SupportThreadListItem) =>
  userDisplayName || name || email || 'Unknown player'

export function playerText({ thread, user }: SupportThreadDetail): string {
  // With an account, only its display name counts, and the thread's own name is not tried. An
  // empty name or email is dropped by the filter, so no separator is left over.
  const name = user ? user.displayName : thread.name || 'No account'
  return [name, thread.email].filter(Boolean).join(' · ')
}

export const sourceText = ({ source, appVersion, platform }: SupportThread): string =>
  [[sourceLabels[source] ?? source, appVersion].filter(Boolean).join(' '), platform]
    .filter(Boolean)
    .join(' · ')

export function accountText({ createdAt, roundCount, email, emailVerified }: SupportAccount) {
  const rounds = `${roundCount.toLocaleString()} ${roundCount === 1 ? 'round' : 'rounds'}`
  const address = !email
    ? 'no email on the account'
    : emailVerified
      ? 'email verified'
      : 'email not verified'
  // formatJoinDate is a const declared further down, so this can run only once the module has
  // loaded.
  return `joined ${formatJoinDate(createdAt)} · ${rounds} · ${address}`
}

// Made once: a list of conversations writes hundreds of times.
const messageTime = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const joinDate = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
})

export const formatMessageTime = (time: string): string => writtenTime(messageTime, time)
const formatJoinDate = (time: string): string => writtenTime(joinDate, time)

const kilobyte = 1024
const megabyte = 1024 * kilobyte

/**
 * Kilobytes are whole and at least 1, so 200 bytes read "1 KB". From 1,048,576 bytes on it is
 * megabytes with one decimal: 1,572,864 bytes read "1.5 MB".
 */
export const formatAttachmentSize = (bytes: number): string =>
  bytes < megabyte
    ? `${Math.max(1, Math.round(bytes / kilobyte))} KB`
    : `${(bytes / megabyte).toFixed(1)} MB`

export const attachmentsText = ({ attachments }: SupportMessage): string =>
  attachments
    .map(({ name, sizeBytes }) =>
      sizeBytes > 0 ? `${name} (${formatAttachmentSize(sizeBytes)})` : name,
    )
    .join(', ')

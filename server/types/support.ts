export type SupportStatus = 'open' | 'waitingOnPlayer' | 'closed'
export type SupportSummary = Record<SupportStatus, number>

export type SupportFilters = { status?: SupportStatus; q?: string; userId?: string }

export type SupportThreadListItem = {
  id: string
  number: number
  subject: string
  status: SupportStatus
  userDisplayName: string | null
  name: string | null
  email: string | null
  lastMessageAt: string
  lastMessageAuthor: string
  lastMessagePreview: string
  suggestedTemplateId: string | null
  draftReady: boolean
}

export type SupportThread = {
  id: string
  number: number
  subject: string
  status: SupportStatus
  name: string | null
  email: string | null
  source: 'web' | 'launcher' | 'game' | 'email'
  appVersion: string | null
  platform: string | null
  suggestedTemplateId: string | null
}

export type SupportAccount = {
  displayName: string
  createdAt: string
  roundCount: number
  email: string | null
  emailVerified: boolean
}

export type SupportMessage = {
  id: string
  /** `admin` for support; anything else is the player. */
  author: string
  authorName: string | null
  createdAt: string
  via: string | null
  automatic: boolean
  emailed: boolean
  emailError: string | null
  body: string
  attachments: { name: string; sizeBytes: number }[]
}

/** A drafted reply; any action but `reply` means there was nothing to answer. */
export type SupportDraft = {
  action: string
  body?: string
  template?: string | null
  reason?: string
}

export type SupportThreadDetail = {
  thread: SupportThread
  user: SupportAccount | null
  messages: SupportMessage[]
  otherThreads: Pick<SupportThread, 'id' | 'number' | 'subject' | 'status'>[]
  draft: SupportDraft | null
}

export type SupportReply = { body: string; status: SupportStatus }
export type SupportSettings = { autoReply: boolean }
export type DraftProgress = { running: boolean; done: number; total: number }

export type ReplyTemplateRecord = { title: string; keywords: string[]; body: string }
export type ReplyTemplate = ReplyTemplateRecord & { id: string; kind?: string | null }

import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  DraftProgress,
  ReplyTemplate,
  ReplyTemplateRecord,
  SupportDraft,
  SupportFilters,
  SupportReply,
  SupportSettings,
  SupportStatus,
  SupportSummary,
  SupportThreadDetail,
  SupportThreadListItem,
} from './types/support'

const admin = '/api/support/admin'

export const supportEndpoints = ({ signedIn }: ServerClient) => ({
  adminSummary: () => signedIn.get<SupportSummary>(`${admin}/summary`),

  adminList: ({ status, q, userId }: SupportFilters = {}) =>
    signedIn.get<{ items: SupportThreadListItem[] }>(
      `${admin}/threads${query({
        status: status || null,
        q: q?.trim() || null,
        userId: userId || null,
      })}`,
    ),

  adminGet: (threadId: string) =>
    signedIn.get<SupportThreadDetail>(admin + path`/threads/${threadId}`),

  adminReply: (threadId: string, reply: SupportReply) =>
    signedIn.post<SupportThreadDetail>(admin + path`/threads/${threadId}/replies`, reply),

  adminSetStatus: (threadId: string, status: SupportStatus) =>
    signedIn.patch<SupportThreadDetail>(admin + path`/threads/${threadId}`, { status }),

  adminDraft: (threadId: string) =>
    signedIn.post<SupportDraft>(admin + path`/threads/${threadId}/draft`),

  adminDraftProgress: () => signedIn.get<DraftProgress>(`${admin}/drafts`),

  adminDraftAll: (redraft = false) =>
    signedIn.post<{ queued: number }>(`${admin}/drafts`, { redraft }),

  adminSettings: () => signedIn.get<SupportSettings>(`${admin}/settings`),

  adminUpdateSettings: (settings: Partial<SupportSettings>) =>
    signedIn.patch<SupportSettings>(`${admin}/settings`, settings),

  adminTemplates: () => signedIn.get<{ items: ReplyTemplate[] }>(`${admin}/templates`),

  adminCreateTemplate: (record: ReplyTemplateRecord) =>
    signedIn.post<ReplyTemplate>(`${admin}/templates`, record),

  adminUpdateTemplate: (templateId: string, record: ReplyTemplateRecord) =>
    signedIn.patch<ReplyTemplate>(admin + path`/templates/${templateId}`, record),

  adminDeleteTemplate: (templateId: string) =>
    signedIn.delete(admin + path`/templates/${templateId}`),
})

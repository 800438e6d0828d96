import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { Announcement, AnnouncementRecord, ManagedAnnouncement } from './types/announcements'

export const announcementsEndpoints = ({ publicRequest, signedIn }: ServerClient) => ({
  list: (app: 'desktop' | 'web') =>
    publicRequest<{ items: Announcement[] }>(`/api/announcements${query({ app })}`),

  listAll: () => signedIn.get<{ items: ManagedAnnouncement[] }>('/api/announcements/admin'),

  create: (record: AnnouncementRecord) => signedIn.post('/api/announcements', record),

  update: (id: string, record: Partial<AnnouncementRecord>) =>
    signedIn.patch(path`/api/announcements/${id}`, record),

  remove: (id: string) => signedIn.delete(path`/api/announcements/${id}`),
})

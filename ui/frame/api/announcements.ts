import { path, query } from './address'
import { publicRequest } from './request'
import { signedIn } from './signed-in'
import type { Announcement, AnnouncementRecord, ManagedAnnouncement } from './types/announcements'

export const announcementsApi = {
  list: (app: 'desktop' | 'web') =>
    publicRequest<{ items: Announcement[] }>(`/api/announcements${query({ app })}`),

  listAll: () => signedIn.get<{ items: ManagedAnnouncement[] }>('/api/announcements/admin'),

  create: (record: AnnouncementRecord) => signedIn.post('/api/announcements', record),

  update: (id: string, record: Partial<AnnouncementRecord>) =>
    signedIn.patch(path`/api/announcements/${id}`, record),

  remove: (id: string) => signedIn.delete(path`/api/announcements/${id}`),
}

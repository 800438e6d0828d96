import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  ReleaseNote,
  ReleaseNoteProduct,
  ReleaseNoteRecord,
  ReleaseNotesReply,
} from './types/release-notes'

export const releaseNotesEndpoints = ({ publicRequest, signedIn }: ServerClient) => ({
  list: (product: ReleaseNoteProduct | 'all' = 'game') =>
    publicRequest<ReleaseNotesReply>(`/api/release-notes${query({ product })}`),

  create: (record: ReleaseNoteRecord) => signedIn.post('/api/release-notes', record),

  update: (id: string, record: Partial<Omit<ReleaseNote, 'id'>>) =>
    signedIn.patch(path`/api/release-notes/${id}`, record),

  remove: (id: string) => signedIn.delete(path`/api/release-notes/${id}`),
})

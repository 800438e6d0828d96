import type { ServerClient } from './server-client'
import type { ProfileReply, ProfileUpdate } from './types/profile'

export const profileEndpoints = ({ signedIn }: ServerClient) => ({
  getMine: () => signedIn.get<ProfileReply>('/api/profile/me'),
  updateMine: (update: ProfileUpdate) => signedIn.patch<ProfileReply>('/api/profile/me', update),
})

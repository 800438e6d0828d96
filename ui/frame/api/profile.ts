/*
 * Reads and updates the signed-in player's own profile, both at the same address.
 */
import { signedIn } from './signed-in'
import type { ProfileReply, ProfileUpdate } from './types/profile'

export const profileApi = {
  getMine: () => signedIn.get<ProfileReply>('/api/profile/me'),
  updateMine: (update: ProfileUpdate) => signedIn.patch<ProfileReply>('/api/profile/me', update),
}

import { useQueryClient } from '@tanstack/react-query'
import { profileApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { getSession } from '../../frame/session'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { showToast } from '../../kit/toast'
import { tournamentsKey } from '../competitions/tournament-queries'
import { profileKey } from '../shared/profile-query'
import { statsKey } from '../shared/stats-queries'
import { type ProfileForm, updateFromForm, withNewTrials } from './profile-form'

const isCurrentUser = (userId: string) => getSession()?.user.id === userId

/** Saves the form, and hands over the form of what was saved. */
export function useSaveProfile(onSaved: (user: SavedUser, sent: ProfileForm) => void) {
  const cache = useQueryClient()
  const { setAuthState } = useAuth()
  return useSingleMutation({
    // Who leaves during a save may save once more, and that one must reach the server last.
    scope: { id: 'profile' },
    async mutationFn(form: ProfileForm) {
      // The game may have put a club on trial since the profile was read, and the bag that is
      // sent replaces the stored one.
      const { user } = await profileApi.getMine()
      const update = updateFromForm(withNewTrials(form, user))
      if (!update.ok) throw new Error(update.reason)
      // The request would carry the login of whoever has taken over.
      return isCurrentUser(form.userId) ? profileApi.updateMine(update.value) : null
    },
    async onSuccess(reply, sent) {
      const session = getSession()
      if (!reply || !session || session.user.id !== reply.user.id) return
      const { displayName, email, role } = reply.user
      setAuthState({
        ...session,
        user: {
          ...session.user,
          displayName,
          // Not every reply names them.
          email: email ?? session.user.email,
          role: role ?? session.user.role,
        },
      })
      await cache.cancelQueries({ queryKey: profileKey })
      // First the cache: the form takes up every trial that it finds there.
      cache.setQueryData(profileKey, reply)
      onSaved(reply.user, sent)
      // Handicaps follow the choice of ratings, and a club's figures the one that is in the bag.
      void cache.invalidateQueries({ queryKey: statsKey })
      void cache.invalidateQueries({ queryKey: tournamentsKey })
      await cache.invalidateQueries({ queryKey: profileKey })
      showToast('Profile updated', 'success')
    },
  })
}

type SavedUser = Awaited<ReturnType<typeof profileApi.updateMine>>['user']

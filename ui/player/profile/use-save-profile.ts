import { useQueryClient } from '@tanstack/react-query'
import { profileApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { getSession } from '../../frame/session'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { showToast } from '../../kit/toast'
import { tournamentsKey } from '../competitions/tournament-queries'
import { profileKey } from '../shared/profile-query'
import { statsKey } from '../shared/stats-queries'
import { type ProfileForm, updateFromForm, withNews } from './profile-form'

const isCurrentUser = (userId: string) => getSession()?.user.id === userId

/** Saves the form, and hands over the form of what was saved. */
export function useSaveProfile(onSaved: (user: SavedUser, sent: ProfileForm) => void) {
  const cache = useQueryClient()
  const { setAuthState } = useAuth()
  return useSingleMutation({
    // Who leaves during a save may save once more, and that one must reach the server last.
    scope: { id: 'profile' },
    async mutationFn(form: ProfileForm) {
      // The game or another machine may have changed it since it was read, and what is sent
      // replaces all that is stored.
      const { user } = await profileApi.getMine()
      const update = updateFromForm(withNews(form, user))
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
      // First the cache: the form takes up what it finds there.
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

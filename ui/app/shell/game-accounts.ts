import { useEffect } from 'react'
import { useAuth } from '../../frame/auth-provider'
import { getBridge } from '../../frame/bridge'
import type { AuthSession } from '../../frame/session'
import { nameOf } from './account-button'

/** Keeps the host's list of players for the game's next start, the current one first. */
export function useGameAccounts() {
  const { accounts, authState } = useAuth()
  const currentId = authState?.user.id
  useEffect(() => syncGameAccounts(accounts, currentId), [accounts, currentId])
}

function syncGameAccounts(accounts: AuthSession[], currentId: string | undefined) {
  const current = accounts.filter(({ user }) => user.id === currentId)
  const others = accounts.filter(({ user }) => user.id !== currentId)
  const players = currentId ? [...current, ...others] : []
  getBridge()
    ?.setGameAccounts(
      players.map(({ user, tokens }) => ({
        userId: user.id,
        accessToken: tokens.accessToken,
        name: nameOf(user),
      })),
    )
    // The next change sends the list again.
    .catch(() => {})
}

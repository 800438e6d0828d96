import { authEndpoints } from '../../../server/auth'
import { isWorthRetrying } from '../refetch-intervals'
import { type AuthSession, clearSession, isSession, saveSession } from '../session'
import { pageClient } from './page-client'

const server = authEndpoints(pageClient)

export const authApi = {
  ...server,
  login: (...given: Parameters<typeof server.login>) => signIn(server.login(...given)),
  confirmEmailVerification: (token: string) => signIn(server.confirmEmailVerification(token)),

  /** Tells whose login it is before it is stored. */
  async checkLogin(email: string, password: string): Promise<AuthSession> {
    return sessionFrom(await server.login(email, password))
  },

  /** After a lost answer: whether there is an account with this password by now. */
  async findAccount(email: string, password: string) {
    try {
      await server.login(email, password)
      return { isConfirmed: true }
    } catch (error) {
      if (isWorthRetrying(error)) throw error
      return isUnconfirmed(error) ? { isConfirmed: false } : undefined
    }
  },

  /** Forgets the login at once. The server is told meanwhile, and signing out never waits for it. */
  logout(): void {
    clearSession()
    server.logout().catch(() => {})
  },
}

export const isUnconfirmed = (error: unknown) =>
  (error as { code?: string } | null)?.code === 'email_not_verified'

async function signIn(answer: Promise<unknown>): Promise<AuthSession> {
  const session = sessionFrom(await answer)
  saveSession(session)
  return session
}

function sessionFrom(reply: unknown): AuthSession {
  // Stored, an answer without a login would take the place of a good one.
  if (!isSession(reply)) throw new Error('Could not sign in')
  return { user: reply.user, tokens: reply.tokens }
}

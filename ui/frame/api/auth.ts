import { authEndpoints } from '../../../server/auth'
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

  /** Forgets the login at once. The server is told meanwhile, and signing out never waits for it. */
  logout(): void {
    clearSession()
    server.logout().catch(() => {})
  },
}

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

import type { RegisterRecord, RegisterReply } from '../../../server/types/auth'
import { type AuthSession, clearSession, isSession, saveSession } from '../session'
import { authedRequest, publicRequest } from './request'

export const authApi = {
  login: (email: string, password: string, signal?: AbortSignal) =>
    signIn('/api/auth/login', { email, password }, signal),

  register: (body: RegisterRecord) =>
    publicRequest<RegisterReply>('/api/auth/register', { method: 'POST', body }),

  requestEmailVerification: (email: string) =>
    publicRequest('/api/auth/email/verification/request', { method: 'POST', body: { email } }),

  confirmEmailVerification: (token: string) =>
    signIn('/api/auth/email/verification/confirm', { token }),

  requestPasswordReset: (email: string) =>
    publicRequest('/api/auth/password/request', { method: 'POST', body: { email } }),

  confirmPasswordReset: (token: string, password: string) =>
    publicRequest('/api/auth/password/reset', { method: 'POST', body: { token, password } }),

  changePassword: (currentPassword: string, newPassword: string) =>
    authedRequest('/api/auth/password/change', {
      method: 'POST',
      body: { currentPassword, newPassword },
    }),

  /** Forgets the login at once. The server is told meanwhile, and signing out never waits for it. */
  logout(): void {
    clearSession()
    publicRequest('/api/auth/logout', { method: 'POST', keepalive: true }).catch(() => {})
  },
}

async function signIn(path: string, body: object, signal?: AbortSignal): Promise<AuthSession> {
  const reply = await publicRequest(path, { method: 'POST', body, signal })
  // Stored, an answer without a login would take the place of a good one.
  if (!isSession(reply)) throw new Error('Could not sign in')
  const session = { user: reply.user, tokens: reply.tokens }
  saveSession(session)
  return session
}

import type { ServerClient } from './server-client'
import type { RegisterRecord, RegisterReply } from './types/auth'

export const authAddress = '/api/auth/'

export const authEndpoints = ({ publicRequest, signedIn }: ServerClient) => {
  const post = <Reply>(path: string, body: object, signal?: AbortSignal) =>
    publicRequest<Reply>(authAddress + path, { method: 'POST', body, signal })
  return {
    /** Answers with a login, as `confirmEmailVerification` does. */
    login: (email: string, password: string, signal?: AbortSignal) =>
      post<unknown>('login', { email, password }, signal),

    register: (record: RegisterRecord) => post<RegisterReply>('register', record),

    requestEmailVerification: (email: string) =>
      post<unknown>('email/verification/request', { email }),

    confirmEmailVerification: (token: string) =>
      post<unknown>('email/verification/confirm', { token }),

    requestPasswordReset: (email: string) => post<unknown>('password/request', { email }),

    confirmPasswordReset: (token: string, password: string) =>
      post<unknown>('password/reset', { token, password }),

    changePassword: (currentPassword: string, newPassword: string) =>
      signedIn.post<unknown>(`${authAddress}password/change`, { currentPassword, newPassword }),

    logout: () => publicRequest(`${authAddress}logout`, { method: 'POST', keepalive: true }),

    /** A one-time code by which the game signs the player in. */
    gameHandoff: () => signedIn.post<{ code?: unknown }>(`${authAddress}game-handoff`),
  }
}

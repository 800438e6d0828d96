import type { GameAccount } from '../../bridge/types/game'
import { apiHeaders } from '../../server/api-headers'
import { authEndpoints } from '../../server/auth'
import { isLoginRefused } from '../error-message'
import { apiAddress } from '../network/api-address'
import { signedInClient } from '../network/signed-in-client'

const patienceMs = 5000

/** A one-time code by which the game signs an account in, or why the server gives none. */
export async function requestGameHandoffCode(
  { accessToken, name }: GameAccount,
  apiBaseUrl: string,
): Promise<{ code: string } | { error: string; isExpired?: true }> {
  const base = apiAddress(apiBaseUrl)
  const server = signedInClient(async (path, { method } = {}) => {
    const answer = await fetch(base + path, {
      method,
      headers: apiHeaders({ apiBaseUrl: base, accessToken }),
      signal: AbortSignal.timeout(patienceMs),
    })
    if (answer.ok) return answer.json()
    await answer.body?.cancel()
    throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status })
  })
  try {
    const { code } = await authEndpoints(server).gameHandoff()
    if (typeof code === 'string' && /^[\w-]+$/.test(code)) return { code }
  } catch (error) {
    if (isLoginRefused(error)) {
      return {
        error: `${name}'s login has expired. Log in again, then start the game.`,
        isExpired: true,
      }
    }
  }
  return { error: `The server couldn't sign ${name} in to the game. Try again in a moment.` }
}

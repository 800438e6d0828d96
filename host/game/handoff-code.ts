import { apiHeaders } from '../../server/api-headers'
import { apiAddress } from '../network/api-address'

const patienceMs = 5000

/** A one-time code by which the game signs an account in; null when the server gives none. */
export async function requestGameHandoffCode(
  accessToken: string,
  apiBaseUrl: string,
): Promise<string | null> {
  const base = apiAddress(apiBaseUrl)
  try {
    const answer = await fetch(`${base}/api/auth/game-handoff`, {
      method: 'POST',
      headers: apiHeaders({ apiBaseUrl: base, accessToken }),
      signal: AbortSignal.timeout(patienceMs),
    })
    if (!answer.ok) {
      await answer.body?.cancel()
      return null
    }
    const { code } = (await answer.json()) as { code?: unknown }
    return typeof code === 'string' && /^[\w-]+$/.test(code) ? code : null
  } catch {
    return null
  }
}

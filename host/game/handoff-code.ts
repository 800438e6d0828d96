import { apiHeaders } from '../../server/api-headers'
import { authEndpoints } from '../../server/auth'
import { apiAddress } from '../network/api-address'
import { signedInClient } from '../network/signed-in-client'

const patienceMs = 5000

/** A one-time code by which the game signs an account in; null when the server gives none. */
export async function requestGameHandoffCode(
  accessToken: string,
  apiBaseUrl: string,
): Promise<string | null> {
  const base = apiAddress(apiBaseUrl)
  const server = signedInClient(async (path, { method } = {}) => {
    const answer = await fetch(base + path, {
      method,
      headers: apiHeaders({ apiBaseUrl: base, accessToken }),
      signal: AbortSignal.timeout(patienceMs),
    })
    if (answer.ok) return answer.json()
    await answer.body?.cancel()
    return {}
  })
  try {
    const { code } = await authEndpoints(server).gameHandoff()
    return typeof code === 'string' && /^[\w-]+$/.test(code) ? code : null
  } catch {
    return null
  }
}

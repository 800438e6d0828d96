/** The maker's server as terrain builds use it. */
import type { ApiAuth } from '../../../bridge/types/sync'
import { apiHeaders } from '../../../server/api-headers'
import { directoryEndpoints } from '../../../server/directory'
import { terrainBuildsEndpoints } from '../../../server/terrain-builds'
import { httpRequest } from '../../network/http-request'
import { refusalWords } from '../../network/server-answer'
import { signedInClient } from '../../network/signed-in-client'

export type TerrainClient = ReturnType<typeof terrainClient>

/** `what` begins the words of a failure: "tile plan failed (500): …". */
export function terrainClient(auth: ApiAuth) {
  const base = auth.apiBaseUrl.replace(/\/+$/, '')
  const client = (what: string, signal?: AbortSignal) =>
    signedInClient(async (path, { method = 'GET', body } = {}) => {
      const isBytes = body instanceof Uint8Array
      const answer = await httpRequest(`${base}${path}`, {
        method,
        headers: {
          ...apiHeaders(auth),
          ...(isBytes && { 'Content-Type': 'application/octet-stream' }),
        },
        ...(body && { body: isBytes ? (body as Uint8Array<ArrayBuffer>) : JSON.stringify(body) }),
        ...(signal && { signal }),
      })
      const text = await answer.text()
      if (!answer.ok) {
        const words = refusalWords(answer.status, text).slice(0, 500)
        const { status } = answer
        throw Object.assign(new Error(`${what} failed (${status}): ${words}`), { status })
      }
      return text === '' ? {} : JSON.parse(text)
    })
  return {
    directory: (what: string, signal?: AbortSignal) => directoryEndpoints(client(what, signal)),
    builds: (what: string, signal?: AbortSignal) => terrainBuildsEndpoints(client(what, signal)),
  }
}

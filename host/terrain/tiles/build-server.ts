/** The maker's server as terrain builds use it. */
import type { ApiAuth } from '../../../bridge/types/sync'
import { apiHeaders } from '../../../server/api-headers'
import { httpRequest } from '../../network/http-request'

export interface ServerCall {
  /** What failed, in the words of the failure: "tile plan failed (500): …". */
  what: string
  path: string
  method?: 'GET' | 'POST'
  /** Bytes, or a record sent as JSON. */
  body?: Uint8Array<ArrayBuffer> | object
  signal?: AbortSignal
}

export type TerrainServer = <T>(call: ServerCall) => Promise<T>

export function terrainServer(auth: ApiAuth): TerrainServer {
  const base = auth.apiBaseUrl.replace(/\/+$/, '')
  return async <T>({ what, path, method = 'GET', body, signal }: ServerCall) => {
    const isBytes = body instanceof Uint8Array
    const answer = await httpRequest(`${base}${path}`, {
      method,
      headers: {
        ...apiHeaders(auth),
        ...(isBytes && { 'Content-Type': 'application/octet-stream' }),
      },
      ...(body && { body: isBytes ? body : JSON.stringify(body) }),
      ...(signal && { signal }),
    })
    const text = await answer.text()
    if (!answer.ok) throw new Error(`${what} failed (${answer.status}): ${text.slice(0, 500)}`)
    return (text === '' ? {} : JSON.parse(text)) as T
  }
}

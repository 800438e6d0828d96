/** Signed-in requests by verb, in which nearly every endpoint is written. */
import { authedRequest } from './request'

const send =
  (method: string) =>
  <Reply = unknown>(path: string, body?: object): Promise<Reply> =>
    authedRequest<Reply>(path, { method, body })

export const signedIn = {
  get: <Reply = unknown>(path: string, signal?: AbortSignal) =>
    authedRequest<Reply>(path, { signal }),
  post: send('POST'),
  put: send('PUT'),
  patch: send('PATCH'),
  delete: send('DELETE'),
}

/** Favourites are set by PUT and cleared by DELETE on one path. */
export const putOrDelete = (path: string, on: boolean) =>
  on ? signedIn.put<void>(path) : signedIn.delete<void>(path)

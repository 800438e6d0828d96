/** What an endpoint needs to send its request. Whoever calls brings the login. */
export type RequestOptions = {
  method?: string
  /** A record, sent as JSON. The host also sends bytes as they are. */
  body?: object
  token?: string
  publishId?: string
  signal?: AbortSignal
  /** Lets the request outlive the page; bodies up to 64 KB. */
  keepalive?: boolean
  /** Keeps the browser from writing a large answer to its cache, each time it is asked for. */
  cache?: 'no-store'
  /** The answer is not read here: reading a large one would hold up the page. */
  asBlob?: boolean
}

export type Send = <Reply = unknown>(path: string, options?: RequestOptions) => Promise<Reply>

export type Requests = {
  /** Signed in; fails without a login. */
  authedRequest: Send
  publicRequest: Send
  /** A read open to everyone that says more to a signed-in player. */
  optionalAuthRequest: Send
}

export type ServerClient = ReturnType<typeof serverClient>

/** Adds the signed-in requests by verb, in which nearly every endpoint is written. */
export function serverClient(requests: Requests) {
  const send =
    (method: string) =>
    <Reply = unknown>(path: string, body?: object): Promise<Reply> =>
      requests.authedRequest<Reply>(path, { method, body })

  const signedIn = {
    get: <Reply = unknown>(path: string, signal?: AbortSignal) =>
      requests.authedRequest<Reply>(path, { signal }),
    post: send('POST'),
    put: send('PUT'),
    patch: send('PATCH'),
    delete: <Reply = unknown>(path: string) =>
      requests.authedRequest<Reply>(path, { method: 'DELETE' }).catch(unlessGone<Reply>),
  }

  /** Favourites are set by PUT and cleared by DELETE on one path. */
  const putOrDelete = (path: string, on: boolean) =>
    on ? signedIn.put<void>(path) : signedIn.delete<void>(path)

  return { ...requests, signedIn, putOrDelete }
}

/**
 * What the server knows no more is deleted: the answer to an earlier try was lost, or a browser
 * has repeated a request whose connection broke.
 */
function unlessGone<Reply>(error: unknown): Reply {
  if ((error as { status?: unknown } | null)?.status === 404) return undefined as Reply
  throw error
}

/** The request got no complete answer: refused, reset, unknown name, silence, a cut body. */
export class TransportFailure extends Error {
  override name = 'TransportFailure'
}

export type HttpAnswer = {
  status: number
  ok: boolean
  headers: Headers
  /** The body's pieces; reading them fails with a `TransportFailure` when the transfer breaks. */
  body: AsyncIterable<Uint8Array>
  /** The whole body as UTF-8. */
  text(): Promise<string>
  /** Ends the transfer when the body is not wanted. */
  discard(): void
}

export type HttpRequest = Omit<RequestInit, 'signal'> & { signal?: AbortSignal | null | undefined }

/** `fetch`, with failures of the connection told apart from every other error. */
export async function httpRequest(url: string, request: HttpRequest = {}): Promise<HttpAnswer> {
  const answer = await transfer(fetch(url, request as RequestInit))
  return {
    status: answer.status,
    ok: answer.ok,
    headers: answer.headers,
    body: pieces(answer, request.signal),
    text: () => transfer(answer.text()),
    discard: () => void answer.body?.cancel().catch(() => {}),
  }
}

async function transfer<T>(work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    throw failureOf(error)
  }
}

/** The runtime reports a broken connection as a `TypeError` with a cause. */
function failureOf(error: unknown) {
  if (!(error instanceof TypeError) || error.cause === undefined) return error
  // An address that is none stays so however often it is tried.
  if ((error.cause as { code?: unknown }).code === 'ERR_INVALID_URL') return error
  return new TransportFailure(error.message, { cause: error.cause })
}

async function* pieces(answer: Response, signal?: AbortSignal | null): AsyncGenerator<Uint8Array> {
  if (!answer.body) return
  const reader = answer.body.getReader()
  const stop = () => void reader.cancel().catch(() => {})
  // Aborted while the end of a compressed answer is unpacked, the runtime never ends the read.
  signal?.addEventListener('abort', stop)
  try {
    while (true) {
      signal?.throwIfAborted()
      const { done, value } = await transfer(reader.read())
      if (done) break
      yield value
    }
    signal?.throwIfAborted()
  } finally {
    signal?.removeEventListener('abort', stop)
    stop()
  }
}

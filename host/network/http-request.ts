import http from 'node:http'
import https from 'node:https'
import { pipeline, type Readable } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'

/**
 * Requests for large transfers: bodies stream in the socket's own pieces, which costs the event
 * loop far less than the web streams of `fetch`, and a body is decoded only when asked.
 */

/** The request got no complete answer: refused, reset, unknown name, silence, a cut body. */
export class TransportFailure extends Error {
  override name = 'TransportFailure'
}

export type HttpRequest = {
  method?: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string
  signal?: AbortSignal
  /** Leaves a compressed body as it was sent. */
  raw?: boolean
}

export type HttpAnswer = {
  status: number
  ok: boolean
  headers: http.IncomingHttpHeaders
  /** The body's pieces; reading them fails with a `TransportFailure` when the transfer breaks. */
  body: AsyncIterable<Buffer>
  /** The whole body as UTF-8. */
  text(): Promise<string>
  /** Ends the transfer when the body is not wanted. */
  discard(): void
}

const silenceLimitMs = 120_000
const mostRedirects = 10

const agents = {
  'http:': new http.Agent({ keepAlive: true }),
  'https:': new https.Agent({ keepAlive: true }),
}

export async function httpRequest(url: string, request: HttpRequest = {}): Promise<HttpAnswer> {
  let address = new URL(url)
  let headers = request.headers
  for (let redirects = 0; ; redirects++) {
    const answer = await send(address, { ...request, headers })
    const location = answer.headers.location
    const redirected = [301, 302, 303, 307, 308].includes(answer.statusCode ?? 0)
    if (!redirected || !location || (request.method ?? 'GET') !== 'GET') {
      return readable(answer, request)
    }
    answer.destroy()
    if (redirects === mostRedirects) throw new TransportFailure('too many redirects')
    const next = new URL(location, address)
    if (next.origin !== address.origin) headers = withoutAuthorization(headers)
    address = next
  }
}

function withoutAuthorization(headers: Record<string, string> = {}) {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'authorization'),
  )
}

function send(address: URL, request: HttpRequest): Promise<http.IncomingMessage> {
  const agent = agents[address.protocol as keyof typeof agents]
  if (!agent) throw new Error(`Not a web address: ${address}`)
  return new Promise((resolve, reject) => {
    const sent = (address.protocol === 'https:' ? https : http).request(address, {
      agent,
      method: request.method ?? 'GET',
      headers: { 'Accept-Encoding': 'gzip, deflate, br', ...request.headers },
      signal: request.signal,
      timeout: silenceLimitMs,
    })
    sent.on('timeout', () => sent.destroy(new Error('no bytes for a long time')))
    sent.on('response', resolve)
    sent.on('error', (error: NodeJS.ErrnoException) => {
      // A kept connection that the server closed just now says nothing about the server.
      if (sent.reusedSocket && error.code === 'ECONNRESET' && !request.signal?.aborted) {
        resolve(send(address, request))
      } else {
        reject(failureOf(error, request.signal))
      }
    })
    sent.end(request.body)
  })
}

function failureOf(error: unknown, signal?: AbortSignal) {
  return signal?.aborted ? error : new TransportFailure('request failed', { cause: error })
}

function readable(answer: http.IncomingMessage, request: HttpRequest): HttpAnswer {
  const status = answer.statusCode ?? 0
  const decoder = request.raw ? undefined : decoderFor(answer.headers['content-encoding'])
  const stream: Readable = decoder ? pipeline(answer, decoder, () => {}) : answer
  const body = pieces(stream, request.signal)
  return {
    status,
    ok: status >= 200 && status < 300,
    headers: answer.headers,
    body,
    async text() {
      const parts: Buffer[] = []
      for await (const piece of body) parts.push(piece)
      return Buffer.concat(parts).toString('utf8')
    },
    discard() {
      stream.on('error', () => {})
      answer.on('error', () => {})
      answer.destroy()
    },
  }
}

function decoderFor(encoding: string | undefined) {
  switch (encoding?.trim().toLowerCase()) {
    case 'gzip':
    case 'x-gzip':
      return createGunzip()
    case 'deflate':
      return createInflate()
    case 'br':
      return createBrotliDecompress()
  }
}

async function* pieces(stream: Readable, signal?: AbortSignal): AsyncGenerator<Buffer> {
  const read = stream[Symbol.asyncIterator]()
  try {
    while (true) {
      let next: IteratorResult<Buffer>
      try {
        next = await read.next()
      } catch (error) {
        throw failureOf(error, signal)
      }
      if (next.done) return
      yield next.value
    }
  } finally {
    await read.return?.()
  }
}

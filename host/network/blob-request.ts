/** Large stored files, for which `fetch` would take several times the work for every byte. */
import { type IncomingMessage, request as startHttp } from 'node:http'
import { request as startHttps } from 'node:https'
import { type HttpAnswer, httpRequest, TransportFailure } from './http-request'

export type BlobAnswer = Omit<HttpAnswer, 'text'>

/** A connection that died with the Wi-Fi or in the computer's sleep says nothing more. */
const longestSilenceMs = 60_000

export async function blobRequest(
  url: string,
  options: { headers?: Record<string, string>; signal: AbortSignal },
): Promise<BlobAnswer> {
  const { signal } = options
  // Blobs are addressed by the hash of their bytes and gain nothing from compression on the way.
  const headers = { 'Accept-Encoding': 'identity', ...options.headers }
  const simply = () => httpRequest(url, { headers, signal })
  if (!URL.canParse(url)) return simply()

  const answer = await ask(url, headers, signal)
  const status = answer.statusCode ?? 0
  const isPacked = (answer.headers['content-encoding'] ?? 'identity') !== 'identity'
  // What is packed can be unpacked only whole.
  if ((status >= 300 && status < 400) || (isPacked && !('Range' in headers))) {
    answer.destroy()
    return simply()
  }
  return {
    status,
    ok: status >= 200 && status < 300,
    headers: new Headers(answer.headers as Record<string, string>),
    body: pieces(answer, signal),
    discard: () => void answer.destroy(),
  }
}

function ask(
  url: string,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const start = url.startsWith('https:') ? startHttps : startHttp
    // Some stores refuse whoever doesn't say these.
    const request = start(url, {
      headers: { Accept: '*/*', 'User-Agent': 'node', ...headers },
      signal,
    })
    request.setTimeout(longestSilenceMs, () => request.destroy(new Error('the server is silent')))
    let answered = false
    request.on('response', answer => {
      answered = true
      resolve(answer)
    })
    request.on('error', (error: NodeJS.ErrnoException) => {
      // Whoever reads the body is told of it there.
      if (answered) return
      if (signal.aborted) reject(signal.reason)
      // The server had closed a connection that was kept for further requests.
      else if (request.reusedSocket && error.code === 'ECONNRESET') {
        ask(url, headers, signal).then(resolve, reject)
      } else reject(new TransportFailure('fetch failed', { cause: error }))
    })
    request.end()
  })
}

async function* pieces(answer: IncomingMessage, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  try {
    yield* answer
  } catch (error) {
    signal.throwIfAborted()
    throw new TransportFailure('terminated', { cause: error })
  }
}

import { readAtMost } from '../network/read-at-most'

export const isWebAddress = (url: unknown): url is string =>
  typeof url === 'string' && /^https?:\/\//i.test(url)

const largestAnswer = 512 * 1024 * 1024

/** The whole body of a web address, for pages that may not ask that server themselves. */
export async function fetchBytes(url: unknown, limit = largestAnswer): Promise<Uint8Array> {
  if (!isWebAddress(url)) throw new Error('fetchBytes: http(s) URL required')
  const response = await fetch(url)
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`fetchBytes: HTTP ${response.status} for ${url.split('?')[0]}`)
  }
  const declared = Number(response.headers.get('content-length')) || 0
  const bytes = declared <= limit ? await readAtMost(limit, response.body) : undefined
  if (bytes) return bytes
  await response.body?.cancel().catch(() => {})
  throw new Error('fetchBytes: response too large')
}

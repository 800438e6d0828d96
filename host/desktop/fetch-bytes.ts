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
  // Servers may declare no length or a false one, so the bytes are counted too.
  const chunks: Uint8Array[] = []
  let length = 0
  if (declared <= limit) {
    for await (const chunk of response.body ?? []) {
      length += chunk.byteLength
      if (length > limit) break
      chunks.push(chunk)
    }
  }
  if (declared > limit || length > limit) {
    await response.body?.cancel().catch(() => {})
    throw new Error('fetchBytes: response too large')
  }
  const bytes = new Uint8Array(length)
  let at = 0
  for (const chunk of chunks) {
    bytes.set(chunk, at)
    at += chunk.byteLength
  }
  return bytes
}

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname, sep } from 'node:path'
import { Readable } from 'node:stream'
import { resolveInside } from '../files/resolve-inside'

/** Streams a clip's video, or the part that a player seeking in it asks for. */
export async function serveSwingClipRequest(
  request: Request,
  clipsFolder: string | undefined,
): Promise<Response> {
  const { host, pathname } = new URL(request.url)
  const parts = pathname.split('/').filter(Boolean).map(decodeURIComponent)
  if (host !== 'clips' || !clipsFolder || parts.length === 0) return notFound()
  const path = resolveInside(clipsFolder, parts.join(sep))
  if (!path || extname(path).toLowerCase() !== '.mp4') return notFound()
  const found = await stat(path).catch(() => undefined)
  if (!found?.isFile()) return notFound()

  const { size } = found
  const headers = { 'Content-Type': 'video/mp4', 'Accept-Ranges': 'bytes' }
  const range = readRange(request.headers.get('range'), size)
  if (!range) {
    // The game may still be writing it.
    const whole = size > 0 ? streamFile(path, { start: 0, end: size - 1 }) : null
    return new Response(whole, {
      headers: { ...headers, 'Content-Length': String(size) },
    })
  }
  const { start, end } = range
  if (start >= size || start > end) {
    return new Response(null, {
      status: 416,
      headers: { ...headers, 'Content-Range': `bytes */${size}` },
    })
  }
  return new Response(streamFile(path, range), {
    status: 206,
    headers: {
      ...headers,
      'Content-Length': String(end - start + 1),
      'Content-Range': `bytes ${start}-${end}/${size}`,
    },
  })
}

function notFound(): Response {
  return new Response('Not found', { status: 404, headers: { 'Content-Type': 'text/plain' } })
}

/** Inclusive; none when the whole file is to be sent. */
function readRange(header: string | null, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  // Without a first byte, the second number counts the file's last bytes.
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}

function streamFile(path: string, range: { start: number; end: number }) {
  return Readable.toWeb(createReadStream(path, range)) as unknown as ReadableStream
}

import type { TileReader } from './pack-range-reader'
import { parsePackTileList, parsePackTileUrl } from './pack-tile-url'

const text = { 'Content-Type': 'text/plain' }

export async function servePackTileRequest(request: Request, read: TileReader): Promise<Response> {
  const isList = request.method === 'POST'
  const tile = isList ? undefined : parsePackTileUrl(request.url)
  const tiles = isList
    ? parsePackTileList(request.url, await request.json().catch(() => undefined))
    : tile && [tile]
  if (!tiles) return new Response('Not found', { status: 404, headers: text })
  try {
    const found = await Promise.all(tiles.map(read))
    return new Response(isList ? Buffer.concat(found) : (found[0] as Uint8Array<ArrayBuffer>), {
      headers: {
        'Content-Type': isList ? 'application/octet-stream' : pictureType(found[0]!),
        'Content-Length': String(found.reduce((sum, { length }) => sum + length, 0)),
        'Cache-Control': 'public, max-age=31536000, immutable',
        'Access-Control-Allow-Origin': '*',
      },
    })
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    return new Response(message, { status: 502, headers: text })
  }
}

const pictureType = (bytes: Uint8Array) =>
  bytes[0] === 137 && bytes[1] === 80 ? 'image/png' : 'image/jpeg'

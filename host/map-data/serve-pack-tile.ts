import type { TileReader } from './pack-range-reader'
import { parsePackTileUrl } from './pack-tile-url'

const text = { 'Content-Type': 'text/plain' }

export async function servePackTileRequest(request: Request, read: TileReader): Promise<Response> {
  const tile = parsePackTileUrl(request.url)
  if (!tile) return new Response('Not found', { status: 404, headers: text })
  try {
    const bytes = await read(tile)
    const isPng = bytes[0] === 137 && bytes[1] === 80
    return new Response(bytes as Uint8Array<ArrayBuffer>, {
      headers: {
        'Content-Type': isPng ? 'image/png' : 'image/jpeg',
        'Content-Length': String(bytes.length),
        'Cache-Control': 'public, max-age=31536000, immutable',
        'Access-Control-Allow-Origin': '*',
      },
    })
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    return new Response(message, { status: 502, headers: text })
  }
}

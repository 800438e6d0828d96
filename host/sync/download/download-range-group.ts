/*
 * Fetches several byte ranges of a blob in one request and passes the bytes, with their offsets in
 * the blob, to a `RangeFeeder` that reports to `onChunk`. The answer may be one plain range or a
 * multipart body.
 */
import { blobRequest } from '../../network/blob-request'
import { parseMultipartByteranges } from './multipart-byteranges'
import type { RangeGroup } from './range-groups'
import { type ChunkReceiver, RangeFeeder } from './verified-chunks'

/** The blob does not serve these ranges; asking again gives the same answer. */
export class RangeRefusedError extends Error {
  override name = 'RangeRefusedError'
}

export async function downloadRangeGroup(
  url: string,
  group: RangeGroup,
  signal: AbortSignal,
  onChunk: ChunkReceiver,
): Promise<void> {
  const { segments, chunks } = group
  // Range ends are inclusive: 50 bytes from 100 on are '100-149'.
  const ranges = segments.map(({ start, bytes }) => `${start}-${start + bytes - 1}`)
  const headers = { Range: `bytes=${ranges.join(',')}` }
  const answer = await blobRequest(url, { headers, signal })
  const encoding = answer.headers.get('content-encoding')
  const encoded = answer.ok && encoding !== null && encoding.toLowerCase() !== 'identity'
  // A 200 brings the whole blob, and in an encoded answer the offsets wouldn't count the blob's
  // own bytes.
  if (answer.status === 200 || answer.status === 416 || encoded) {
    answer.discard()
    throw new RangeRefusedError(
      `${segments.length} range(s) of ${chunks.length} chunks answered ${answer.status}` +
        (encoding ? ` (${encoding})` : ''),
    )
  }
  const start = segments[0]?.start ?? 0
  if (answer.status !== 206) {
    answer.discard()
    throw new Error(
      `range download failed (${answer.status}) for ${chunks.length} chunks at ${start}`,
    )
  }

  const feeder = new RangeFeeder(group, onChunk)
  const boundary = /multipart\/byteranges;\s*boundary="?([^";]+)"?/i.exec(
    answer.headers.get('content-type') ?? '',
  )?.[1]
  if (boundary) {
    await parseMultipartByteranges(answer.body, boundary, (at, bytes) => feeder.feed(at, bytes))
  } else {
    const range = /^bytes (\d+)-\d+\//.exec(answer.headers.get('content-range') ?? '')
    // Where the server says the bytes start goes before what was asked for.
    let offset = range ? Number(range[1]) : start
    for await (const piece of answer.body) {
      feeder.feed(offset, piece)
      offset += piece.length
    }
  }
  // Runs only once the body has ended without an error.
  feeder.finish()
}

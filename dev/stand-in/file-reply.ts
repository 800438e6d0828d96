/** Answers with a file, or with the stretch of it that was asked for. */

import { Reply } from './refusal'
import type { Call } from './routing'

export function fileReply(
  { header }: Pick<Call, 'header'>,
  bytes: Uint8Array,
  headers: Record<string, string> = {},
) {
  const asked = /^bytes=(\d+)-(\d*)$/.exec(header('range') ?? '')
  if (!asked) return new Reply(200, bytes, { 'Accept-Ranges': 'bytes', ...headers })
  const first = Number(asked[1])
  const last = Math.min(bytes.length - 1, asked[2] ? Number(asked[2]) : Infinity)
  if (first > last) return new Reply(416, null, { 'Content-Range': `bytes */${bytes.length}` })
  const range = { 'Content-Range': `bytes ${first}-${last}/${bytes.length}` }
  return new Reply(206, bytes.subarray(first, last + 1), { ...headers, ...range })
}

/**
 * Reads the parts of a multipart range answer. A part's length comes from its `Content-Range`, so
 * content that happens to contain the delimiter arrives intact.
 */
export async function parseMultipartByteranges(
  body: AsyncIterable<Uint8Array>,
  boundary: string,
  feed: (offset: number, bytes: Buffer) => void,
): Promise<void> {
  const delimiter = Buffer.from(`--${boundary}`, 'latin1')
  let buffer: Buffer = Buffer.alloc(0)
  // Pieces may break anywhere, so each state either uses up buffered bytes and moves on or leaves
  // the loop to wait for the next piece.
  let state: 'between' | 'headers' | 'body' = 'between'
  let offset = 0
  let remaining = 0

  for await (const piece of body) {
    const bytes = Buffer.from(piece.buffer, piece.byteOffset, piece.length)
    buffer = buffer.length === 0 ? bytes : Buffer.concat([buffer, bytes])
    while (true) {
      if (state === 'body') {
        if (buffer.length === 0 && remaining > 0) break
        const part = buffer.subarray(0, remaining)
        // A part is passed on as its bytes arrive, so one part can reach feed in several calls
        // with rising offsets. The bytes are a view of the buffer, not a copy.
        feed(offset, part)
        offset += part.length
        remaining -= part.length
        buffer = buffer.subarray(part.length)
        if (remaining > 0) break
        state = 'between'
      } else if (state === 'between') {
        const found = buffer.indexOf(delimiter)
        if (found < 0) {
          // The delimiter may be split between two pieces.
          buffer = buffer.subarray(Math.max(0, buffer.length - delimiter.length))
          break
        }
        buffer = buffer.subarray(found)
        // The two bytes after the delimiter tell the closing mark from the start of another part,
        // so both must have arrived.
        if (buffer.length < delimiter.length + 2) break
        if (buffer.toString('latin1', delimiter.length, delimiter.length + 2) === '--') return
        buffer = buffer.subarray(delimiter.length)
        state = 'headers'
      } else {
        const end = buffer.indexOf('\r\n\r\n')
        if (end < 0) break
        const range = /content-range:\s*bytes\s+(\d+)-(\d+)\//i.exec(
          buffer.toString('latin1', 0, end),
        )
        if (!range) throw new Error('a part of a multipart range answer has no Content-Range')
        offset = Number(range[1])
        // Both ends of the range are inclusive: bytes 100-149 give offset 100 and 50 remaining
        // bytes.
        remaining = Number(range[2]) - offset + 1
        buffer = buffer.subarray(end + 4)
        state = 'body'
      }
    }
  }
  if (state === 'body' && remaining > 0) throw new Error('a multipart range answer was cut short')
}

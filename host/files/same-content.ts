import { open } from 'node:fs/promises'

const chunkBytes = 4 * 1024 * 1024

/** Reads no further than to the first difference. */
export async function haveSameContent(path: string, otherPath: string): Promise<boolean> {
  const [file, other] = [await open(path), await open(otherPath).catch(() => undefined)]
  try {
    const { size } = await file.stat()
    if (!other || (await other.stat()).size !== size) return false
    const [chunk, otherChunk] = [Buffer.alloc(chunkBytes), Buffer.alloc(chunkBytes)]
    for (let at = 0; at < size; ) {
      const [{ bytesRead }, read] = await Promise.all([
        file.read(chunk, 0, chunkBytes, at),
        other.read(otherChunk, 0, chunkBytes, at),
      ])
      const isSame = chunk.subarray(0, bytesRead).equals(otherChunk.subarray(0, read.bytesRead))
      if (bytesRead === 0 || !isSame) return false
      at += bytesRead
    }
    return true
  } finally {
    await file.close()
    await other?.close()
  }
}

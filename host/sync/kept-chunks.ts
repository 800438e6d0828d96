import { open } from 'node:fs/promises'
import type { ManifestFile } from './content-manifest'
import { hashBytes } from './hash'

/**
 * Describes a file that has changed since by those chunks that are still in their places. The others
 * keep their sizes alone: each one looked for in vain would be fetched by a request of its own.
 */
export async function withKeptChunks(file: ManifestFile, path: string): Promise<ManifestFile> {
  const content = await open(path)
  try {
    const chunks = []
    let offset = 0
    for (const { sha256, size } of file.chunks ?? []) {
      const bytes = Buffer.alloc(size)
      await content.read(bytes, 0, size, offset)
      chunks.push({ sha256: (await hashBytes(bytes)) === sha256 ? sha256 : '', size })
      offset += size
    }
    return { ...file, chunks }
  } finally {
    await content.close()
  }
}

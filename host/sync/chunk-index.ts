import type { ManifestFile } from './content-manifest'

export type ChunkLocation = { path: string; offset: number; size: number }

/** The part of a file that must be on disk already for rebuilding it to be worth the reading. */
const reuseThreshold = 0.1

/**
 * Where the install folder should hold which chunk. Only a hint: files may have changed since, so
 * whatever is read through it is hashed again.
 */
export class ChunkIndex {
  #bySha = new Map<string, ChunkLocation>()
  #byPath = new Map<string, string[]>()

  setFile(file: ManifestFile) {
    this.dropPath(file.path)
    if (!file.chunks) return
    let offset = 0
    for (const { sha256, size } of file.chunks) {
      this.#bySha.set(sha256, { path: file.path, offset, size })
      offset += size
    }
    this.#byPath.set(
      file.path,
      file.chunks.map(chunk => chunk.sha256),
    )
  }

  get(sha256: string): ChunkLocation | undefined {
    return this.#bySha.get(sha256)
  }

  reusableBytes(file: ManifestFile): number {
    let bytes = 0
    for (const { sha256, size } of file.chunks ?? []) if (this.#bySha.has(sha256)) bytes += size
    return bytes
  }

  shouldAssemble(file: ManifestFile): boolean {
    return file.chunks !== undefined && this.reusableBytes(file) >= file.size * reuseThreshold
  }

  dropPath(path: string) {
    for (const sha256 of this.#byPath.get(path) ?? []) {
      if (this.#bySha.get(sha256)?.path === path) this.#bySha.delete(sha256)
    }
    this.#byPath.delete(path)
  }
}

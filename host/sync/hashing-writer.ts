import { type FileHandle, open } from 'node:fs/promises'
import { BlockHash, blockSize, returnBlock, type SharedBlock, takeBlock } from './hash'

/** Blocks of one file that may be hashed and written while the next one fills. */
const mostBusyBlocks = 3

/**
 * Writes a new file and hashes it on the way, in blocks, so that memory use stays the same
 * whatever the size. End it with `finish` or `abandon`.
 */
export class HashingWriter {
  #hash = new BlockHash()
  #block: SharedBlock | undefined
  #filled = 0
  #position = 0
  #busy = new Set<Promise<void>>()
  #failure: { error: unknown } | undefined

  private constructor(private handle: FileHandle) {}

  static async create(path: string) {
    return new HashingWriter(await open(path, 'w'))
  }

  async write(bytes: Uint8Array) {
    let taken = 0
    while (taken < bytes.length) {
      this.#block ??= takeBlock()
      const part = bytes.subarray(taken, taken + blockSize - this.#filled)
      this.#block.set(part, this.#filled)
      this.#filled += part.length
      taken += part.length
      if (this.#filled === blockSize) await this.#passOn(this.#block)
    }
  }

  /** Closes the file and answers its hash. */
  async finish(): Promise<string> {
    const block = this.#block ?? takeBlock()
    this.#block = undefined
    try {
      const [digest] = await Promise.all([
        this.#hash.finish(block, this.#filled),
        writeFully(this.handle, block, this.#filled, this.#position),
        ...this.#busy,
      ])
      if (this.#failure) throw this.#failure.error
      returnBlock(block)
      return digest
    } finally {
      await Promise.allSettled(this.#busy)
      await this.handle.close()
    }
  }

  async abandon() {
    this.#hash.abandon()
    await Promise.allSettled(this.#busy)
    await this.handle.close().catch(() => {})
  }

  async #passOn(block: SharedBlock) {
    const length = this.#filled
    const work = Promise.all([
      this.#hash.update(block, length),
      writeFully(this.handle, block, length, this.#position),
    ])
      .then(
        () => returnBlock(block),
        error => {
          this.#failure ??= { error }
        },
      )
      .finally(() => this.#busy.delete(work))
    this.#busy.add(work)
    this.#position += length
    this.#block = undefined
    this.#filled = 0
    if (this.#busy.size >= mostBusyBlocks) await Promise.race(this.#busy)
    if (this.#failure) throw this.#failure.error
  }
}

async function writeFully(handle: FileHandle, block: SharedBlock, length: number, start: number) {
  for (let written = 0; written < length; ) {
    const { bytesWritten } = await handle.write(block, written, length - written, start + written)
    written += bytesWritten
  }
}

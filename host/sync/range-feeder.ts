import type { ManifestChunk } from './content-manifest'
import { hashBytes } from './hash'
import type { RangeGroup } from './range-groups'

export type ChunkReceiver = (
  chunk: ManifestChunk,
  bytes: Uint8Array<ArrayBuffer>,
) => void | Promise<void>

/** Chunks that may be hashed and written while the next ones arrive. */
const mostUnfinished = 4

/**
 * Cuts the answer of a range request into verified chunks. A server may merge ranges or send the
 * gaps between them; it may not leave bytes out.
 */
export class RangeFeeder {
  #expected: { chunk: ManifestChunk; offset: number }[] = []
  #current = 0
  #collected: Uint8Array<ArrayBuffer> | undefined
  #filled = 0
  #unfinished: Promise<void>[] = []

  constructor(
    group: RangeGroup,
    private onChunk: ChunkReceiver,
  ) {
    for (const segment of group.segments) {
      let offset = segment.start
      for (const chunk of segment.chunks) {
        this.#expected.push({ chunk, offset })
        offset += chunk.size
      }
    }
  }

  async feed(offset: number, bytes: Uint8Array): Promise<void> {
    while (bytes.length > 0) {
      const next = this.#expected[this.#current]
      if (!next) return
      const wanted = next.offset + this.#filled
      if (offset > wanted) {
        throw new Error(`a range answer left out bytes ${wanted}-${offset - 1}`)
      }
      if (offset + bytes.length <= wanted) return
      const part = bytes.subarray(wanted - offset, wanted - offset + next.chunk.size - this.#filled)
      this.#collected ??= new Uint8Array(next.chunk.size)
      this.#collected.set(part, this.#filled)
      this.#filled += part.length
      bytes = bytes.subarray(wanted - offset + part.length)
      offset = wanted + part.length
      if (this.#filled === next.chunk.size) await this.#complete(next.chunk, this.#collected)
    }
  }

  async finish() {
    await Promise.all(this.#unfinished)
    if (this.#current < this.#expected.length) {
      throw new Error(
        `a range answer ended after ${this.#current} of ${this.#expected.length} chunks`,
      )
    }
  }

  /** Lets chunks that are still being checked and kept come to their end after a failure. */
  async abandon() {
    await Promise.allSettled(this.#unfinished)
  }

  async #complete(chunk: ManifestChunk, bytes: Uint8Array<ArrayBuffer>) {
    const kept = this.#keep(chunk, bytes)
    // Looked at later, by whoever waits for it.
    kept.catch(() => {})
    this.#unfinished.push(kept)
    this.#current++
    this.#collected = undefined
    this.#filled = 0
    if (this.#unfinished.length >= mostUnfinished) await this.#unfinished.shift()
  }

  async #keep(chunk: ManifestChunk, bytes: Uint8Array<ArrayBuffer>) {
    if ((await hashBytes(bytes)) !== chunk.sha256) {
      throw new Error(`checksum mismatch for chunk ${chunk.sha256} in a range`)
    }
    await this.onChunk(chunk, bytes)
  }
}

import { createHash } from 'node:crypto'
import type { ManifestChunk } from '../content-manifest'
import type { RangeGroup } from './range-groups'

/** The bytes are overwritten by the next chunk. */
export type ChunkReceiver = (chunk: ManifestChunk, bytes: Uint8Array) => void

/**
 * Cuts the answer of a range request into verified chunks. A server may merge ranges or send the
 * gaps between them; it may not leave bytes out.
 */
export class RangeFeeder {
  #expected: { chunk: ManifestChunk; offset: number }[] = []
  #current = 0
  #collected: Buffer
  #filled = 0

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
    this.#collected = Buffer.allocUnsafeSlow(Math.max(...group.chunks.map(chunk => chunk.size)))
  }

  feed(offset: number, bytes: Uint8Array) {
    while (bytes.length > 0) {
      const next = this.#expected[this.#current]
      if (!next) return
      const wanted = next.offset + this.#filled
      if (offset > wanted) {
        throw new Error(`a range answer left out bytes ${wanted}-${offset - 1}`)
      }
      if (offset + bytes.length <= wanted) return
      const part = bytes.subarray(wanted - offset, wanted - offset + next.chunk.size - this.#filled)
      this.#collected.set(part, this.#filled)
      this.#filled += part.length
      bytes = bytes.subarray(wanted - offset + part.length)
      offset = wanted + part.length
      if (this.#filled === next.chunk.size) this.#complete(next.chunk)
    }
  }

  finish() {
    if (this.#current < this.#expected.length) {
      throw new Error(
        `a range answer ended after ${this.#current} of ${this.#expected.length} chunks`,
      )
    }
  }

  #complete(chunk: ManifestChunk) {
    const bytes = this.#collected.subarray(0, chunk.size)
    if (createHash('sha256').update(bytes).digest('hex') !== chunk.sha256) {
      throw new Error(`checksum mismatch for chunk ${chunk.sha256} in a range`)
    }
    this.#current++
    this.#filled = 0
    this.onChunk(chunk, bytes)
  }
}

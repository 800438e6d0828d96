import { createHash, webcrypto } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import { nextThread, type TransferThread } from './transfer-threads'

/**
 * SHA-256 without holding up the event loop: long content is hashed block by block on threads of
 * its own, which read the blocks from shared memory.
 */

export const blockSize = 1024 * 1024
/** Below this size, hashing costs less than handing the bytes over. */
const inlineLimit = 64 * 1024

export type SharedBlock = Uint8Array<SharedArrayBuffer>

const idleBlocks: SharedBlock[] = []
const mostIdleBlocks = 40

export function takeBlock(): SharedBlock {
  return idleBlocks.pop() ?? new Uint8Array(new SharedArrayBuffer(blockSize))
}

export function returnBlock(block: SharedBlock) {
  if (idleBlocks.length < mostIdleBlocks) idleBlocks.push(block)
}

export async function hashBytes(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  if (bytes.length <= inlineLimit) return hashSmall(bytes)
  return Buffer.from(await webcrypto.subtle.digest('SHA-256', bytes)).toString('hex')
}

function hashSmall(bytes: Uint8Array) {
  return createHash('sha256').update(bytes).digest('hex')
}

export async function hashFile(path: string): Promise<string> {
  const handle = await open(path)
  const hash = new BlockHash()
  try {
    let unhashed: Promise<void> | undefined
    for (let position = 0; ; ) {
      const block = takeBlock()
      const length = await readFully(handle, block, position).catch(error => {
        returnBlock(block)
        throw error
      })
      await unhashed
      if (length < blockSize) {
        const digest = await hash.finish(block, length)
        returnBlock(block)
        return digest
      }
      position += length
      unhashed = hash.update(block, length).finally(() => returnBlock(block))
      unhashed.catch(() => {})
    }
  } catch (error) {
    hash.abandon()
    throw error
  } finally {
    await handle.close()
  }
}

/** Reads until the buffer is full or the file ends; answers the bytes read. */
export async function readFully(handle: FileHandle, buffer: Uint8Array, position: number) {
  let filled = 0
  while (filled < buffer.length) {
    const { bytesRead } = await handle.read(
      buffer,
      filled,
      buffer.length - filled,
      position + filled,
    )
    if (bytesRead === 0) break
    filled += bytesRead
  }
  return filled
}

let lastStream = 0

/** The hash of content that arrives in blocks. A block must stay untouched until its call ends. */
export class BlockHash {
  #thread: TransferThread | undefined
  #stream = ++lastStream

  async update(block: SharedBlock, length: number) {
    this.#thread ??= nextThread()
    await this.#thread.run('hash', { stream: this.#stream, block, length, end: false })
  }

  async finish(block: SharedBlock, length: number): Promise<string> {
    if (!this.#thread && length <= inlineLimit) return hashSmall(block.subarray(0, length))
    const thread = this.#thread ?? nextThread()
    this.#thread = undefined
    return thread.run('hash', { stream: this.#stream, block, length, end: true })
  }

  /** Frees the thread's part of a hash that will not be finished. */
  abandon() {
    const block = new Uint8Array(new SharedArrayBuffer(0))
    this.#thread?.run('hash', { stream: this.#stream, block, length: 0, end: true }).catch(() => {})
    this.#thread = undefined
  }
}

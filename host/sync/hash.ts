import { createHash, webcrypto } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'

/**
 * SHA-256 without holding up the event loop: long content is hashed block by block on threads of
 * its own, which read the blocks from shared memory.
 */

export const blockSize = 1024 * 1024
/** Below this size, hashing costs less than handing the bytes over. */
const inlineLimit = 64 * 1024

export type SharedBlock = Uint8Array<SharedArrayBuffer>

const idleBlocks: SharedBlock[] = []
const mostIdleBlocks = 24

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

/** The hash of content that arrives in blocks. A block must stay untouched until its call ends. */
export class BlockHash {
  #thread: HashThread | undefined
  #id = 0

  async update(block: SharedBlock, length: number) {
    if (!this.#thread) {
      this.#thread = nextThread()
      this.#id = this.#thread.newId()
    }
    await this.#thread.send({ id: this.#id, block, length, end: false })
  }

  async finish(block: SharedBlock, length: number): Promise<string> {
    if (!this.#thread && length <= inlineLimit) return hashSmall(block.subarray(0, length))
    const thread = this.#thread ?? nextThread()
    const id = this.#thread ? this.#id : thread.newId()
    this.#thread = undefined
    return thread.send({ id, block, length, end: true })
  }

  /** Frees the thread's part of a hash that will not be finished. */
  abandon() {
    this.#thread
      ?.send({
        id: this.#id,
        block: new Uint8Array(new SharedArrayBuffer(0)),
        length: 0,
        end: true,
      })
      .catch(() => {})
    this.#thread = undefined
  }
}

type HashMessage = { id: number; block: SharedBlock; length: number; end: boolean }

// Kept as text, so that no build has to know about a second entry file.
const threadProgram = `
const { parentPort } = require('node:worker_threads')
const { createHash } = require('node:crypto')
const hashes = new Map()
parentPort.on('message', ({ id, block, length, end }) => {
  const hash = hashes.get(id) ?? createHash('sha256')
  hash.update(block.subarray(0, length))
  if (end) hashes.delete(id)
  else hashes.set(id, hash)
  parentPort.postMessage(end ? hash.digest('hex') : '')
})`

class HashThread {
  #worker = new Worker(threadProgram, { eval: true })
  /** Answers come in the order of the messages. */
  #waiting: { resolve: (digest: string) => void; reject: (error: Error) => void }[] = []
  #lastId = 0
  failed = false

  constructor() {
    this.#worker.unref()
    this.#worker.on('message', (digest: string) => {
      this.#waiting.shift()?.resolve(digest)
      // An idle thread must not keep the process alive.
      if (this.#waiting.length === 0) this.#worker.unref()
    })
    this.#worker.on('error', error => this.#fail(error))
    this.#worker.on('exit', () => this.#fail(new Error('the hashing thread ended')))
  }

  newId() {
    return ++this.#lastId
  }

  send(message: HashMessage): Promise<string> {
    if (this.failed) return Promise.reject(new Error('the hashing thread ended'))
    return new Promise((resolve, reject) => {
      if (this.#waiting.length === 0) this.#worker.ref()
      this.#waiting.push({ resolve, reject })
      this.#worker.postMessage(message)
    })
  }

  #fail(error: Error) {
    this.failed = true
    for (const { reject } of this.#waiting.splice(0)) reject(error)
  }
}

const threads: HashThread[] = []
const mostThreads = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
let turn = 0

function nextThread(): HashThread {
  const place = turn++ % mostThreads
  const thread = threads[place]
  if (thread && !thread.failed) return thread
  threads[place] = new HashThread()
  return threads[place]
}

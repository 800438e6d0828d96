import type { Hash } from 'node:crypto'
import fs from 'node:fs'
import { setImmediate as letOthersWork } from 'node:timers/promises'

const blockSize = 1024 * 1024

/** Hashes what follows in an open file. Downloads that share the thread go on between two blocks. */
export async function hashToEnd(file: number, hash: Hash, signal?: AbortSignal) {
  const block = Buffer.allocUnsafeSlow(Math.min(blockSize, fs.fstatSync(file).size))
  for (let length = fs.readSync(file, block); length > 0; length = fs.readSync(file, block)) {
    hash.update(block.subarray(0, length))
    await letOthersWork()
    signal?.throwIfAborted()
  }
}

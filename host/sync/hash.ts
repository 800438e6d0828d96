import { createHash, webcrypto } from 'node:crypto'
import { nextThread } from './download/transfer-threads'

/** SHA-256 without holding up the event loop. */

/**
 * Up to this size, hashing costs less than handing the bytes over, which copies them twice. It
 * holds the event loop up for a few milliseconds at most.
 */
const inlineLimit = 4 * 1024 * 1024

export async function hashBytes(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  if (bytes.length <= inlineLimit) return createHash('sha256').update(bytes).digest('hex')
  return Buffer.from(await webcrypto.subtle.digest('SHA-256', bytes)).toString('hex')
}

export function hashFile(path: string): Promise<string> {
  return nextThread().run('hashFile', { path })
}

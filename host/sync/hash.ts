import { createHash, webcrypto } from 'node:crypto'
import { nextThread } from './transfer-threads'

/** SHA-256 without holding up the event loop. */

/** Below this size, hashing costs less than handing the bytes over. */
const inlineLimit = 64 * 1024

export async function hashBytes(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  if (bytes.length <= inlineLimit) return createHash('sha256').update(bytes).digest('hex')
  return Buffer.from(await webcrypto.subtle.digest('SHA-256', bytes)).toString('hex')
}

export function hashFile(path: string): Promise<string> {
  return nextThread().run('hashFile', { path })
}

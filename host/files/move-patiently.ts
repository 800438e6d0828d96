import { rename } from 'node:fs/promises'
import { errorCode } from './error-code'

const lockCodes = new Set(['EPERM', 'EBUSY', 'EACCES'])

/** Renames a file or folder that a virus scanner or an ending program may hold for a moment. */
export async function movePatiently(from: string, to: string, patienceMs = 3000): Promise<void> {
  const lastTry = performance.now() + patienceMs
  for (let wait = 50; ; wait = Math.min(2 * wait, 1600)) {
    try {
      return await rename(from, to)
    } catch (error) {
      const isHeld = process.platform === 'win32' && lockCodes.has(errorCode(error) ?? '')
      if (!isHeld || performance.now() >= lastTry) throw error
      await new Promise(resolve => setTimeout(resolve, wait))
    }
  }
}

import { rename } from 'node:fs/promises'
import { errorCode } from './error-code'

const waitsMs = [50, 100, 200, 400, 800, 1600]
const lockCodes = new Set(['EPERM', 'EBUSY', 'EACCES'])

/** Renames a file or folder that a virus scanner or an ending program may hold for a moment. */
export async function movePatiently(from: string, to: string): Promise<void> {
  for (const wait of waitsMs) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (process.platform !== 'win32' || !lockCodes.has(errorCode(error) ?? '')) throw error
      await new Promise(resolve => setTimeout(resolve, wait))
    }
  }
  return rename(from, to)
}

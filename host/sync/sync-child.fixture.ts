import fs from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { gameFeedSource } from './content-source'
import { syncContent } from './sync-content'

/** A process that syncs a folder and may be killed. Arguments: feed, folder, bytes the disk takes. */

const [feedUrl = '', installDir = '', space] = process.argv.slice(2)
if (space) await fillDiskAfter(Number(space))

process.send?.('started')
const result = await syncContent(gameFeedSource({ feedUrl, platform: 'Linux', channel: 'prod' }), {
  installDir,
  signal: new AbortController().signal,
  retryBaseMs: 5,
  onProgress: () => {},
}).catch((error: Error) => ({ error: error.message }))
process.send?.(result, () => process.exit())

/** Makes every write fail, as on a full disk, once the given bytes are written. */
async function fillDiskAfter(space: number) {
  const take = (size: number) => {
    space -= size
    if (space < 0) throw Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC' })
  }
  const handle = await fs.open(process.execPath)
  const handles = Object.getPrototypeOf(handle)
  await handle.close()
  const { write } = handles
  handles.write = async function (bytes: Uint8Array, from: number, size: number, at: number) {
    take(size)
    return write.call(this, bytes, from, size, at)
  }
  const { writeFile } = fs
  fs.writeFile = async (path, content, options) => {
    // A real disk keeps the part that still fitted.
    const bytes = Buffer.from(content as string)
    try {
      take(bytes.length)
    } catch (error) {
      await writeFile(path, bytes.subarray(0, bytes.length / 2), options)
      throw error
    }
    return writeFile(path, bytes, options)
  }
  syncBuiltinESMExports()
}

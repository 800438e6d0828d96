import { gameFeedSource } from './content-source'
import { syncContent } from './sync-content'

/** A process that syncs a folder and may be killed. */

const [feedUrl = '', installDir = ''] = process.argv.slice(2)

process.send?.('started')
const result = await syncContent(gameFeedSource({ feedUrl, platform: 'Linux', channel: 'prod' }), {
  installDir,
  signal: new AbortController().signal,
  retryBaseMs: 5,
  onProgress: () => {},
}).catch((error: Error) => ({ error: error.message }))
process.send?.(result, () => process.exit())

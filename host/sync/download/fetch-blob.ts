import { join } from 'node:path'
import { unfinishedName } from '../place-file'
import type { BlobUrls, SyncRun } from '../sync-run'
import { downloadVerified } from './download'

export type BlobFetch = {
  /** What the log calls it. */
  label: string
  sha256: string
  size: number
  target: string
  signal: AbortSignal
  /** Addresses asked for earlier. */
  urls?: BlobUrls
  /** Received bytes beyond this are not reported. */
  reportedBytes?: number
  progress?: { currentFile?: string }
}

/** Downloads a blob, trying again where it fails, and reports its bytes while they arrive. */
export async function fetchBlob(run: SyncRun, blob: BlobFetch) {
  const { label, sha256, size, target, signal, urls, reportedBytes = size, progress } = blob
  const unfinished = join(run.scratchDir, unfinishedName(sha256))
  const received = run.countInFlight(reportedBytes)
  const onLength = (length: number) => {
    received.reach(length)
    run.emitProgress('downloading', progress)
  }
  try {
    await run.retry(label, signal, async tryNumber => {
      const url = await run.urlFor(sha256, tryNumber, urls)
      await downloadVerified({ url, target, sha256, size, unfinished, signal, onLength })
    })
  } finally {
    received.takeBack()
  }
}

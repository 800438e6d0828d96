import { join } from 'node:path'
import type { SyncPhase, SyncProgress } from '../../bridge/types/sync'
import { ChunkIndex } from './chunk-index'
import type { ContentSource } from './content-source'
import { retryDownload } from './download/retry'
import { scratchFolderName } from './install-folder'

export type SyncOptions = {
  installDir: string
  onProgress: (progress: SyncProgress) => void
  signal: AbortSignal
  /** The first wait before a failed download is tried again. */
  retryBaseMs?: number
}

const progressIntervalMs = 120

export type BlobUrls = Map<string, string>

/** What all steps of one run share: the source, the folders, the counters and their reports. */
export class SyncRun {
  readonly installDir: string
  readonly scratchDir: string
  readonly signal: AbortSignal
  readonly index = new ChunkIndex()
  /** The target folders made sure of so far, and whether they were missing. */
  readonly folders = new Map<string, Promise<boolean>>()

  /** The stale files that have given way to wanted paths, or are about to. */
  readonly removals = new Map<string, Promise<void>>()

  filesDone = 0
  filesTotal = 0
  filesDeleted = 0
  /** What earlier runs have brought of the total. */
  bytesBefore = 0
  bytesDownloaded = 0
  bytesInFlight = 0
  bytesTotal = 0

  #lastEvent = Number.NEGATIVE_INFINITY

  constructor(
    private source: ContentSource,
    private options: SyncOptions,
  ) {
    this.installDir = options.installDir
    this.scratchDir = join(options.installDir, scratchFolderName)
    this.signal = options.signal
  }

  emitProgress(
    phase: SyncPhase,
    details: { message?: string; currentFile?: string } = {},
    forced = false,
  ) {
    const now = performance.now()
    if (!forced && now - this.#lastEvent < progressIntervalMs) return
    this.#lastEvent = now
    this.options.onProgress({
      phase,
      filesDone: this.filesDone,
      filesTotal: this.filesTotal,
      bytesDone: this.bytesBefore + this.bytesDownloaded + this.bytesInFlight,
      bytesTotal: this.bytesTotal,
      ...details,
    })
  }

  async blobUrls(hashes: Iterable<string>): Promise<BlobUrls> {
    const asked = [...new Set(hashes)]
    if (asked.length === 0) return new Map()
    return new Map(
      Object.entries(await this.unlessCancelled(this.source.blobUrls(asked, this.signal))),
    )
  }

  /** A silent server answers a request after minutes at best; a cancel leaves it behind. */
  unlessCancelled<T>(request: Promise<T>): Promise<T> {
    const { signal } = this
    return new Promise((resolve, reject) => {
      const cancel = () => reject(signal.reason)
      if (signal.aborted) cancel()
      signal.addEventListener('abort', cancel)
      request.then(resolve, reject).finally(() => signal.removeEventListener('abort', cancel))
    })
  }

  /** The first try may use an address asked for earlier; it may have expired by a later one. */
  async urlFor(sha256: string, tryNumber: number, known?: BlobUrls): Promise<string> {
    const url =
      (tryNumber === 1 ? known?.get(sha256) : undefined) ??
      (await this.blobUrls([sha256])).get(sha256)
    if (!url) throw new Error(`the content source has no address for ${sha256}`)
    return url
  }

  retry<T>(
    label: string,
    signal: AbortSignal,
    attempt: (tryNumber: number) => Promise<T>,
  ): Promise<T> {
    return retryDownload(label, signal, this.options.retryBaseMs ?? 2000, attempt)
  }

  /**
   * Counts how far a running download has come, up to a limit. One that has to begin again counts
   * no more until it gets further.
   */
  countInFlight(limit: number) {
    let counted = 0
    return {
      reach: (length: number) => {
        const more = Math.max(0, Math.min(length, limit) - counted)
        counted += more
        this.bytesInFlight += more
      },
      takeBack: () => {
        this.bytesInFlight -= counted
        counted = 0
      },
    }
  }
}

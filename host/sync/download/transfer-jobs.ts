/** What the host and its transfer threads say to each other. */
import type { RangeGroup } from './range-groups'

export type ChunkPlace = { path: string; offset: number }

/** A chunk with the stretches of files that may hold it, best first. */
export type ChunkPlaces = { sha256: string; size: number; places: ChunkPlace[] }

export type CutFile = { offset: number; size: number; sha256: string; path: string }

/** What a thread can do, with the job's details and its answer. */
export type Jobs = {
  hashFile: { details: { path: string }; answer: string }
  startJoining: { details: { joined: number; path: string }; answer: undefined }
  /** Answers how many chunks it added: up to the first that none of its places holds. */
  addChunks: {
    details: { joined: number; chunks: ChunkPlaces[]; verify: boolean }
    answer: number
  }
  finishJoining: { details: { joined: number }; answer: string }
  /** Streams a blob of at most `size` bytes into a file, or answers the status of a refusal. */
  download: {
    details: { url: string; path: string; sha256: string; size: number }
    answer: { digest: string } | { status: number }
  }
  /**
   * Fetches ranges of a blob and writes each chunk to its path, telling of it at once. Answers why
   * the blob refuses, if it does.
   */
  downloadRanges: {
    details: { url: string; group: RangeGroup; paths: string[] }
    answer: { refusal?: string }
  }
  /** Writes files out of a bundle and answers which of them hashed right. */
  cut: { details: { bundle: string; files: CutFile[] }; answer: boolean[] }
}

export type JobMessage = { id: number } & (
  | { [K in keyof Jobs]: { job: K; details: Jobs[K]['details'] } }[keyof Jobs]
  | { abort: true }
)

export type ThreadMessage = {
  id: number
  answer?: unknown
  /** How much of its blob a download has on disk. */
  length?: number
  /** The place in its group of a chunk that has been written. */
  written?: number
  error?: {
    message: string
    code?: string
    transport: boolean
    cause?: { message: string; code?: string; name: string }
  }
}

/** What became of uploads: in words, and as a list that My Assets shows while the page lives. */
import type { UploadOutcome } from '../../server/types/assets'
import { failureText } from '../frame/failure-text'
import { createValueStore, useStoreValue } from '../frame/value-store'
import { AssetConvertError } from './convert/asset-convert-error'

export type AssetInboxProgressItem = {
  /** The file in the inbox. */
  name: string
  step: string
  /** 0 to 1, of the whole job. */
  fraction: number
}

type AssetUploadOutcome = {
  /** Whose library it went to. */
  userId: string
  file: string
  asset: string
  text: string
}

const recentLimit = 5

const inboxProgress = createValueStore<AssetInboxProgressItem[]>([])
const recentUploads = createValueStore<AssetUploadOutcome[]>([])

export const setAssetInboxProgress = inboxProgress.set
export const useAssetInboxProgress = () => useStoreValue(inboxProgress)
export const useRecentAssetUploads = () => useStoreValue(recentUploads)

/**
 * Outcomes are matched by file alone: a file that is sent again moves to the front with its new
 * text and isn't listed twice. A sixth file pushes out the oldest.
 */
export function recordAssetUpload(outcome: AssetUploadOutcome): void {
  const others = recentUploads.get().filter(({ file }) => file !== outcome.file)
  recentUploads.set([outcome, ...others].slice(0, recentLimit))
}

export function uploadOutcomeText(outcome: UploadOutcome, version = 1): string {
  if (outcome === 'unchanged') return 'Already up to date'
  if (outcome === 'existing') return 'Already in your library'
  return `Uploaded as version ${version}`
}

/**
 * Goes from the most exact source to the vaguest: the reasons of a failed conversion, then a list
 * in `details`, then a single text.
 */
export function uploadErrorReasons(error: unknown): string[] {
  if (error instanceof AssetConvertError) return error.reasons
  // Anything can be thrown, even undefined, which couldn't be destructured without the empty
  // object. `details` may be null as well, hence the optional chaining below.
  const { details, message } = (error ?? {}) as {
    details?: { reasons?: unknown } | null
    message?: string
  }
  if (Array.isArray(details?.reasons)) return details.reasons.map(String)
  return [failureText(error, message || 'Something went wrong.')]
}

import { errorCode } from '../../files/error-code'
import { TransportFailure } from '../../network/http-request'

/** An HTTP answer outside 200–299. */
export class HttpStatusError extends Error {
  override name = 'HttpStatusError'
  constructor(
    message: string,
    readonly status: number,
    /** The same request may succeed later. */
    readonly transient: boolean,
  ) {
    super(message)
  }
}

export const isTransientServerStatus = (status: number) =>
  status === 408 || status === 429 || status >= 500

/** A feed behind a distribution network answers 403 and 404 while a new version spreads. */
export const isTransientFeedStatus = (status: number) =>
  status === 403 || status === 404 || isTransientServerStatus(status)

const requestTries = 5
const downloadTries = 4
/** Trying again cannot help: the disk is full or read-only, or the target is not ours to write. */
const hopelessCodes = new Set(['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM', 'ELOCKED'])
export const isHopeless = (error: unknown) => hopelessCodes.has(errorCode(error) ?? '')

/** Runs a small request up to five times, waiting 1, 2, 4 and 8 seconds in between. */
export async function requestWithRetry<T>(
  label: string,
  url: string,
  operation: () => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    signal?.throwIfAborted()
    try {
      return await operation()
    } catch (error) {
      const broken = error instanceof TransportFailure
      const text = broken ? describeNetworkError(error, url) : messageOf(error)
      const retryable = broken || (error instanceof HttpStatusError && error.transient)
      if (signal?.aborted) throw error
      if (!retryable || attempt === requestTries) {
        if (broken) throw new Error(`${label}: ${text}`, { cause: error })
        throw error instanceof Error ? error : new Error(text)
      }
      const seconds = 2 ** (attempt - 1)
      console.warn(
        `[sync] ${label} failed (try ${attempt}/${requestTries}), retrying in ${seconds}s: ${text}`,
      )
      await abortableDelay(seconds * 1000, signal)
    }
  }
}

/**
 * Runs a download up to four times with doubling waits. The attempt receives its number, so that
 * a later one can ask for a fresh address.
 */
export async function retryDownload<T>(
  label: string,
  signal: AbortSignal,
  baseMs: number,
  attempt: (tryNumber: number) => Promise<T>,
): Promise<T> {
  for (let tryNumber = 1; ; tryNumber++) {
    try {
      return await attempt(tryNumber)
    } catch (error) {
      if (signal.aborted || isHopeless(error)) throw error
      if (tryNumber === downloadTries) {
        const message = `${label} failed after ${downloadTries} tries: ${messageOf(error)}`
        throw new Error(message, { cause: error })
      }
      const wait = baseMs * 2 ** (tryNumber - 1)
      console.warn(
        `[sync] ${label} failed (try ${tryNumber}/${downloadTries}), retrying in ${wait / 1000}s:`,
        error,
      )
      await abortableDelay(wait, signal)
      if (signal.aborted) throw error
    }
  }
}

/** Ends after the time or at once when the signal fires; never fails. */
function abortableDelay(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    if (signal?.aborted) return resolve()
    const end = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal?.addEventListener('abort', end)
  })
}

function describeNetworkError(error: unknown, url: string): string {
  let text = messageOf(error)
  const cause = error instanceof Error ? error.cause : undefined
  if (cause && typeof cause === 'object') {
    const { code, name, message } = cause as NodeJS.ErrnoException
    text += ` (${[code || name, message].filter(Boolean).join(': ')})`
  }
  const host = URL.canParse(url) ? new URL(url).host : ''
  return host ? `${text} [${host}]` : text
}

export function wrapNetworkError(error: unknown, url: string): unknown {
  return error instanceof TransportFailure
    ? new Error(describeNetworkError(error, url), { cause: error })
    : error
}

function messageOf(error: unknown) {
  return error instanceof Error ? error.message : String(error)
}

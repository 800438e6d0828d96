import { serverUnreachable } from '../../bridge/server-unreachable'
import { showToast } from '../kit/toast'

/** Each browser has its own words for a request that got no answer. */
const unanswered = /^(failed to fetch|fetch failed|network ?error|load failed)/i

/** What a failed call said about itself, or the caller's own sentence. */
export function failureText(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  if (error instanceof TypeError && unanswered.test(error.message)) return serverUnreachable
  return error.message || fallback
}

/** Tells the player of a failure. That the server is away is said once, however many calls fail. */
export function showFailure(error: unknown, fallback: string): void {
  const text = failureText(error, fallback)
  if (text === serverUnreachable) showToast(text, 'error', { onlyOnce: true })
  else showToast(text)
}

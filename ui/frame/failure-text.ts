import {
  loginRefusedCode,
  serverUnreachable,
  unreachableCode,
} from '../../bridge/server-unreachable'
import { showToast } from '../kit/toast'
import { expiredLogin, isLoginRefused, loginExpiredText } from './password-needed'

/** Each browser has its own words for a request that got no answer. */
const unanswered = /^(failed to fetch|fetch failed|network ?error|load failed)/i

/** Whether a call failed because there was no answer, also where the host had sent it. */
export const isUnreachable = (error: unknown): boolean =>
  error instanceof Error &&
  ((error as { code?: unknown }).code === unreachableCode ||
    (error instanceof TypeError && unanswered.test(error.message)))

/** What a failed call said about itself, or the caller's own sentence. */
export function failureText(error: unknown, fallback: string): string {
  if (isUnreachable(error)) return serverUnreachable
  if ((error as { code?: unknown } | null)?.code === loginRefusedCode) return loginExpiredText
  return (error instanceof Error && error.message) || fallback
}

const reminderMs = 60_000
let saidUnreachable = Number.NEGATIVE_INFINITY

/** Tells the player of a failure. That the server is away is said once, however many calls fail. */
export function showFailure(
  error: unknown,
  fallback: string,
  {
    /** Nobody asked for the call, and may have just been told. */
    background = false,
    /** One of several calls that fail together for the same reason. */
    onlyOnce = false,
  } = {},
): void {
  const isRefused = isLoginRefused(error)
  // The player is asked for the password instead.
  if (isRefused && expiredLogin.get() === 'asking') return
  const text = failureText(error, fallback)
  if (text !== serverUnreachable) {
    showToast(text, 'error', { onlyOnce: onlyOnce || isRefused })
    return
  }
  if (background && Date.now() - saidUnreachable < reminderMs) return
  saidUnreachable = Date.now()
  showToast(text, 'error', { onlyOnce: true })
}

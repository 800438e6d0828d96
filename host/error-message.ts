import { serverUnreachable } from '../bridge/server-unreachable'
import { explainFileFailure } from './files/folder-failure'
import { TransportFailure } from './network/http-request'

/** What a person is told of a failure. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  return isUnanswered(error) ? serverUnreachable : (explainFileFailure(error) ?? error.message)
}

/** Whether a request without a complete answer is behind the failure. */
export function isUnanswered(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  const fromFetch = error instanceof TypeError && /^(fetch failed|terminated)$/.test(error.message)
  return fromFetch || error instanceof TransportFailure || isUnanswered(error.cause)
}

/** Whether the server no longer takes the login that a request came with. */
export const isLoginRefused = (error: unknown): boolean =>
  error instanceof Error &&
  ((error as { status?: unknown }).status === 401 || isLoginRefused(error.cause))

import type { ApiAuth } from '../../../bridge/types/sync'
import type { RecookCandidate, RecookOutcome } from '../../../bridge/types/ue5'
import { errorMessage, isLoginRefused } from '../../error-message'
import type { HostContext } from '../../host-context'
import type { TargetEngine } from './editor-projects'

/** One course's turn in a re-cook run. */
export interface Rebuild {
  host: HostContext
  auth: ApiAuth
  target: TargetEngine
  candidate: RecookCandidate
  /** What the run reads and writes, for others to leave alone. */
  files: string[]
  signal: AbortSignal
  /** A line for the page's log. */
  report(line: string): void
}

/**
 * The outcome of a course that a step failed for; a stop has no reason of its own. An expired login
 * ends the whole run instead: the next courses would only be refused after hours of work, too.
 */
export function failedOutcome(
  { candidate: { courseId, courseTitle }, signal }: Pick<Rebuild, 'candidate' | 'signal'>,
  error: unknown,
): RecookOutcome {
  if (isLoginRefused(error) && !signal.aborted) throw error
  const words = signal.aborted ? 'cancelled' : errorMessage(error)
  return { courseId, courseTitle, ok: false, error: words }
}

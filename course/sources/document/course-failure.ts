import { SourceEditError } from './apply-source-edits'
import { PreparedSourcesError } from './prepared-sources-error'

/** Why a course can't be drawn. The page has the words for each. */
export type CourseFailure = 'made-by-newer-version' | 'damaged-course' | 'edit-does-not-fit'

/** How a worker answers for what went wrong. The text is for logs, and for failures without a code. */
export type FailedReply = { error: string; code?: CourseFailure }

/** Thrown where the reply of a worker arrives. */
export class CourseFailureError extends Error {
  override name = 'CourseFailureError'

  constructor(readonly reply: FailedReply) {
    super(reply.error)
  }
}

export function failedReply(error: unknown): FailedReply {
  if (error instanceof CourseFailureError) return error.reply
  const message = (error instanceof Error && error.message) || String(error)
  // The builders trust what they read, and trip over values that no course should have.
  if (error instanceof TypeError || error instanceof RangeError) {
    return { error: `Prepared sources: unexpected_value (${message})`, code: 'damaged-course' }
  }
  const code = codeOf(error)
  return { error: message, ...(code && { code }) }
}

function codeOf(error: unknown): CourseFailure | undefined {
  if (error instanceof SourceEditError) return 'edit-does-not-fit'
  if (!(error instanceof PreparedSourcesError)) return undefined
  return error.code === 'unknown_version' ? 'made-by-newer-version' : 'damaged-course'
}

/** What the page finds words for: the code, or else what the failure said. */
export function failureReason(error: unknown): string {
  const reply = failedReply(error)
  return reply.code ?? reply.error
}

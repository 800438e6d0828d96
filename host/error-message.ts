/** What a person is told of a failure. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // These words alone say nothing: what happened stands in their cause.
  const isVague = error.message === 'fetch failed' || error.message === 'terminated'
  const cause = isVague ? error.cause : undefined
  if (!(cause instanceof Error)) return error.message
  const reason = cause.message || (cause as NodeJS.ErrnoException).code
  return reason ? `${error.message}: ${reason}` : error.message
}

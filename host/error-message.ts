/** What a person is told of a failure. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // "fetch failed" alone says nothing: what happened stands in its cause.
  const cause = error.message === 'fetch failed' ? error.cause : undefined
  if (!(cause instanceof Error)) return error.message
  const reason = cause.message || (cause as NodeJS.ErrnoException).code
  return reason ? `${error.message}: ${reason}` : error.message
}

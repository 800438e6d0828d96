/** What a failed call said about itself, or the caller's own sentence. */
export const failureText = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback

/**
 * Why a course can't be drawn. Failures travel from workers as text, "Prepared sources: …" or
 * "Source edit: …" with a code, and are told apart again where they are shown.
 */
export type CourseFailure = 'made-by-newer-version' | 'damaged-course' | 'edit-does-not-fit'

const startsOfMessages: readonly (readonly [string, CourseFailure])[] = [
  ['Prepared sources: unknown_version', 'made-by-newer-version'],
  ['Prepared sources: ', 'damaged-course'],
  ['Source edit: ', 'edit-does-not-fit'],
]

export const courseFailureOf = (message: string): CourseFailure | undefined =>
  startsOfMessages.find(([start]) => message.startsWith(start))?.[1]

export function courseFailureMessage(error: unknown): string {
  const message = (error instanceof Error && error.message) || String(error)
  // The builders trust what they read, and trip over values that no course should have.
  const hasTripped = error instanceof TypeError || error instanceof RangeError
  return hasTripped ? `Prepared sources: unexpected_value (${message})` : message
}

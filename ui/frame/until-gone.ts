import { ApiError } from './api/request'

/** A browser repeats a request whose connection broke, and the first may have done it all. */
export async function untilGone(deletion: Promise<unknown>): Promise<void> {
  try {
    await deletion
  } catch (error) {
    if (!(error instanceof ApiError && error.status === 404)) throw error
  }
}

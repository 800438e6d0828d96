/** What a player undoes of the course, or gives up. */
import type { Gesture } from '../gesture'

export const historyGestures: Record<string, Gesture> = {
  'put a version back': ({ putBackLatest }) => putBackLatest(),
  'submit new surroundings': ({ submitSurroundings }, pick) =>
    submitSurroundings(pick([2600, 2800])),
  'discard the draft': ({ discard }) => discard(),
}

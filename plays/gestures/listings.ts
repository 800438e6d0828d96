/** What a player makes of the directory's listings. */
import { newHoleRef } from '../../course/draft/changes/card-draft-keys'
import type { Gesture } from '../gesture'
import { playedCourse, twin } from '../played-course'

export const listingGestures: Record<string, Gesture> = {
  'merge listings': ({ studio }) => {
    const { courseId } = studio
    const { merge, setMerge } = studio.draft()
    const isThere = studio.isUpToDate() && studio.course().hasTwin
    if (!isThere || courseId !== playedCourse.id) return
    const listings = { courseIds: [courseId, twin.id], survivorId: courseId }
    const keeps = { nameFrom: courseId, cardFrom: courseId }
    setMerge(merge ? null : { op: 'mergeListings', ...listings, ...keeps })
    return { key: 'the listings', facts: { hasTwin: merge !== null } }
  },
  'add a course': ({ addCourse }, pick) =>
    addCourse([
      { table: 'courses', rowId: 'new', field: 'name', value: pick(['Far Links', 'Old Quarry']) },
      {
        table: 'courses',
        rowId: 'new',
        field: 'designer',
        value: pick(['A. Maker', 'B. Builder']),
      },
      { table: 'holes', rowId: newHoleRef(pick([1, 9])), field: 'par', value: pick([3, 5]) },
    ]),
}

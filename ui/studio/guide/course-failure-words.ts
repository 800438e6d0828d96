import type { CourseFailure } from '../../../course/sources/document/course-failure'

/** Each follows a colon and has no full stop. */
const words: Record<CourseFailure, string> = {
  'made-by-newer-version':
    'a newer version of the launcher has saved this course, so update yours to open it',
  'damaged-course': "part of the course's stored map is damaged",
  'edit-does-not-fit': "an edit no longer fits the course's sources",
}

const isCourseFailure = (reason: string): reason is CourseFailure => Object.hasOwn(words, reason)

/** A reason in the player's words. One without a code is a sentence already, such as the server's. */
export const courseFailureWords = (reason: string): string =>
  isCourseFailure(reason) ? words[reason] : reason.replace(/\.$/, '')

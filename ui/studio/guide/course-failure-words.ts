import {
  type CourseFailure,
  courseFailureOf,
} from '../../../course/sources/document/course-failure'

/** Each follows a colon and has no full stop. */
const words: Record<CourseFailure, string> = {
  'made-by-newer-version':
    'a newer version of the launcher has saved this course, so update yours to open it',
  'damaged-course': "part of the course's stored map is damaged",
  'edit-does-not-fit': "an edit no longer fits the course's sources",
}

/** What the course model says of a failure, in the player's words; other texts stay. */
export function courseFailureWords(message: string): string {
  const failure = courseFailureOf(message)
  return failure ? words[failure] : message.replace(/\.$/, '')
}

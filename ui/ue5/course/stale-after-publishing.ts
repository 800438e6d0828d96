import type { QueryKey } from '@tanstack/react-query'
import { courseKey, directoryQueryKeys } from '../../courses/course-queries'
import { ue5Keys } from '../ue5-queries'

/** Whatever shows which builds can be played: a course's own pages, and every list of courses. */
export const staleAfterPublishing: readonly QueryKey[] = [
  ue5Keys.publishedVersions,
  ['courses'],
  directoryQueryKeys.all,
  courseKey('directory-user-courses'),
]

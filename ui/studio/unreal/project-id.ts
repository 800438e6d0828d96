import type { EditableCard } from '../../../server/types/directory-course'

/** The course as a build that its player published from the editor project. */
export const projectIdOf = (card: EditableCard | undefined) =>
  (card?.course.userBuilt ?? card?.userBuilt)?.projectId

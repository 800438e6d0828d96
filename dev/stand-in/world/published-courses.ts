/** The courses that players of this world have built and published. */
import { daysAgo } from './calendar'
import type { Course } from './course/course'
import type { Row } from './row'

export type PublishedCourse = Row & {
  title: string
  ownerId: string
  directoryCourseId: string
  favouritedBy: string[]
  versions: CourseVersion[]
  /** The plugin of the editor project that holds the course. */
  ue5Import?: object
}

export type CourseVersion = Row & {
  versionLabel: string
  isActive: boolean
  engineVersion?: string
  platforms: { platform: string; fileName: string; fileSizeBytes?: number }[]
  hasSourceArchive: boolean
  /** Uploaded packages by platform; the seeded versions have none. */
  packageKeys?: Record<string, string>
  sourceKey?: string
}

const winterCourseId = '9d41f0aa-2c5e-4000-8000-000000000002'

/** A course that stands only as its player built it, and one not let out of the workshop yet. */
export function seedPublishedCourses(courses: Course[]): PublishedCourse[] {
  const project = courses.find(({ projectId }) => projectId)!
  return [
    publishedCourse(project.projectId!, project.name, 'player-1', project, true),
    publishedCourse(winterCourseId, 'Great Heath in Winter', 'player-2', courses[0]!, false),
  ]
}

function publishedCourse(
  id: string,
  title: string,
  ownerId: string,
  course: Course,
  isOut: boolean,
): PublishedCourse {
  return {
    id,
    title,
    ownerId,
    directoryCourseId: course.id,
    favouritedBy: [],
    versions: [1, 2].map(number => ({
      id: `${id}-v${number}`,
      versionLabel: `1.${number}`,
      isActive: isOut && number === 2,
      engineVersion: '5.4',
      autoMigrated: false,
      platforms: [{ platform: 'Linux', fileName: 'course.zip', fileSizeBytes: 2048 }],
      fileName: 'course.zip',
      fileSizeBytes: 2048,
      createdAt: daysAgo(90 - number * 20),
      hasSourceArchive: false,
    })),
  }
}

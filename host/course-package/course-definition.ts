import { readZipDirectory, readZipEntry } from '../zip/read-zip'
import type { ZipEntry } from '../zip/zip-records'
import { decodeTextFile } from './decode-text-file'

/** What a cooked course says of itself. Fields of another type in the file are absent. */
export interface CourseDefinitionSummary {
  courseId?: string
  courseName?: string
  courseLocation?: string
  elevationFeet?: number
  teeBoxes?: unknown[]
  holes?: unknown[]
  engineVersion?: string
  /** The plugin it was cooked from. */
  pluginName?: string
}

export const courseDefinitionName = 'course_definition.json'

export function findCourseDefinition(entries: ZipEntry[]): ZipEntry | undefined {
  return entries.find(entry => entry.name.toLowerCase().endsWith(courseDefinitionName))
}

export async function readCourseDefinition(
  zipPath: string,
): Promise<CourseDefinitionSummary | null> {
  const entry = findCourseDefinition(await readZipDirectory(zipPath))
  if (!entry) return null
  try {
    const file = JSON.parse(decodeTextFile(await readZipEntry(zipPath, entry)))
    const course = file?.courseDefinition
    if (typeof course !== 'object' || course === null || Array.isArray(course)) return null
    const summary: CourseDefinitionSummary = {}
    for (const field of ['courseId', 'courseName', 'courseLocation'] as const) {
      if (typeof course[field] === 'string') summary[field] = course[field]
    }
    if (typeof course.elevationFeet === 'number') summary.elevationFeet = course.elevationFeet
    if (Array.isArray(course.teeBoxes)) summary.teeBoxes = course.teeBoxes
    if (Array.isArray(course.holes)) summary.holes = course.holes
    if (typeof file.engineVersion === 'string') summary.engineVersion = file.engineVersion
    // Older exports name it beside the course.
    const pluginName = course.pluginName ?? file.pluginName
    if (typeof pluginName === 'string') summary.pluginName = pluginName
    return summary
  } catch {
    return null
  }
}

/** What to tell a player who meant the `expected` course, if a package is of another one. */
export const otherCourseText = (courseId: string, expected: string | undefined) =>
  expected && expected.toLowerCase() !== courseId.toLowerCase()
    ? 'This package was built for a different course.'
    : undefined

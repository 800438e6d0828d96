/** How far each course has taken in the latest OpenStreetMap changes. */
import type { OsmFreshness } from '../../../server/types/directory'
import type { Course } from '../world/course/course'

const stages = ['detected', 'updating_course', 'rebuilding']

/** Changes to Harbour View are on their way, one stage further at each look. */
export function osmFreshness(course: Course): OsmFreshness {
  const now = Date.now()
  const ago = (minutes: number) => new Date(now - minutes * 60_000).toISOString()
  const stage = course.name === 'Harbour View' ? stages[course.osmLooks++] : undefined
  if (stage)
    return { pending: { changesetIds: [90211, 90214, 90230, 90231], stage, since: ago(7) } }
  // The server looks every quarter of an hour.
  const pulledIn = course.history.find(({ source }) => source === 'osm')
  return {
    currentTo: ago((now / 60_000) % 15),
    lastChangeAt: pulledIn?.publishedAt as string | undefined,
  }
}

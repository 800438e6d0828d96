import { VersionHistoryPanel } from '../../draft/history/version-history-panel'
import type { CoursePick } from '../directory/course-pick'

/** What became of the place's course; each nine has a history of its own. */
export function PlaceHistories({ place: { directoryId, eighteen } }: { place: CoursePick }) {
  if (!eighteen) return directoryId && <VersionHistoryPanel courseId={directoryId} />
  const { front, back } = eighteen
  return [front, back].map(({ courseId, name }) => (
    <VersionHistoryPanel key={courseId} courseId={courseId} heading={`${name}: version history`} />
  ))
}

/** What the tables of a course's history and the slots of its map are called on the Play page. */
import type { CourseVersion } from '../../../server/types/course-history'

const historyTableLabels: ReadonlyMap<string, string> = new Map([
  ['courses', 'Course'],
  ['directory.courses', 'Course'],
  ['clubs', 'Club'],
  ['directory.clubs', 'Club'],
  ['holes', 'Hole'],
  ['tees', 'Tee'],
  ['hole_tees', 'Yardage'],
  ['osm.corrections', 'Map feature'],
  ['osm.golf_features', 'Map feature'],
  ['directory.features', 'Map feature'],
  ['osm.golf_courses', 'Course outline'],
  ['osm.golf_holes', 'Hole routing'],
  ['directory.hole_elements', 'Hole layout'],
  ['directory.feature_fields', 'Feature field'],
  ['history.revert', 'Reverted change'],
  ['course.instances', 'Scenery'],
  ['course.shape_settings', 'Feature settings'],
  ['card_choices', 'Scorecard kept'],
  ['directory.nines', "The club's nines"],
])

const osmSlotLabels: ReadonlyMap<string, string> = new Map([
  ['osmGolf.tees', 'Tee'],
  ['osmGolf.teePads', 'Tee'],
  ['osmGolf.greens', 'Green'],
  ['osmGolf.fairways', 'Fairway'],
  ['osmGolf.bunkers', 'Bunker'],
  ['osmGolf.roughs', 'Rough'],
  ['osmGolf.fringes', 'Fringe'],
  ['osmGolf.paths', 'Path'],
  ['osmGolf.pathLines', 'Path'],
  ['osmGolf.hazards', 'Hazard'],
  ['osmGolf.holes', 'Hole'],
  ['osmGolf.pins', 'Pin'],
  ['osmGolf.courseBoundary', 'Course boundary'],
  ['osmCtx.houseRings', 'Building'],
  ['osmCtx.roadLines', 'Road'],
  ['osmCtx.waterRings', 'Water'],
  ['osmCtx.waterwayLines', 'Stream'],
  ['osmCtx.landcoverRings', 'Land cover'],
  ['osmCtx.osmForestRings', 'Woods'],
  ['osmCtx.osmTreePoints', 'Tree'],
  ['geometry', 'Shape'],
])

export const historyTableLabel = (table: string) => historyTableLabels.get(table) ?? 'Course change'

export const osmSlotLabel = (slot: string) =>
  osmSlotLabels.get(slot) ?? (slot.startsWith('osmGolf.islands') ? 'Island' : 'Map feature')

export const publishedText = (at: string) =>
  new Date(at).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/** A version may have been made from another of the club's courses. */
export const versionTitle = ({ version, otherCourse }: CourseVersion) =>
  `Version ${version}${otherCourse ? ` of ${otherCourse.name || 'another course'}` : ''}`

/** Such as of the course's first map. */
export const noChangesText = 'No changes are recorded for this version.'

export function historyAuthorText({ source, author }: CourseVersion): string {
  if (source === 'osm') return 'OpenStreetMap'
  return source === 'seed' ? "The course's first map" : author
}

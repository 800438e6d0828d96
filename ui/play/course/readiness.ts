/** Whether a course can be built and played, why not, and what to know beforehand. */
import type { CanvasPlan } from '../../../course/catalogs/canvas-plan'
import type { CourseGeometry, ElevationSourceGroup } from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import type { NearbyCourse } from '../../../server/types/osm'
import { noElevationText } from '../../terrain/generation/elevation-source-text'
import type { CoursePick } from '../directory/course-pick'
import { holeNumbering } from './course-mapping'

export type CourseFacts = {
  place: Pick<CoursePick, 'directoryId' | 'lat'>
  plan: CanvasPlan | null
  record: DirectoryCourse | null
  geometry: CourseGeometry | null
  identity: NearbyCourse | null
  elevation: ElevationSourceGroup | null
  /** Its terrain is being built on this machine. */
  isBuilding: boolean
  /** The terrain tools are not installed yet. */
  needsTools: boolean
}

export type Readiness = { blockers: string[]; notes: string[] }

export function courseReadiness(facts: CourseFacts): Readiness {
  const { place, plan, record, geometry } = facts
  const blockers: string[] = []
  const notes: string[] = []
  if (!place.directoryId) blockers.push('This place is not a course in the directory.')
  if (!plan) {
    blockers.push(
      place.lat === null
        ? 'This course has no location on file yet. Edit it in Greenloft and place its footprint, then it can be played.'
        : 'The course area could not be sized.',
    )
  }
  if (record?.partialCard) notes.push(partialCardText(record.partialCard))
  notes.push(...mappingNotes(facts))

  const buildable = record?.buildable ?? geometry?.buildable
  if (buildable?.ok === false) {
    const reason = buildable.reason ? ` — ${buildable.reason}` : ''
    blockers.push(`Not enough of this course is mapped to build it${reason}.`)
  }
  if (record && record.holes.length === 0) {
    blockers.push('The directory has no holes for this course, so there is nothing to build.')
  } else if (record && !record.holes.some(hasYardage)) {
    blockers.push(
      'The directory has no tee yardages for this course, so there is nowhere to tee off.',
    )
  }
  const terrain = terrainText(facts)
  if (terrain) (terrain.isBlocker ? blockers : notes).push(terrain.text)
  return { blockers, notes }
}

const hasYardage = ({ yardages }: DirectoryCourse['holes'][number]) =>
  yardages.some(({ yardage }) => (yardage ?? 0) > 0)

const partialCardText = ({ holes, atLeast }: { holes: number; atLeast: number }) =>
  holes === 1
    ? `Only 1 of at least ${atLeast} holes is known for this course, so Play builds just that hole.`
    : `Only ${holes} of at least ${atLeast} holes are known for this course, so Play builds just those.`

const unrouted = 'No hole routings are mapped, so the holes are laid out from the course shape.'

function mappingNotes({ place, geometry, identity }: CourseFacts): string[] {
  if (!place.directoryId) {
    if (identity) return identity.holesMapped > 0 ? [] : [unrouted]
    return [
      'OpenStreetMap has no course polygon here, so the surfaces come from the imagery model.',
    ]
  }
  if (!geometry) return []
  if (geometry.features.length === 0) {
    return [
      "Nothing is mapped on this course's footprint, so its surfaces come from the imagery model.",
    ]
  }
  const { numbered, mappedTwice } = holeNumbering(geometry.features)
  if (numbered === 0) return [unrouted]
  if (mappedTwice.length === 0) return []
  const holes =
    mappedTwice.length === 1
      ? `Hole number ${mappedTwice[0]} is`
      : `Hole numbers ${mappedTwice.join(', ')} are`
  return [
    `${holes} mapped twice on this course's footprint, so it takes in another course too. Fit its footprint to its own holes in Greenloft.`,
  ]
}

function terrainText({ record, elevation, isBuilding, needsTools }: CourseFacts) {
  const { footprint } = record ?? {}
  if (!footprint || footprint.terrainBuilt) return null
  if (!elevation) {
    if (footprint.terrainPlayable) return null
    return { isBlocker: true, text: noElevationText }
  }
  const why = footprint.terrainPlayable
    ? 'Better elevation data has turned up for this course'
    : 'Its terrain has not been built yet'
  const text = `${why}, so Play builds it on this machine first (a few minutes) and shares it with every player.`
  const tools = needsTools
    ? ' That first build also installs the terrain tools — a one-time download of a few GB.'
    : ''
  const work = isBuilding ? ' That build is under way.' : ''
  return { isBlocker: false, text: text + tools + work }
}

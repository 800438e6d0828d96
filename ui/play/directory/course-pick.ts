/** What a row of the directory hands on when it is picked. */
import type {
  ClubCourseListing,
  DirectoryHit,
  ListedVersion,
} from '../../../server/types/directory'
import type { LatLon } from '../../../server/types/place'
import { courseDisplayName, nineChoice, placeLine } from '../../courses/listing-texts'
import { feetOf } from '../../frame/altitude-text'

export type NineChoice = { courseId: string; name: string }

export type CoursePick = {
  /** A player's build chosen in the listing. */
  versionId?: string
  name: string
  location: string
  lat: number | null
  lon: number | null
  placeId: string | null
  directoryId: string | null
  /** Two nines played as one course. */
  eighteen?: { front: NineChoice; back: NineChoice }
  elevationFeet: number | null
  favourited: boolean
  osm?: NonNullable<DirectoryHit['osm']> & { name: string; center: LatLon }
  /** A club whose nines are still to be chosen from. */
  club?: NineChoice & { nine?: NineChoice }
}

export function pickOf(
  hit: DirectoryHit,
  { version, nine }: { version?: ListedVersion; nine?: ClubCourseListing } = {},
): CoursePick {
  const { lat, lon, osm, altitudeM } = hit
  const name = courseDisplayName(hit)
  const front = version?.courseId
  const back = version?.backCourseId
  return {
    ...(version && { versionId: version.id }),
    name,
    location: placeLine(hit),
    lat,
    lon,
    placeId: null,
    directoryId: front || hit.id,
    ...(front &&
      back && { eighteen: { front: nineChoice(hit, front), back: nineChoice(hit, back) } }),
    elevationFeet: feetOf(altitudeM),
    favourited: !!hit.favourited,
    ...(osm &&
      lat !== null &&
      lon !== null && { osm: { ...osm, name: hit.osmName || hit.name, center: { lat, lon } } }),
    ...(hit.nines?.length &&
      !version && {
        club: {
          courseId: hit.id,
          name,
          ...(nine && { nine: { courseId: nine.id, name: nine.name } }),
        },
      }),
  }
}

/** A club's course or nine as a listing of its own. */
export function clubCourseHit(club: DirectoryHit, course: ClubCourseListing): DirectoryHit {
  const { partialCard: _, ...shared } = club
  return {
    ...shared,
    id: course.id,
    name: course.name,
    holeCount: course.holeCount,
    parTotal: course.parTotal,
    playableHoles: course.playableHoles,
    physicalHoles: course.physicalHoles,
    osm: null,
    nines: null,
    courses: null,
    versions: club.versions?.filter(({ courseId }) => courseId === course.id),
    terrainCached: course.terrainCached ?? club.terrainCached,
    terrainAvailable: course.terrainAvailable ?? club.terrainAvailable,
    buildable: course.buildable ?? club.buildable,
    notPlayableReason: course.notPlayableReason ?? null,
  }
}

type Facility = NonNullable<DirectoryHit['facilities']>[number]

export const facilityHit = (club: DirectoryHit, facility: Facility): DirectoryHit => ({
  ...club,
  id: facility.id,
  name: facility.name,
  versions: facility.versions,
  isPracticeFacility: true,
  // It is played by itself, whatever else the club has.
  nines: null,
  courses: null,
})

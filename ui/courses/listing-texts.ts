/** How listings of the directory, their clubs and their nines are told in a line. */
import { countNoun } from '../../course/basics/word-forms'
import type {
  DirectoryHit,
  DirectorySearchReply,
  ListedVersion,
} from '../../server/types/directory'
import type { ClubMergePreview, MergePreview } from '../../server/types/directory-merges'
import { altitudeText } from '../frame/altitude-text'

export const directoryPageSize = 20
/** How long what the directory said stays fresh. */
export const directoryStaleMs = 300_000
/**
 * Ten listings take the letters A to J from `mergeLetter`.
 */
export const maxMergeListings = 10

export const directoryFilterFields = [
  { key: 'country', label: 'Country', placeholder: 'Canada' },
  { key: 'state', label: 'State / province', placeholder: 'AB or Alberta' },
  { key: 'city', label: 'City', placeholder: 'Calgary' },
  { key: 'designer', label: 'Architect', placeholder: 'MacKenzie' },
] as const

export const holeCountOptions = [
  { value: '', label: 'Any' },
  { value: '9', label: '9 holes' },
  { value: '18', label: '18 holes' },
]

/**
 * Drops anything falsy, which includes 0 and empty text. A caller that wants to tell of zero must
 * pass words for it, as the merge summaries do with "no holes".
 */
export const joinParts = (parts: readonly (string | number | null | undefined | false)[]) =>
  parts.filter(Boolean).join(' · ')

type Named = Pick<DirectoryHit, 'clubName' | 'name' | 'osmName' | 'userBuilt'>

/**
 * Case is ignored, so "Alden" and "ALDEN" count as one name.
 */
const differ = (a: string, b: string) => a.toLowerCase() !== b.toLowerCase()

export function courseDisplayName({ clubName, name, osmName, userBuilt }: Named): string {
  const club = clubName?.trim() ?? ''
  const course = name?.trim() ?? ''
  // Comes before the club is considered, so a player's course is told without it. A build with a
  // blank name goes on to the rules below.
  if (userBuilt && course) return course
  if (club && course && differ(club, course)) return `${club} — ${course}`
  // Reached when one name is missing or both are the same, in which case the course's spelling
  // wins: club "Alden" and course "ALDEN" give "ALDEN". Names of blanks were trimmed to nothing
  // above and are passed over.
  return course || club || osmName?.trim() || 'Unnamed course'
}

type Placed = Pick<DirectoryHit, 'city' | 'state' | 'country' | 'address'>

/**
 * The address stands in when city, state and country are all missing. With no address either, the
 * result is empty and `joinParts` leaves it out.
 */
export const placeLine = ({ city, state, country, address }: Placed) =>
  [city, state, country].filter(Boolean).join(', ') || address || ''

type HoleCounts = Pick<DirectoryHit, 'holeCount' | 'parTotal'>

/**
 * Only null leaves out the holes, so a count of 0 is still told; a par of 0 is dropped along with
 * null.
 */
export const holesAndParText = ({ holeCount, parTotal }: HoleCounts) =>
  joinParts([holeCount !== null && countNoun(holeCount, 'hole'), parTotal && `par ${parTotal}`])

/** A club whose courses or nines are listed under it. */
export const hasNines = ({ courses, nines }: Pick<DirectoryHit, 'courses' | 'nines'>) =>
  !!courses?.length || !!nines?.length

type Summarised = Placed &
  HoleCounts &
  Pick<DirectoryHit, 'courses' | 'nines' | 'altitudeM' | 'designer' | 'lat' | 'lon'>

/** `version` is a player's build, which counts before the listing. */
export function directoryClubSummary(
  hit: Summarised,
  version?: Pick<ListedVersion, 'holeCount' | 'ownerName'>,
): string {
  const { courses, nines, parTotal, designer, lat, lon } = hit
  // `||` rather than `??`: a version with 0 holes falls back on the listing's count.
  const holes = version?.holeCount || hit.holeCount
  // A version is one course, so the club's counts are not told for it even when the listing has
  // courses or nines.
  const isClub = !version && hasNines(hit)
  // Courses and nines exclude the hole count: a club with one course and two nines reads "1 course
  // · 2 nines", without its holes. Par, altitude and designer come from the listing, with or
  // without a version.
  return joinParts([
    placeLine(hit),
    isClub && courses?.length && countNoun(courses.length, 'course'),
    isClub && nines?.length && countNoun(nines.length, 'nine'),
    !isClub && holes && countNoun(holes, 'hole'),
    parTotal && `par ${parTotal}`,
    altitudeText(hit),
    designer,
    version?.ownerName && `built by ${version.ownerName}`,
    (lat === null || lon === null) && 'no location on file',
  ])
}

/** Of a course that a player built, the version that is the course itself. */
export const ownBuildVersion = ({
  userBuilt,
  id,
  versions,
}: Pick<DirectoryHit, 'userBuilt' | 'id' | 'versions'>): ListedVersion | undefined =>
  userBuilt
    ? versions?.find(({ courseId, backCourseId }) => courseId === id && !backCourseId)
    : undefined

/**
 * The id is handed back whether or not it is among the nines; an unknown or unnamed one is called
 * "Nine".
 */
export const nineChoice = ({ nines }: Pick<DirectoryHit, 'nines'>, courseId: string) => ({
  courseId,
  name: nines?.find(({ id }) => id === courseId)?.name || 'Nine',
})

type Listed = Pick<DirectoryHit, 'id' | 'clubId'>

/** Listings without a club have nothing to do with each other. */
export const isOfSameClub = (a: Listed, b: Listed) =>
  a.clubId === null ? a.id === b.id : a.clubId === b.clubId

/** Marks every listing of a club in a cached page of the directory. */
export const setClubFavourited =
  (listing: Listed, favourited: boolean) =>
  (page: DirectorySearchReply | undefined): DirectorySearchReply | undefined =>
    page && {
      ...page,
      items: page.items.map(hit => (isOfSameClub(hit, listing) ? { ...hit, favourited } : hit)),
    }

/**
 * Zero has words of its own, so this part is not dropped by `joinParts`.
 */
const playedText = (played: number) =>
  played > 0 ? `played on ${countNoun(played, 'time')}` : 'not played on'

type MergedListing = MergePreview['listings'][number]

/**
 * Holes, tees and rounds are told even at zero, since they help to choose between listings; club,
 * par and designer appear when known. One hole, one tee and one round give "1 hole · 1 tee ·
 * played on 1 time".
 */
export const courseMergeSummary = (
  { clubName, holes, par, tees, designer, played }: Omit<MergedListing, 'courseId' | 'name'>,
  showClub: boolean,
) =>
  joinParts([
    showClub && clubName && `at ${clubName}`,
    holes > 0 ? countNoun(holes, 'hole') : 'no holes',
    par && `par ${par}`,
    countNoun(tees, 'tee'),
    designer && `by ${designer}`,
    playedText(played),
  ])

/**
 * A listing without a card gives empty text, unlike the summaries around it, which have words for
 * what is missing.
 */
export const mergeCardSummary = ({ card }: Pick<MergedListing, 'card'>) =>
  card
    ? joinParts([
        countNoun(card.holes, 'hole'),
        card.par && `par ${card.par}`,
        countNoun(card.tees, 'tee'),
      ])
    : ''

type MergedClub = ClubMergePreview['listings'][number]

/**
 * Names the courses after their count, as in "2 courses: Red, Blue · not played on · 1 favourite".
 * Zero favourites go untold, while zero courses are put into words.
 */
export const clubMergeSummary = ({ courses, played, favourites }: MergedClub) =>
  joinParts([
    courses.length > 0
      ? `${countNoun(courses.length, 'course')}: ${courses.map(({ name }) => name).join(', ')}`
      : 'no courses',
    playedText(played),
    favourites > 0 && countNoun(favourites, 'favourite'),
  ])

export const clubAddressLine = ({ address, town }: Pick<MergedClub, 'address' | 'town'>) =>
  [address, town].filter(Boolean).join(', ') || 'no address'

/** A listing's letter is its place among those chosen; null when it is not. */
export function mergeLetter(ids: readonly string[], id: string): string | null {
  const place = ids.indexOf(id)
  // An absent id has to be caught first, as -1 would give the character before "A". Code 65 is
  // "A", so place 2 gives "C"; the letters end at place 25.
  return place < 0 ? null : String.fromCharCode(65 + place)
}

/** The course that the player has opened, and the club whose nines they choose from. */
import type { CoursePick, NineChoice } from '../directory/course-pick'

export type NinesChoice = { front: NineChoice; back: NineChoice | null }

export type Opened = {
  /** Absent while a club's nines are still to be chosen. */
  place: CoursePick | null
  club: (CoursePick & Required<Pick<CoursePick, 'club'>>) | null
}

export const ninePairName = ({ front, back }: NinesChoice) =>
  back ? `${front.name} / ${back.name}` : front.name

function placeOfNines(pick: NonNullable<Opened['club']>, choice: NinesChoice): CoursePick {
  const { club, eighteen: _, ...place } = pick
  const { front, back } = choice
  return {
    ...place,
    favourited: false,
    directoryId: front.courseId,
    ...(back && { eighteen: { front, back } }),
    name: `${club.name} — ${ninePairName(choice)}`,
  }
}

export function openPick(pick: CoursePick): Opened {
  const { club } = pick
  if (!club || pick.versionId) return { place: pick, club: null }
  const withClub = { ...pick, club }
  const place = club.nine ? placeOfNines(withClub, { front: club.nine, back: null }) : null
  return { place, club: withClub }
}

export const backOf = (place: CoursePick | null): string | null =>
  place?.eighteen?.back.courseId ?? null

export function chooseNines(opened: Opened, choice: NinesChoice): Opened {
  const { place, club } = opened
  const isOpen =
    place?.directoryId === choice.front.courseId &&
    backOf(place) === (choice.back?.courseId ?? null)
  return !club || isOpen ? opened : { club, place: placeOfNines(club, choice) }
}

/** A club is the same for all its courses: what is changed of it from one of them shows on the others. */
import type { FieldChange } from '../../../course/draft/changes/draft-change'
import type { State } from '../state'
import type { Club, Course } from '../world/course/course'

/** Courses that were kept one by one have a record each. */
export function shareClubs(courses: readonly Course[]) {
  const clubs = new Map<string, Club>()
  const shared = (club: Club) => clubs.get(club.id) ?? clubs.set(club.id, club).get(club.id)!
  for (const course of courses) {
    course.club = shared(course.club)
    course.formerClubs = course.formerClubs.map(shared)
  }
}

type ClubField = 'name' | 'address' | 'cityId'

export const clubField = ({ towns }: State, club: Club, field: ClubField): string | null =>
  field === 'cityId' ? (towns.find(({ name }) => name === club.city)?.id ?? null) : club[field]

type Cell = Pick<FieldChange, 'rowId' | 'field' | 'value'>

/** Also one that its courses have left: they may come back. */
export const findClub = ({ courses }: State, clubId: unknown): Club | undefined =>
  courses.flatMap(({ club, formerClubs }) => [club, ...formerClubs]).find(({ id }) => id === clubId)

export function changeClub(state: State, { rowId, field, value }: Cell) {
  const club = findClub(state, rowId)
  if (!club) return
  if (field === 'cityId') club.city = state.towns.find(({ id }) => id === value)?.name ?? ''
  else Object.assign(club, { [field]: value ?? '' })
}

/** No course has a version of what was changed from another one. */
export function findClubConflicts(state: State, club: Club, changes: readonly object[]) {
  return (changes as FieldChange[]).flatMap(({ table, rowId, field, from }, index) => {
    if (table !== 'clubs' || rowId !== club.id) return []
    const current = clubField(state, club, field as ClubField)
    return (from || null) === (current || null) ? [] : [{ index, current }]
  })
}

/** Joining listings of one course, or of one club, into one. Any player may. */
import type { MergeListings } from '../../../course/draft/changes/draft-change'
import type {
  ClubMergePreview,
  ClubMergeResult,
  MergePreview,
  MergeResult,
} from '../../../server/types/directory-merges'
import { nameOf, parOf } from '../courses/directory'
import { shareClubs } from '../courses/shared-club'
import { notFound, Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Course, courseFields, findCourse } from '../world/course/course'
import { copyCard, setCard } from './changed-card'
import type { HistoryRecord } from './history-records'
import { publishVersion } from './publish-version'

/**
 * A query with no `ids` gives one empty id rather than an empty list, so `most` below has at least
 * one item to reduce. 'a,b' gives two ids, in the order asked.
 */
const idsOf = (query: URLSearchParams) => (query.get('ids') ?? '').split(',')

/**
 * Clubs are reached through their courses, so a club that no course points at is not found.
 */
function findClub(state: State, id: string) {
  const courses = state.courses.filter(({ club }) => club.id === id)
  if (!courses[0]) throw notFound('Club')
  return { club: courses[0].club, courses }
}

const playedOn = ({ rounds }: State, course: Course) =>
  rounds.filter(({ courseId }) => courseId === course.id)

/**
 * Needs at least one item, as `reduce` has no starting value here. The comparison is strict, so a
 * tie keeps the earlier item: worths of 4, 7 and 7 pick the second.
 */
const most = <Item>(items: Item[], worth: (item: Item) => number) =>
  items.reduce((best, item) => (worth(item) > worth(best) ? item : best))

/**
 * Counts distinct objects by identity, not by id. Both callers run it before they change any
 * state, so a refusal leaves nothing half merged.
 */
function atLeastTwo<Item>(items: Item[]): Item[] {
  if (new Set(items).size > 1) return items
  throw new Refusal(400, 'A merge takes two listings or more', 'bad_request')
}

/**
 * Looks up every course first, because the merging below takes listings out of `state.courses`.
 * The name and the card may come from different listings, and a refused listing can still supply
 * either.
 */
export function mergeListings(state: State, merge: Omit<MergeListings, 'op'>) {
  const courses = atLeastTwo(merge.courseIds.map(id => findCourse(state, id)))
  const survivor = findCourse(state, merge.survivorId)
  const name = nameOf(findCourse(state, merge.nameFrom))
  const carded = findCourse(state, merge.cardFrom)
  const others = courses.filter(course => course !== survivor)
  // A course that is played as half of another cannot go.
  const refused = others.filter(({ isNine }) => isNine !== survivor.isNine)
  // Nines join only nines, and full courses only full courses. With a full course as survivor, one
  // nine and one other full course among the rest, the nine is refused and the other is merged.
  const merged = others.filter(course => !refused.includes(course))
  // Read before the changes below, so that the result can still tell the name the survivor had.
  const earlier = nameOf(survivor)
  // These calls change the state as the list is built, in this order. Two merged listings, a card
  // from elsewhere and an unchanged name make three records. If all others are refused and card
  // and name stay, the list is empty.
  const changes = [
    ...merged.map(course => mergeListing(state, survivor, course)),
    ...(carded === survivor ? [] : [replaceCard(survivor, carded)]),
    ...(name === earlier ? [] : [renameSurvivor(survivor, name)]),
  ]
  const result: MergeResult = {
    merged: merged.map(course => ({ name: nameOf(course) })),
    survivor: { name: earlier },
    name,
    refused: refused.map(course => ({
      name: nameOf(course),
      why: course.isNine ? 'it is one of its club’s nines' : 'it is no nine',
    })),
  }
  return { survivor, changes, result }
}

export const mergedListings = 'directory.merged_listings'

const setField = { table: mergedListings, kind: 'setField' }

/**
 * Moves the rounds to the survivor and takes the listing out of the directory. The course and the
 * ids of its rounds are kept under its own id, which is also the record's `targetId`, so
 * `partListings` can find them again.
 */
function mergeListing(state: State, survivor: Course, course: Course): HistoryRecord {
  const { id: targetId } = course
  // Must be gathered before the loop rewrites `courseId`, which is what `playedOn` matches on.
  const rounds = playedOn(state, course)
  for (const round of rounds) round.courseId = survivor.id
  state.courses = state.courses.filter(one => one !== course)
  state.mergedListings.set(targetId, { course, rounds: rounds.map(({ id }) => id) })
  const [before, after] = [nameOf(course), nameOf(survivor)]
  return { ...setField, field: 'listing', before, after, targetId }
}

function replaceCard(survivor: Course, carded: Course): HistoryRecord {
  const { id: targetId, holes, tees, hasCard } = survivor
  // `formerCards` works as a stack: the old card goes on before `setCard` replaces it, and
  // `partListings` pops the latest.
  survivor.formerCards.push({ holes, tees, hasCard })
  setCard(survivor, copyCard(survivor, carded))
  const [before, after] = [nameOf(survivor), nameOf(carded)]
  return { ...setField, field: 'scorecard', before, after, targetId }
}

function renameSurvivor(survivor: Course, after: string): HistoryRecord {
  const { id: targetId, cardFields } = survivor
  const before = nameOf(survivor)
  // The new name is stored as a field keyed by table, id and field, such as `courses:c7:name` for
  // id c7. `before` has to be read first.
  cardFields.set(`courses:${targetId}:name`, after)
  return { ...setField, table: 'courses', field: 'name', before, after, targetId }
}

/** Takes back one of these changes. */
export function partListings(state: State, survivor: Course, change: Partial<HistoryRecord>) {
  const { field, targetId = '' } = change
  // Takes the newest former card, so several card changes have to be taken back latest first.
  const card = field === 'scorecard' && survivor.formerCards.pop()
  if (card) setCard(survivor, card)
  const listing = state.mergedListings.get(targetId)
  // Card and name changes carry the survivor's id, which normally has no entry here, so they end
  // at this point.
  if (!listing) return
  state.mergedListings.delete(targetId)
  state.courses.push(listing.course)
  shareClubs(state.courses)
  // Only the rounds that came over in the merge go back. If 3 came over and 2 more were played on
  // the survivor since, those 2 stay.
  for (const round of state.rounds) if (listing.rounds.includes(round.id)) round.courseId = targetId
}

export const mergeRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/merges/preview': ({ state, query }): MergePreview => {
      const courses = idsOf(query).map(id => findCourse(state, id))
      // The card defaults to the survivor's own, then to the first listing that has one, then to
      // the survivor even without a card.
      const withCard = courses.filter(({ hasCard }) => hasCard)
      const survivor = most(courses, course => playedOn(state, course).length).id
      return {
        listings: courses.map(course => {
          // A listing without a card still reports its number of holes, but a null par and no
          // tees, and gets no nested `card`.
          const card = {
            holes: course.holes.length,
            par: course.hasCard ? parOf(course) : null,
            tees: course.hasCard ? course.tees.length : 0,
          }
          return {
            courseId: course.id,
            name: nameOf(course),
            clubName: course.club.name,
            ...card,
            designer: courseFields(course).designer,
            played: playedOn(state, course).length,
            ...(course.hasCard && { card }),
          }
        }),
        defaults: {
          survivorId: survivor,
          nameFrom: survivor,
          cardFrom: withCard.find(({ id }) => id === survivor)?.id ?? withCard[0]?.id ?? survivor,
        },
      }
    },
    'POST /api/directory/merges': call => {
      const { survivor, changes, result } = mergeListings(call.state, call.body)
      // All changes go into one version of the survivor; a merge that changed nothing publishes
      // none.
      if (changes.length > 0) publishVersion(call, survivor, changes, { comment: call.body.note })
      return result
    },
    'GET /api/directory/merges/clubs/preview': ({ state, query }): ClubMergePreview => {
      const clubs = idsOf(query).map(id => findClub(state, id))
      const survivorId = most(clubs, ({ courses }) => courses.length).club.id
      return {
        listings: clubs.map(({ club, courses }) => ({
          clubId: club.id,
          name: club.name,
          address: club.address,
          town: club.city,
          courses: courses.map(course => ({ name: nameOf(course) })),
          played: courses.reduce((sum, course) => sum + playedOn(state, course).length, 0),
          favourites: club.favouritedBy.size,
        })),
        defaults: { survivorId, nameFrom: survivorId, addressFrom: survivorId },
      }
    },
    'POST /api/directory/merges/clubs': (call): ClubMergeResult => {
      const { state, body } = call
      const clubs = atLeastTwo((body.clubIds as string[]).map(id => findClub(state, id)))
      const { club: survivor } = findClub(state, body.survivorId)
      // Name and address are read before the loop, since a merged club can no longer be found once
      // its courses have moved.
      const { name } = findClub(state, body.nameFrom).club
      const { address, city } = findClub(state, body.addressFrom).club
      const merged = clubs.filter(({ club }) => club !== survivor)
      for (const { club, courses } of merged) {
        // `toName` is the name the survivor will end up with, although it is only assigned after
        // the loop.
        const move = {
          table: 'courses',
          field: 'clubId',
          kind: 'setField',
          before: club.id,
          after: survivor.id,
          subject: { fromName: club.name, toName: name },
        }
        // Each moved course gets its own version, and the club it leaves is kept in `formerClubs`.
        for (const course of courses) {
          course.formerClubs.push(club)
          course.club = survivor
          const change = { ...move, targetId: course.id }
          publishVersion(call, course, [change], { comment: body.note })
        }
        // A player who favoured both clubs counts once: 5 and 3 favourites with 2 players in
        // common make 6.
        for (const player of club.favouritedBy) survivor.favouritedBy.add(player)
      }
      // Has to be read before the assignment overwrites it.
      const earlier = survivor.name
      Object.assign(survivor, { name, address, city })
      return {
        merged: merged.map(({ club, courses }) => ({ name: club.name, courses: courses.length })),
        survivor: { name: earlier },
        name,
      }
    },
  },
}

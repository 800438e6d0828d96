/*
 * Pins down the wording and the choices in the listing texts: which name wins, which facts a
 * summary tells or leaves out, and which listings a star reaches. The data is plain objects, some
 * cast with `as never` because they hold just the fields that the functions read.
 */
import { expect, test } from 'vitest'
import {
  courseDisplayName,
  courseMergeSummary,
  directoryClubSummary,
  mergeLetter,
  nineChoice,
  ownBuildVersion,
  setClubFavourited,
} from './listing-texts'

const place = {
  city: 'Alden',
  state: 'North',
  country: 'Teskland',
  address: '1 Lane',
  lat: 1,
  lon: 2,
}
const listing = { ...place, holeCount: 18, parTotal: 72 }

// The cases follow the order of preference: club and course together, then one name where both are
// the same but for case, a player's own name without the club, the club alone, the map's name, and
// the last resort.
test.each([
  [{ clubName: ' Alden GC ', name: 'Heath' }, 'Alden GC — Heath'],
  [{ clubName: 'Alden', name: 'ALDEN' }, 'ALDEN'],
  [{ clubName: 'Alden', name: 'Mine', userBuilt: true }, 'Mine'],
  [{ clubName: 'Alden', name: '' }, 'Alden'],
  [{ clubName: null, name: ' ', osmName: 'On the map' }, 'On the map'],
  [{ clubName: null, name: '' }, 'Unnamed course'],
])('%j is called %s', (hit, name) => {
  expect(courseDisplayName(hit)).toBe(name)
})

test('a listing is summed up by what is known of it', () => {
  // 1000 m is 3,281 ft, rounded.
  expect(directoryClubSummary({ ...listing, altitudeM: 1000, designer: 'A. Maker' })).toBe(
    'Alden, North, Teskland · 18 holes · par 72 · 3,281 ft · A. Maker',
  )
  const course = { id: 'a', name: 'Red', holeCount: 9, parTotal: 36 } as never
  // Having courses and nines makes this a club, so its 18 holes are not told, and a null par is
  // left out.
  const club = { ...listing, parTotal: null, courses: [course], nines: [course, course] }
  expect(directoryClubSummary(club)).toBe('Alden, North, Teskland · 1 course · 2 nines')
  // A version takes away the club's counts, and its 27 holes go before the listing's 18.
  expect(directoryClubSummary(club, { holeCount: 27, ownerName: 'Sam' })).toBe(
    'Alden, North, Teskland · 27 holes · built by Sam',
  )
  // One missing coordinate is enough: `lon` is known here and `lat` is not.
  const unknown = { city: null, state: null, country: null, lat: null, lon: 2 }
  expect(directoryClubSummary({ ...unknown, holeCount: null, parTotal: null })).toBe(
    'no location on file',
  )
})

test('merged listings are told in singular and plural, under letters', () => {
  const one = { holes: 1, tees: 1, played: 1, clubName: 'Alden', par: null, designer: null }
  expect(courseMergeSummary(one, false)).toBe('1 hole · 1 tee · played on 1 time')
  // Zero holes and zero rounds are put into words, while an unknown par or designer, as in the
  // first listing, is left out.
  const none = { ...one, holes: 0, tees: 2, played: 0, par: 3, designer: 'A. Maker' }
  expect(courseMergeSummary(none, true)).toBe(
    'at Alden · no holes · par 3 · 2 tees · by A. Maker · not played on',
  )
  // Letters follow the order of the list, not of the ids: b is first and gets A, a is third and
  // gets C.
  expect(['b', 'a', 'x'].map(id => mergeLetter(['b', 'c', 'a'], id))).toEqual(['A', 'C', null])
})

test('a player’s own build is the version that plays the course alone', () => {
  // Both versions have the same `courseId`, and the pair comes first, so finding `alone` proves
  // that a version with a back course is passed over.
  const version = { title: '', verified: false, holeCount: 18, ownerName: '', isMine: true }
  const [pair, alone] = [
    { ...version, id: '1', courseId: 'c', backCourseId: 'd' },
    { ...version, id: '2', courseId: 'c' },
  ]
  const hit = { id: 'c', versions: [pair, alone] }
  expect(ownBuildVersion({ ...hit, userBuilt: true })).toBe(alone)
  expect(ownBuildVersion(hit)).toBeUndefined()
  expect(nineChoice({ nines: null }, 'x')).toEqual({ courseId: 'x', name: 'Nine' })
})

test('a star goes to a whole club, and to nothing else', () => {
  const hits = [
    { id: 'a', clubId: 'x' },
    { id: 'b', clubId: 'x' },
    { id: 'c', clubId: null },
    { id: 'd', clubId: null },
  ]
  // Counts what is marked after starring one listing. No hit has a `favourited` field beforehand,
  // so whatever the filter keeps was marked by this call.
  const starred = (listing: (typeof hits)[number]) =>
    setClubFavourited(
      listing,
      true,
    )({ items: hits as never, total: 4 })!
      .items.filter(({ favourited }) => favourited)
      .map(({ id }) => id)
  expect(starred(hits[0]!)).toEqual(['a', 'b'])
  // c and d both have a null clubId, yet d stays unmarked: null does not count as a shared club.
  expect(starred(hits[2]!)).toEqual(['c'])
})

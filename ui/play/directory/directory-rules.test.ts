import { expect, test } from 'vitest'
import type { DirectoryHit, ListedVersion } from '../../../server/types/directory'
import { clubCourseHit, facilityHit, pickOf } from './course-pick'
import {
  clubCourseTick,
  clubMergeMessage,
  courseMergeMessage,
  freshMerge,
  type MergeMode,
  withTick,
} from './merge-mode'
import { countFilters, noFilters, searchDelay, searchFilters } from './search-filters'
import { withFavourite } from './use-favourite'

const nine = (id: string) => ({
  id,
  name: `${id} nine`,
  holeCount: 9,
  parTotal: 36,
  playableHoles: 9,
  physicalHoles: 9,
})
const hit: DirectoryHit = {
  ...nine('club'),
  clubId: 'c',
  clubName: 'Alden',
  name: 'Heath',
  city: 'Alden',
  state: null,
  country: null,
  lat: 1,
  lon: 2,
  altitudeM: 100,
  favourited: true,
  osm: { osmType: 'way', osmId: 5, identityId: -5 },
  nines: [nine('red'), nine('white')],
}
const version: ListedVersion = {
  id: 'v',
  title: 'In winter',
  verified: true,
  holeCount: 18,
  ownerName: 'Sam',
  isMine: false,
}

test('a club with nines is picked to choose from, or with one of them', () => {
  const club = { courseId: 'club', name: 'Alden — Heath' }
  expect(pickOf(hit)).toEqual({
    name: 'Alden — Heath',
    location: 'Alden',
    lat: 1,
    lon: 2,
    placeId: null,
    directoryId: 'club',
    elevationFeet: 328,
    favourited: true,
    osm: { ...hit.osm, name: 'Heath', center: { lat: 1, lon: 2 } },
    club,
  })
  expect(pickOf(hit, { nine: hit.nines![0] }).club).toEqual({
    ...club,
    nine: { courseId: 'red', name: 'red nine' },
  })
  expect(pickOf(facilityHit(hit, { id: 'range', name: 'Range' }))).not.toHaveProperty('club')
  expect(pickOf({ ...hit, lat: null })).not.toHaveProperty('osm')
})

test('a version is picked as itself, with both its nines when it has two', () => {
  const played = { ...version, courseId: 'red', backCourseId: 'gone' }
  expect(pickOf(hit, { version: played })).toMatchObject({
    versionId: 'v',
    directoryId: 'red',
    eighteen: {
      front: { courseId: 'red', name: 'red nine' },
      back: { courseId: 'gone', name: 'Nine' },
    },
  })
  expect(pickOf(hit, { version })).toMatchObject({ directoryId: 'club' })
})

test('a course of a club stands for itself, with what only the club knows', () => {
  const own = { ...version, courseId: 'red' }
  const club = {
    ...hit,
    terrainCached: true,
    versions: [version, own],
    partialCard: { holes: 1, atLeast: 9 },
  }
  const course = clubCourseHit(club, { ...nine('red'), terrainAvailable: false })
  expect(course).toMatchObject({
    id: 'red',
    clubName: 'Alden',
    osm: null,
    nines: null,
    versions: [own],
    terrainCached: true,
    terrainAvailable: false,
  })
  expect(course).not.toHaveProperty('partialCard')
})

test('a search carries only the filters that are set', () => {
  expect(searchFilters(noFilters, { lat: 51.04567, lon: -114.06789 }, false)).toEqual({
    fantasy: 'include',
    nearLat: 51.05,
    nearLon: -114.07,
    groupNines: true,
  })
  const choices = {
    ...noFilters,
    city: ' Alden ',
    holes: '9',
    toggles: ['fantasy', 'playableNow'] as const,
  }
  expect(searchFilters(choices, null, true)).toEqual({
    city: 'Alden',
    holes: 9,
    playableNow: true,
    fantasy: 'only',
    withMyBuilds: true,
    groupNines: true,
  })
  expect(countFilters(choices)).toBe(4)
  expect(searchDelay('', { ...noFilters, holes: '9' })).toBe(0)
  expect([searchDelay('a', noFilters), searchDelay('', choices)]).toEqual([250, 250])
})

test('ticks keep their order, and stop at ten', () => {
  const tick = (id: string) => ({ id, name: id, location: '' })
  const ids = ({ ticks }: MergeMode) => ticks.map(({ id }) => id).join('')
  const all = [...'abcdefghijk'].reduce(
    (mode, id) => withTick(mode, tick(id)),
    freshMerge('course'),
  )
  expect(ids(all)).toBe('abcdefghij')
  expect(ids(withTick(all, tick('b')))).toBe('acdefghij')
  expect(clubCourseTick(hit, nine('red')).name).toBe('Alden — red nine')
  expect(clubCourseTick({ ...hit, clubName: 'RED nine' }, nine('red')).name).toBe('red nine')
})

test('a merge tells what moved where, and what did not', () => {
  const [a, b] = [{ name: 'A' }, { name: 'B' }]
  const result = { merged: [a, b], survivor: { name: 'C' }, name: 'C', refused: [] }
  expect(courseMergeMessage(result)).toBe('Merged A, B into C.')
  const refused = [{ name: 'D', why: 'it is a nine' }]
  expect(courseMergeMessage({ ...result, name: 'Heath', refused })).toBe(
    "Merged A, B into C, now called Heath. D wasn't merged: it is a nine.",
  )
  expect(courseMergeMessage({ ...result, merged: [] })).toBe('')
  const moved = { merged: [{ ...a, courses: 1 }], survivor: { name: 'C' }, name: 'C' }
  expect(clubMergeMessage(moved)).toBe('Merged A into C: 1 course moved onto it.')
})

test('the favourites hold each club once', () => {
  const other = { ...hit, id: 'other', favourited: false }
  const list = { items: [hit], total: 1 }
  expect(withFavourite(list, other, true)).toEqual({
    items: [{ ...other, favourited: true }],
    total: 1,
  })
  expect(withFavourite(list, other, false)).toEqual({ items: [], total: 0 })
  expect(withFavourite(undefined, other, true)).toBeUndefined()
  const two = { items: [hit, { ...hit, id: 'b', clubId: 'b' }], total: 2 }
  expect(withFavourite(two, hit, true)).toEqual(two)
})

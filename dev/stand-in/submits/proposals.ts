/** Courses that players add to the directory, and what players changed in it. */
import { randomUUID } from 'node:crypto'
import type { AddTee, NewHole } from '../../../course/draft/changes/draft-change'
import type { Point } from '../../../course/geometry/point'
import { nameOf } from '../courses/directory'
import { kmBetween, townsWithoutCourse } from '../courses/places'
import { Refusal } from '../refusal'
import type { RouteGroup, SignedInCall } from '../routing'
import { type Course, latLon, makeCourse, newClub, seedVersion } from '../world/course/course'
import { drawSmallCourse, frameAt, uuids } from '../world/course/small-course'
import { movedTo } from './apply-changes'
import { addTee, setHoleFields } from './changed-card'

type Added = {
  holes: (Pick<NewHole, 'number'> & Partial<NewHole>)[]
  tees: Omit<AddTee, 'op'>[]
  fields: { field: string; value: unknown }[]
}

function addCourse({ state, account, body }: SignedInCall): Course {
  const { name, clubName, address, cityId, ...course } = body?.course ?? {}
  if (!name) throw new Refusal(400, 'The course needs a name', 'bad_request')
  const { footprint, parentCourseId, isPracticeFacility = false } = course
  const parent = state.courses.find(({ id }) => id === parentCourseId)
  // Towns that only the map knows have no id, either.
  const town = cityId ? state.towns.find(({ id }) => id === cityId) : undefined
  const { lat, lon } = town ?? state.towns[0]!
  const center: Point = footprint ? [footprint.centerLon, footprint.centerLat] : [lon, lat]
  const isNear = (one: Course) => kmBetween(latLon(one), { lat: center[1], lon: center[0] }) < 10
  const isAtClub = (one: Course) =>
    // Here, courses may lie far from the town that they belong to.
    one.club.name === clubName && (one.club.city === town?.name || isNear(one))
  const club =
    (parent ?? state.courses.find(isAtClub))?.club ??
    newClub(randomUUID(), clubName ?? name, { address: address ?? '', city: town?.name ?? '' })
  const holes: Added['holes'] = body.holes ?? []
  const tees: Added['tees'] = body.tees ?? []
  const fields: Added['fields'] = body.fields ?? []
  const family = 100 + state.courses.length + state.mergedListings.size
  const pars = holes.map(({ par }) => par ?? 4)
  const nextId = uuids(1000 + family)
  const placed = footprint && {
    ...frameAt(center, footprint.innerMeters),
    outerCanvasSize: footprint.outerMeters,
  }
  const yardsFrom = ({ yardages = {} }: Added['tees'][number]) =>
    Object.values(yardages).reduce((sum, yards) => sum + yards, 0)
  const longestFirst = tees.toSorted((a, b) => yardsFrom(b) - yardsFrom(a))
  // Tees that the card doesn't have would puzzle its maker.
  const teeNames = tees.length > 0 ? longestFirst.map(tee => tee.name) : undefined
  // It lies where the town's pictures have shown it.
  const seen = townsWithoutCourse(state).find(
    town => kmBetween(town, { lat: center[1], lon: center[0] }) < 0.5,
  )
  const ground: Point = seen ? [seen.lon, seen.lat] : center
  const drawn = drawSmallCourse(ground, pars, nextId, placed, teeNames)
  const added = makeCourse(family, club, name, [], {
    ...drawn,
    stage: 'waiting',
    isPractice: isPracticeFacility,
    isNine: holes.length === 9 && state.courses.some(one => one.club === club && one.isNine),
    hasCard: holes.length > 0,
    designer: null,
    altitudeM: null,
    ...(tees.length > 0 && { tees: [] }),
  })
  const publishedAt = new Date().toISOString()
  added.history = [{ ...seedVersion(nextId()), author: account.displayName, publishedAt }]
  if (footprint) added.terrain.footprint = movedTo(footprint)
  // The club's pictures show its first courses only.
  added.terrain.hasFirstGround = false
  // A practice facility has no card: its hole is as long as it was drawn.
  const yards = isPracticeFacility && added.holes[0]?.yardages.Practice
  for (const { number, layout } of isPracticeFacility ? added.holes : []) {
    // Targets have neither a day nor a place on their green.
    layout.pins = layout.pins.map(({ type, x, y }, index) => {
      return { id: `pin-${number}-${index + 1}`, type, x, y }
    })
  }
  // The card says how long they are, and not what was drawn.
  for (const hole of added.holes) hole.yardages = {}
  setHoleFields(added, holes)
  for (const tee of tees) addTee(added, { ...(yards && { yardages: { 1: yards } }), ...tee })
  for (const { field, value } of fields) added.cardFields.set(`courses:${added.id}:${field}`, value)
  state.courses.push(added)
  return added
}

const changesOf = ({ history }: Course) =>
  history.flatMap(({ changes, ...version }) =>
    (changes as object[]).map(change => ({ ...version, ...change })),
  )

export const proposalRoutes: RouteGroup = {
  signedIn: {
    'POST /api/edits/directory/courses': call => {
      const { state, body } = call
      const { name, footprint, isPracticeFacility = false } = body?.course ?? {}
      const wanted = String(name ?? '')
        .trim()
        .toLowerCase()
      const { centerLat: lat, centerLon: lon } = footprint ?? {}
      const similar = state.courses
        .map(course => ({ course, km: lat ? kmBetween({ lat, lon }, latLon(course)) : null }))
        .filter(({ course: { name, club, isPractice }, km }) => {
          const isOnSameGround = km !== null && km < 1 && isPractice === isPracticeFacility
          return isOnSameGround || (wanted && `${club.name} ${name}`.toLowerCase().includes(wanted))
        })
        .map(({ course, km }) => ({
          id: course.id,
          name: nameOf(course),
          clubName: course.club.name,
          km: Math.round((km ?? 0) * 10) / 10,
        }))
      if (similar.length > 0 && !body.force) return { proposed: false, similar }
      return { proposed: true, courseId: addCourse(call).id }
    },
    'POST /api/directory/courses': call => {
      const { id, name } = addCourse({ ...call, body: { course: call.body } })
      return { id, name }
    },
    'GET /api/edits/directory/edited': ({ state, account }) => ({
      items: state.courses
        .filter(({ history }) => history.some(({ authorId }) => authorId === account.id))
        .map(course => ({ id: course.id, name: course.name, ...latLon(course) })),
    }),
    'GET /api/edits/courses/:id': ({ state, params }) => {
      const course = state.courses.find(({ id }) => id === params.id)
      return { items: course ? changesOf(course) : [] }
    },
  },
}

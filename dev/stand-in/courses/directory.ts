/** The course directory as players use it: finding a course and getting it into the game. */
import { parseHexColor } from '../../../course/layout/holes/tee-colors'
import type { CourseCard } from '../../../server/types/courses'
import type {
  ClubCourseListing,
  CourseGeometry,
  DirectoryHit,
  Footprint,
  ListedVersion,
} from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import { Reply } from '../refusal'
import type { Call, RouteGroup, SignedInCall } from '../routing'
import { pageOf } from '../rows'
import type { State } from '../state'
import {
  type Course,
  cardField,
  colorOfTee,
  courseFields,
  findCourse,
  holesPlayed,
  latLon,
  parOfHole,
  yardsOf,
} from '../world/course/course'
import type { CourseVersion } from '../world/published-courses'
import { canvasOf } from './ground-canvas'
import { holeLayoutOf, mappedFeatures, ninesLayoutOf, osmWayOf } from './hole-layout'
import { osmFreshness } from './osm-freshness'
import { kmBetween, placeOfClub } from './places'
import { runtimePackage } from './runtime-package'

export const nameOf = (course: Course) => courseFields(course).name
const titleOf = (front: Course, back: Course | null) =>
  back ? `${nameOf(front)} and ${nameOf(back)}` : nameOf(front)
export const parOf = (course: Course) =>
  course.holes.reduce((sum, hole) => sum + parOfHole(course, hole), 0)

/** Whatever the map lacks can be drawn in the studio. */
const buildableOf = ({ golf }: Course) =>
  golf.length > 0
    ? { ok: true, reason: null }
    : { ok: false, reason: 'only the lines of its holes are mapped' }

const playability = (course: Course, holes = course.holes) => {
  const { tees } = course
  const buildable = buildableOf(course)
  const isBuilt = course.stage !== 'waiting'
  // Play builds the terrain that is missing, but no tees.
  const withTee = holes.filter(hole => tees.some(({ name }) => yardsOf(course, hole, name) > 0))
  return {
    playableHoles: buildable.ok ? withTee.length : 0,
    physicalHoles: holes.length,
    notPlayableReason: withTee.length > 0 ? null : 'no_tees',
    buildable,
    terrainCached: isBuilt,
    terrainAvailable: true,
  }
}

export const footprint = (course: Course): Footprint => ({
  center: latLon(course),
  innerMeters: course.frame.canvasSize,
  outerMeters: course.frame.outerCanvasSize,
  source: course.terrain.footprint ? 'manual' : 'holes',
  ...course.terrain.footprint,
  terrainBuilt: course.stage !== 'waiting',
  terrainPlayable: course.stage !== 'waiting',
})

const listing = (course: Course): ClubCourseListing => ({
  id: course.id,
  name: nameOf(course),
  holeCount: course.holes.length,
  parTotal: parOf(course),
  ...playability(course),
})

const ninesOf = (state: State, { club, isNine }: Course) =>
  isNine ? state.courses.filter(one => one.club === club && one.isNine) : []

const isOut = (versions: CourseVersion[]) => versions.some(({ isActive }) => isActive)

/** What is not published yet is for its maker alone. */
function versionsOf(state: State, courseId: string, accountId: string): ListedVersion[] {
  return state.publishedCourses
    .filter(build => build.directoryCourseId === courseId)
    .filter(build => isOut(build.versions) || build.ownerId === accountId)
    .map(({ id, title, ownerId, versions }) => ({
      id,
      courseId,
      title,
      verified: isOut(versions),
      holeCount: findCourse(state, courseId).holes.length,
      ownerName: state.accounts.find(account => account.id === ownerId)?.displayName ?? '',
      isMine: ownerId === accountId,
    }))
}

/** A course by itself, or with `isWholeClub` the whole club under its first course. */
function hit(state: State, course: Course, accountId: string, isWholeClub: boolean): DirectoryHit {
  const { club, isPractice } = course
  const { altitudeM, designer } = courseFields(course)
  const atClub = isWholeClub
    ? state.courses.filter(one => one.club === club && !one.ownerId)
    : [course]
  const nines = atClub.filter(one => one.isNine)
  const courses = atClub.filter(one => !one.isNine && !one.isPractice)
  const facilities = isPractice ? [] : atClub.filter(one => one.isPractice)
  const isSplit = nines.length > 0 || courses.length > 1
  return {
    ...listing(course),
    ...(isSplit && {
      name: club.name,
      holeCount: atClub.reduce((sum, one) => sum + (one.isPractice ? 0 : one.holes.length), 0),
      parTotal: null,
    }),
    clubId: club.id,
    clubName: club.name,
    osmName: course.name,
    ...placeOfClub(state, club),
    address: club.address,
    ...latLon(course),
    altitudeM,
    designer,
    favourited: club.favouritedBy.has(accountId),
    ...(course.projectId && { userBuilt: true, isFantasy: true }),
    ...(isPractice && { isPracticeFacility: true }),
    ...(course.ownerId && { isPrivate: true }),
    partialCard: null,
    osm: {
      osmType: 'way',
      osmId: osmWayOf(course),
      identityId: -osmWayOf(course),
      holesMapped: course.holes.length,
    },
    versions: atClub.flatMap(({ id }) => versionsOf(state, id, accountId)),
    courses: isSplit && courses.length > 0 ? courses.map(listing) : null,
    nines: nines.length > 0 ? nines.map(listing) : null,
    facilities:
      facilities.length > 0
        ? facilities.map(({ id, name }) => ({
            id,
            name,
            isPrivate: false,
            versions: versionsOf(state, id, accountId),
          }))
        : null,
  }
}

/** A club is found by any of its courses. */
const coursesOf = (found: DirectoryHit): Pick<DirectoryHit, 'holeCount' | 'terrainCached'>[] => {
  const atClub = [...(found.courses ?? []), ...(found.nines ?? [])]
  return atClub.length > 0 ? atClub : [found]
}

/** The filters that have another name or meaning than the field they look at. */
const filters = new Map<string, (found: DirectoryHit, value: string, course: Course) => boolean>([
  ['favouritesOnly', found => !!found.favourited],
  ['mine', found => !!found.versions?.some(version => version.isMine) || !!found.isPrivate],
  ['hasUserVersion', found => !!found.versions?.length],
  ['hasScorecard', (_, __, course) => course.hasCard],
  ['playableNow', found => coursesOf(found).some(course => course.terrainCached)],
  [
    'holes',
    (found, value) => coursesOf(found).some(({ holeCount }) => holeCount === Number(value)),
  ],
  ['fantasy', (found, value) => value !== 'only' || !!found.isFantasy],
])

function passes(found: DirectoryHit, course: Course, [key, value]: [string, string]): boolean {
  const special = filters.get(key)
  if (special) return special(found, value, course)
  const field = Object.hasOwn(found, key) ? found[key as keyof DirectoryHit] : undefined
  if (field === undefined) return true
  return typeof field === 'string' && field.toLowerCase().includes(value.toLowerCase())
}

const searchText = ({ name, clubName, city, courses, nines, facilities }: DirectoryHit) =>
  [name, clubName, city, ...[courses, nines, facilities].flatMap(list => list ?? [])]
    .map(part => (typeof part === 'string' ? part : (part?.name ?? '')))
    .join(' ')
    .toLowerCase()

function search({ state, query, account }: SignedInCall) {
  const given = Object.fromEntries(query)
  const { name = '', limit: _, offset: __, nearLat, nearLon, groupNines, ...wanted } = given
  const words = name.toLowerCase().split(/\s+/)
  const clubs = new Set<unknown>()
  const withCourse = new Set(
    state.courses.flatMap(({ club, isPractice, ownerId }) => (isPractice || ownerId ? [] : club)),
  )
  const shown = state.courses.filter(course => {
    if (course.ownerId && course.ownerId !== account.id) return false
    if (!groupNines && !course.isNine) return true
    // A club is one listing, that of its first course. Only without one is it that of its practice facility.
    if (course.isPractice && withCourse.has(course.club)) return false
    if (clubs.has(course.club)) return false
    clubs.add(course.club)
    return true
  })
  const found = shown
    .map(course => ({
      course,
      found: hit(state, course, account.id, !!groupNines || course.isNine),
    }))
    .filter(one => words.every(word => searchText(one.found).includes(word)))
    .filter(one => Object.entries(wanted).every(filter => passes(one.found, one.course, filter)))
    .map(one => one.found)
  if (nearLat && nearLon) {
    const here = { lat: Number(nearLat), lon: Number(nearLon) }
    const distance = ({ lat, lon }: DirectoryHit) => kmBetween(here, { lat: lat!, lon: lon! })
    found.sort((a, b) => distance(a) - distance(b))
  }
  return pageOf(found, query)
}

const frontAndBack = ({ state, params, query }: Call) => {
  const front = findCourse(state, params.id)
  const back = query.get('back') ? findCourse(state, query.get('back')) : null
  return { front, back, holes: holesPlayed(front, back) }
}

const ratingOf = (course: Course, teeName: string): number | null => {
  const tee = course.tees.find(({ name }) => name === teeName)
  return tee ? cardField(course, 'tees', tee.id, 'menCourseRating', tee.men?.rating ?? null) : null
}

/** Two nines are rated one by one. */
const ratingOfBoth = (front: Course, back: Course | null, teeName: string) => {
  const rating = ratingOf(front, teeName)
  return rating && back ? rating + (ratingOf(back, teeName) ?? 0) : rating
}

/** The card as players see it, with the corrections made to it. */
export const playerCard = (course: Course, back: Course | null = null): CourseCard => ({
  holes: holesPlayed(course, back).map(hole => ({
    number: hole.number,
    par: parOfHole(course, hole),
    parWomen: cardField(course, 'holes', hole.id, 'parWomen', hole.par),
    handicapIndex: cardField(course, 'holes', hole.id, 'handicap', hole.handicap),
    handicapIndexWomen: cardField(course, 'holes', hole.id, 'handicapWomen', hole.handicapWomen),
    yardages: course.tees.map(({ name }) => ({
      teeId: name,
      yardage: yardsOf(course, hole, name) || null,
    })),
  })),
  teeBoxes: course.tees.map(tee => ({
    teeId: tee.name,
    color: parseHexColor(colorOfTee(course, tee))!,
    isCombo: tee.isCombo ?? false,
    courseRating: ratingOfBoth(course, back, tee.name),
    slopeRating: cardField(course, 'tees', tee.id, 'menSlopeRating', tee.men?.slope ?? null),
  })),
})

export const directoryRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/runtime-package/:file': ({ state, params }) => {
      const [frontId, backId] = params.file!.replace('.zip', '').split('_')
      const front = findCourse(state, frontId)
      const back = backId ? findCourse(state, backId) : null
      return new Reply(200, runtimePackage(titleOf(front, back), front, back))
    },
  },
  signedIn: {
    'GET /api/directory/search': search,
    'PUT /api/directory/:id/favourite': ({ state, params, account }) => {
      findCourse(state, params.id).club.favouritedBy.add(account.id)
    },
    'DELETE /api/directory/:id/favourite': ({ state, params, account }) => {
      findCourse(state, params.id).club.favouritedBy.delete(account.id)
    },
    'GET /api/directory/:id/course': (call): DirectoryCourse => {
      const { front, back, holes } = frontAndBack(call)
      return {
        id: front.id,
        backCourseId: back?.id ?? null,
        title: titleOf(front, back),
        favourited: front.club.favouritedBy.has(call.account.id),
        ...playability(front, holes),
        osm: { osmType: 'way', osmId: osmWayOf(front) },
        osmFreshness: osmFreshness(front),
        footprint: footprint(front),
        cityCenter: latLon(front),
        ...playerCard(front, back),
      }
    },
    'GET /api/directory/:id/osm-freshness': ({ state, params }) =>
      osmFreshness(findCourse(state, params.id)),
    'GET /api/directory/:id/geometry': call => {
      const { front, back, holes } = frontAndBack(call)
      const geometry = geometryOf(front)
      const behind = back ? mappedFeatures(back, holes.slice(front.holes.length)) : []
      return { ...geometry, features: [...geometry.features, ...behind] }
    },
    'GET /api/directory/:id/user-courses': ({ state, params, account }) => ({
      items: state.publishedCourses
        .filter(version => version.directoryCourseId === params.id)
        .map(({ id, ownerId, versions }) => ({
          id,
          isPlayable: isOut(versions),
          isMine: ownerId === account.id,
          ownerName: state.accounts.find(one => one.id === ownerId)?.displayName ?? '',
          holeCount: findCourse(state, params.id).holes.length,
        })),
    }),
    'GET /api/directory/:id/nines-to-play': ({ state, params }) => ({
      nines: ninesOf(state, findCourse(state, params.id)).map(nine => ({
        courseId: nine.id,
        name: nameOf(nine),
        holes: nine.holes.length,
        par: parOf(nine),
      })),
    }),
    'GET /api/directory/:id/hole-layout': async call => {
      const { front, back } = frontAndBack(call)
      if (back) return ninesLayoutOf(front, back)
      return holeLayoutOf(front, await canvasOf(call.state, front, call.address))
    },
    'GET /api/directory/:id/runtime-package': call => {
      const { front, back } = frontAndBack(call)
      if (front.stage === 'waiting') {
        return { ready: false, reason: 'terrain_not_built', error: 'The terrain is not built yet' }
      }
      const file = back ? `${front.id}_${back.id}` : front.id
      if (!call.state.packages.has(file)) {
        call.state.packages.add(file)
        call.announceBuild(front.id)
        return new Reply(200, { ready: false, reason: 'building' }, { 'Retry-After': '1' })
      }
      const downloadUrl = `${call.address}/api/files/runtime-package/${file}.zip`
      return { ready: true, downloadUrl, reason: null, error: null }
    },
  },
}

export const geometryOf = (course: Course): CourseGeometry => ({
  features: mappedFeatures(course),
  bounds: null,
  footprint: footprint(course),
  buildable: buildableOf(course),
  onPolygon: true,
  hasGeometry: course.holes.some(({ line }) => line.length > 0) || course.golf.length > 0,
})

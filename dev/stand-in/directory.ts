/** The course directory as players use it: finding a course and getting it into the game. */
import { strToU8, zipSync } from 'fflate'
import { type Course, cardField, findCourse, holesPlayed } from './courses'
import { type Call, Refusal, Reply, type RouteGroup } from './routing'
import type { State } from './state'

const white = { r: 1, g: 1, b: 1, a: 1 }
const teskland = { code: 'TL', name: 'Teskland', aliases: ['TL'] }
const bounds = { south: 56, west: -3, north: 57, east: -2 }

const nameOf = (course: Course) =>
  String(cardField(course, 'courses', course.id, 'name', course.name))
export const parOf = ({ holes }: Course) => holes.reduce((sum, { par }) => sum + par, 0)
export const latLon = ({
  frame: {
    center: [lon, lat],
  },
}: Course) => ({ lat, lon })

const playability = (course: Course) => {
  const isBuilt = course.stage !== 'waiting'
  return {
    playableHoles: isBuilt ? course.holes.length : 0,
    physicalHoles: course.holes.length,
    notPlayableReason: isBuilt ? null : 'terrain_not_built',
    buildable: { ok: true, reason: null },
    terrainCached: isBuilt,
    terrainAvailable: true,
  }
}

export const footprint = (course: Course) => ({
  center: latLon(course),
  innerMeters: course.frame.canvasSize,
  outerMeters: course.frame.outerCanvasSize,
  source: 'holes',
  terrainBuilt: course.stage !== 'waiting',
  terrainPlayable: course.stage !== 'waiting',
})

const listing = (course: Course) => ({
  id: course.id,
  name: nameOf(course),
  holeCount: course.holes.length,
  parTotal: parOf(course),
  ...playability(course),
})

const ninesOf = (state: State, { club, isNine }: Course) =>
  isNine ? state.courses.filter(one => one.club === club && one.isNine) : []

function hit(state: State, course: Course, accountId: string) {
  const nines = ninesOf(state, course)
  const { club } = course
  return {
    ...listing(course),
    ...(nines.length > 0 && {
      name: club.name,
      holeCount: nines.reduce((sum, nine) => sum + nine.holes.length, 0),
      parTotal: nines.reduce((sum, nine) => sum + parOf(nine), 0),
    }),
    clubId: club.id,
    clubName: club.name,
    city: club.city,
    state: null,
    country: teskland.name,
    address: `1 Fairway Road, ${club.city}`,
    ...latLon(course),
    altitudeM: 12,
    designer: 'A. Tesk',
    favourited: club.favouritedBy.has(accountId),
    osm: null,
    versions: state.publishedCourses
      .filter(version => version.directoryCourseId === course.id)
      .map(({ id, title, ownerId }) => ({
        id,
        courseId: course.id,
        title,
        verified: false,
        holeCount: course.holes.length,
        ownerName: state.accounts.find(account => account.id === ownerId)?.displayName ?? '',
        isMine: ownerId === accountId,
      })),
    courses: null,
    nines: nines.length > 0 ? nines.map(listing) : null,
    facilities: null,
  }
}

type Hit = ReturnType<typeof hit>

/** The filters that have another name or meaning than the field they look at. */
const filters = new Map<string, (found: Hit, value: string) => boolean>([
  ['favouritesOnly', found => found.favourited],
  ['mine', found => found.versions.some(version => version.isMine)],
  ['hasUserVersion', found => found.versions.length > 0],
  ['playableNow', found => (found.playableHoles ?? 0) > 0],
  ['holes', (found, value) => found.holeCount === Number(value)],
  ['fantasy', (_, value) => value !== 'only'],
])

function passes(found: Hit, [key, value]: [string, string]): boolean {
  const special = filters.get(key)
  if (special) return special(found, value)
  const field = Object.hasOwn(found, key) ? found[key as keyof Hit] : null
  return typeof field !== 'string' || field.toLowerCase().includes(value.toLowerCase())
}

const searchText = ({ name, clubName, city }: Hit) => `${name} ${clubName} ${city}`.toLowerCase()

const frontAndBack = ({ state, params, query }: Call) => {
  const front = findCourse(state, params.id)
  const back = query.get('back') ? findCourse(state, query.get('back')) : null
  return { front, back, holes: holesPlayed(front, back) }
}

/** The card as players see it, with the corrections made to it. */
export const playerCard = (course: Course, holes = course.holes) => ({
  holes: holes.map(hole => ({
    number: hole.number,
    par: cardField(course, 'holes', hole.id, 'par', hole.par),
    handicapIndex: cardField(course, 'holes', hole.id, 'handicap', hole.handicap),
    yardages: [{ teeId: 'White', yardage: hole.yards }],
  })),
  teeBoxes: [
    { teeId: 'White', color: white, isCombo: false, courseRating: null, slopeRating: null },
  ],
})

export const directoryRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/runtime-package/:file': ({ state, params }) => {
      const [frontId, backId] = params.file!.replace('.zip', '').split('_')
      const front = findCourse(state, frontId)
      return new Reply(200, packageZip(front, backId ? findCourse(state, backId) : null))
    },
  },
  signedIn: {
    'GET /api/directory/search': ({ state, query, account }) => {
      const { name = '', limit = '10', offset = '0', ...given } = Object.fromEntries(query)
      const words = name.toLowerCase().split(/\s+/)
      const found = state.courses
        // A club of two nines is one listing, that of its first nine.
        .filter(course => !course.isNine || ninesOf(state, course)[0] === course)
        .map(course => hit(state, course, account.id))
        .filter(one => words.every(word => searchText(one).includes(word)))
        .filter(one => Object.entries(given).every(filter => passes(one, filter)))
      const start = Number(offset)
      return { items: found.slice(start, start + Number(limit)), total: found.length }
    },
    'GET /api/directory/regions': () => ({ items: [{ ...teskland, bounds }] }),
    'GET /api/directory/regions/here': ({ state }) => ({ position: latLon(state.courses[0]!) }),
    'GET /api/directory/regions/cities': ({ state, query }) => ({
      items: citiesLike(state, query.get('q')),
    }),
    'GET /api/directory/regions/:country': () => ({ items: [] }),
    'GET /api/directory/regions/:country/cities': ({ state, query }) => ({
      items: citiesLike(state, query.get('q')),
    }),
    'POST /api/directory/regions/:country/cities': ({ state, body }) => {
      if (typeof body.name !== 'string') throw new Refusal(400, 'A name is needed', 'bad_request')
      const city = { id: state.nextId('city'), name: body.name, lat: body.lat, lon: body.lon }
      state.cities.push(city)
      return { city }
    },
    'GET /api/directory/geocode/search': ({ state, query }) => ({
      places: citiesLike(state, query.get('q')).map(({ name, lat, lon }) => ({
        lat,
        lon,
        address: null,
        label: `${name}, ${teskland.name}`,
        city: name,
        postcode: null,
      })),
    }),

    'PUT /api/directory/:id/favourite': ({ state, params, account }) => {
      findCourse(state, params.id).club.favouritedBy.add(account.id)
    },
    'DELETE /api/directory/:id/favourite': ({ state, params, account }) => {
      findCourse(state, params.id).club.favouritedBy.delete(account.id)
    },
    'GET /api/directory/:id/course': call => {
      const { front, back, holes } = frontAndBack(call)
      return {
        id: front.id,
        backCourseId: back?.id ?? null,
        title: back ? `${nameOf(front)} and ${nameOf(back)}` : nameOf(front),
        favourited: front.club.favouritedBy.has(call.account.id),
        ...playability(front),
        osm: null,
        osmFreshness: null,
        footprint: footprint(front),
        cityCenter: latLon(front),
        ...playerCard(front, holes),
      }
    },
    'GET /api/directory/:id/geometry': call => {
      const { front, holes } = frontAndBack(call)
      return geometryOf(front, holes)
    },
    'GET /api/directory/:id/elevation': ({ state, params }) => {
      const course = findCourse(state, params.id)
      const { center, innerMeters, outerMeters } = footprint(course)
      return { plan: { center, innerMeters, outerMeters }, groups: course.terrain.datasets }
    },
    'GET /api/directory/:id/user-courses': ({ state, params, account }) => ({
      items: state.publishedCourses
        .filter(version => version.directoryCourseId === params.id)
        .map(({ id, ownerId }) => ({
          id,
          isPlayable: true,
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
    'GET /api/directory/:id/hole-layout': call => {
      const { front, holes } = frontAndBack(call)
      return holeLayoutOf(front, holes)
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
    // Nothing is left to measure, so playing needs none of the mapping tools.
    'GET /api/directory/:id/ground-tiles': () => ({ tiles: [], ground: null }),
    'POST /api/directory/ground-tiles/:level/:y/:x': () => undefined,
    'GET /api/directory/:id/water-edges': () => ({ synced: true }),
    'POST /api/directory/:id/water-edges': () => undefined,
    'GET /api/map-layers/courses/:id/trees/store': () => ({ stored: true }),
    'POST /api/map-layers/courses/:id/trees/store': () => undefined,
  },
}

export const geometryOf = (course: Course, holes = course.holes) => ({
  features: holes.map(hole => ({
    type: 'Feature',
    geometry: { type: 'LineString', coordinates: hole.line },
    properties: { kind: 'hole', golf: 'hole', ref: String(hole.number), par: hole.par },
  })),
  bounds: null,
  footprint: footprint(course),
  buildable: { ok: true, reason: null },
  onPolygon: true,
  hasGeometry: true,
})

export const holeLayoutOf = (course: Course, holes = course.holes) => ({
  center: latLon(course),
  holes: holes.map(layoutHole),
  tees: ['White'],
  teeColors: { White: '#ffffff' },
  canvas: null,
  surveyOffset: null,
  shapes: course.golf
    .filter(({ kind, removed }) => mappedKinds.has(kind) && !removed)
    .map(({ kind, rings }) => ({
      golf: kind,
      rings: rings.map(({ points }) => points),
      closed: true,
    })),
  penaltyAreas: [],
})

const citiesLike = ({ cities }: State, text: string | null) =>
  cities
    .filter(({ name }) => name.toLowerCase().includes((text ?? '').toLowerCase()))
    .map(city => ({
      ...city,
      state: null,
      stateCode: null,
      country: teskland.name,
      countryCode: teskland.code,
    }))

/** Shapes that the map knows by the same word, all of them areas. */
const mappedKinds = new Set<string>(['tee', 'green', 'fairway', 'bunker', 'rough'])

function layoutHole({ number, par, yards, line, layout }: Course['holes'][number]) {
  const element = (kind: string, key: string, [lon, lat]: readonly number[], more = {}) => ({
    key,
    kind,
    lon,
    lat,
    ...more,
  })
  const elements = [
    element('teeBox', layout.teeBoxes[0]!.id, line[0]!, { label: 'White' }),
    element('pin', layout.pins[0]!.id, line.at(-1)!, { label: 'thursday', pinDay: 'thursday' }),
  ]
  if (layout.aimPoint) elements.push(element('aimPoint', layout.aimPoint.id, line[1]!))
  return {
    holeNumber: number,
    par,
    cardYardages: { White: yards },
    elements,
    playLine: line,
    yardages: [{ tee: 'White', yards }],
  }
}

function packageZip(front: Course, back: Course | null): Uint8Array {
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters = null } = front.frame
  const metadata = {
    course: {
      id: front.id,
      title: nameOf(front),
      projection: {
        center,
        canvasSizeMeters: canvasSize,
        outerCanvasSizeMeters: outerCanvasSize,
        outputCrs,
        osmShiftMeters,
      },
      holeLayouts: holesPlayed(front, back).map(({ layout }) => layout),
    },
  }
  return zipSync({ 'metadata.json': strToU8(JSON.stringify(metadata)) })
}

/** Countries, states, towns and addresses. */
import type { LatLon } from '../../../course/geometry/point'
import type { FoundCity, FoundPlace, Region } from '../../../server/types/directory'
import { Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Club, type Course, latLon } from '../world/course/course'
import { countries, states, type Town } from '../world/course/regions'

const matching = (towns: Town[], text: string | null) =>
  towns.filter(({ name }) => name.toLowerCase().includes((text ?? '').trim().toLowerCase()))

const nameOfRegion = (regions: Region[], code: string | null | undefined) =>
  regions.find(region => region.code === code)?.name ?? null

function foundCity({ country, state, ...town }: Town): FoundCity {
  return {
    ...town,
    state: nameOfRegion(states, state),
    stateCode: state,
    country: nameOfRegion(countries, country) ?? country,
    countryCode: country,
  }
}

export function placeOfClub({ towns }: State, { city }: Club) {
  const town = towns.find(({ name }) => name === city)
  return {
    city,
    state: nameOfRegion(states, town?.state),
    country: nameOfRegion(countries, town?.country),
  }
}

export function kmBetween(a: LatLon, b: LatLon): number {
  const east = (a.lon - b.lon) * Math.cos((a.lat * Math.PI) / 180)
  return Math.hypot(a.lat - b.lat, east) * 111.32
}

export const townsWithoutCourse = ({ courses, towns }: State) =>
  towns.filter(town => !courses.some(course => kmBetween(town, latLon(course)) < 2))

const streets = ['Fairway Road', 'Mill Lane', 'Harbour Street', 'Club Drive', 'Church Hill']

/** Every street runs through every town. */
function placesLike({ towns, courses }: State, text: string): FoundPlace[] {
  const words = text
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean)
  const streetsOf = (town: Town) =>
    streets.map((street, index): FoundPlace => {
      const number = /\d+/.exec(text)?.[0]
      const address = number ? `${street} ${number}` : street
      return {
        lat: town.lat + index * 0.002,
        lon: town.lon - index * 0.002,
        address,
        label: `${address}, ${town.name}`,
        city: town.name,
        postcode: String(70000 + Math.round(town.lat * 100)),
      }
    })
  const townPlace = ({ name, lat, lon }: Town): FoundPlace => ({
    lat,
    lon,
    address: null,
    label: name,
    city: name,
    postcode: null,
    bounds: { minLat: lat - 0.03, maxLat: lat + 0.03, minLon: lon - 0.05, maxLon: lon + 0.05 },
  })
  const coursePlace = (course: Course): FoundPlace => ({
    ...latLon(course),
    address: null,
    label: [...new Set([course.club.name, course.name])].join(', '),
    city: course.club.city,
    postcode: null,
  })
  return [
    ...towns.flatMap(town => [townPlace(town), ...streetsOf(town)]),
    ...courses.map(coursePlace),
  ].filter(({ label }) =>
    words.every(word => /^\d+$/.test(word) || label.toLowerCase().includes(word)),
  )
}

const regions = '/api/directory/regions'

export const placeRoutes: RouteGroup = {
  signedIn: {
    [`GET ${regions}`]: () => ({ items: countries }),
    [`GET ${regions}/here`]: ({ state }) => {
      const { lat, lon } = state.towns[0]!
      return { position: { lat, lon } }
    },
    [`GET ${regions}/cities`]: ({ state, query }) => ({
      items: matching(state.towns, query.get('q'))
        .filter(({ country }) => !query.get('country') || country === query.get('country'))
        .slice(0, 20)
        .map(foundCity),
    }),
    [`GET ${regions}/:country`]: ({ params }) => ({ items: params.country === 'TL' ? states : [] }),
    [`GET ${regions}/:country/cities`]: ({ state, params, query }) => ({
      items: matching(state.towns, query.get('q'))
        .filter(({ country }) => country === params.country)
        .filter(town => !query.get('state') || town.state === query.get('state'))
        .map(({ id, name, lat, lon }) => ({ id, name, lat, lon })),
    }),
    [`POST ${regions}/:country/cities`]: ({ state, params, body }) => {
      const { name, state: stateCode = null, lat, lon } = body ?? {}
      if (typeof name !== 'string') throw new Refusal(400, 'A name is needed', 'bad_request')
      const town: Town = {
        id: state.nextId('city'),
        name,
        lat,
        lon,
        country: params.country!,
        state: stateCode,
      }
      state.towns = [...state.towns.filter(one => one.id || one.name !== name), town]
      return { city: { id: town.id, name } }
    },
    'GET /api/directory/geocode/search': ({ state, query }) => {
      const places = placesLike(state, query.get('q') ?? '')
      const near = { lat: Number(query.get('lat')), lon: Number(query.get('lon')) }
      if (query.has('lat')) places.sort((a, b) => kmBetween(a, near) - kmBetween(b, near))
      return { places: places.slice(0, 8) }
    },
  },
}

/** The server's index of OpenStreetMap's golf courses; it knows those of the directory. */

import { notFound } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Course, latLon } from '../world/course/course'
import { footprint, geometryOf } from './directory'
import { osmWayOf } from './hole-layout'
import { kmBetween } from './places'
import { surveyGroups } from './terrain-surveys'

function nearby(course: Course, query: URLSearchParams) {
  const center = latLon(course)
  const here = { lat: Number(query.get('lat')), lon: Number(query.get('lon')) }
  const osmId = osmWayOf(course)
  return {
    osmType: 'way',
    osmId,
    identityId: -osmId,
    name: course.name,
    center,
    bounds: null,
    holesMapped: course.holes.length,
    distanceM: Math.round(kmBetween(here, center) * 1000),
    similarity: 1,
  }
}

function courseOfWay({ courses }: State, { type, way }: Record<string, string>): Course {
  const course = type === 'way' ? courses.find(one => osmWayOf(one) === Number(way)) : undefined
  if (!course) throw notFound('Golf course')
  return course
}

export const osmRoutes: RouteGroup = {
  signedIn: {
    'GET /api/osm/golf-courses': ({ state, query }) => {
      const name = (query.get('name') ?? '').toLowerCase()
      const radiusM = Number(query.get('radiusKm') ?? 25) * 1000
      const items = state.courses
        .map(course => nearby(course, query))
        .filter(found => found.distanceM <= radiusM && found.name.toLowerCase().includes(name))
        .sort((a, b) => a.distanceM - b.distanceM)
        .slice(0, Number(query.get('limit') ?? 20))
      return { indexed: true, items }
    },
    'GET /api/osm/golf-courses/:type/:way/geometry': ({ state, params }) =>
      geometryOf(courseOfWay(state, params)),
    'GET /api/osm/golf-courses/:type/:way/elevation': ({ state, params, address }) => ({
      groups: surveyGroups(footprint(courseOfWay(state, params)), address),
      cached: true,
      stale: false,
      searchedAt: null,
    }),
    'GET /api/osm/context': () => ({ elements: [] }),
  },
}

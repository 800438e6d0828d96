/** What is seen from a course, and the pictures of its ground. */

import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import type { FootprintViewState } from '../../../server/types/directory-course'
import type { LatLon, Ring } from '../../../server/types/place'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { surroundingsOf } from '../world/built-terrain'
import { type Course, findCourse } from '../world/course/course'
import { footprint } from './directory'
import { findBuild } from './terrain-builds'

/** The side of the square round the course that holds a ring. */
function sideAround({ lat, lon }: LatLon, ring: Ring): number {
  const reaches = ring.map(([x, y]) =>
    Math.max(Math.abs(x - lon) * heldMetresPerLonDegree(lat), Math.abs(y - lat) * metresPerDegree),
  )
  return Math.round(2 * Math.max(0, ...reaches))
}

function viewState(state: State, course: Course): FootprintViewState {
  const { center, innerMeters } = footprint(course)
  const { view, surroundings } = course.terrain
  const { outerMeters, horizonMeters } = surroundingsOf(course)
  const built = findBuild(state, course)?.surroundings
  return {
    points: course.holes.flatMap(({ line }) => [...line.slice(0, 1), ...line.slice(-1)]),
    settings: { radiusM: 8000, readableM: 2000, objectM: 8, marginM: 100 },
    playKey: `${course.id}-${course.revision}`,
    surroundings: {
      mode: surroundings?.mode ?? 'auto',
      innerMeters,
      outerMeters,
      horizonMeters,
    },
    view: view && {
      extentMeters: sideAround(center, view.detail),
      horizonSideMeters: sideAround(center, view.horizon),
      detail: view.detail,
      stale: false,
    },
    built: built
      ? {
          current: built.outerMeters === outerMeters && built.horizonMeters === horizonMeters,
          extentMeters: built.outerMeters,
          horizonMeters: built.horizonMeters,
        }
      : null,
  }
}

export const terrainRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/canvas': ({ state, params }) => footprint(findCourse(state, params.id)),
    'POST /api/terrain/courses/:id/imagery': ({ state, params }) => {
      const build = findBuild(state, findCourse(state, params.id))
      if (build) build.record = { ...build.record, hasOverlays: true }
    },
    'GET /api/terrain/courses/:id/view': ({ state, params }) =>
      viewState(state, findCourse(state, params.id)),
    'POST /api/terrain/courses/:id/view': ({ state, params, body }) => {
      const course = findCourse(state, params.id)
      course.terrain.view = { detail: body.detail.ring, horizon: body.horizon.ring }
      return viewState(state, course)
    },
  },
}

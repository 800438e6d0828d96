/** What is seen from a course, and the pictures of its ground. */

import { footprint } from './directory'
import type { RouteGroup } from './routing'
import { findBuild } from './terrain-builds'
import { type Course, findCourse } from './world/course/course'

function viewState(course: Course) {
  const { innerMeters, outerMeters } = footprint(course)
  const { view } = course.terrain
  return {
    points: course.holes.flatMap(({ line }) => [line[0], line.at(-1)]),
    settings: { radiusM: 8000, readableM: 2000, objectM: 8, marginM: 100 },
    playKey: `${course.id}-${course.revision}`,
    surroundings: { mode: 'auto', innerMeters, outerMeters, horizonMeters: null },
    view: view && {
      extentMeters: outerMeters,
      horizonSideMeters: outerMeters,
      detail: view.detail,
      stale: false,
    },
    built:
      course.stage === 'waiting'
        ? null
        : { current: true, extentMeters: outerMeters, horizonMeters: null },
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
      viewState(findCourse(state, params.id)),
    'POST /api/terrain/courses/:id/view': ({ state, params, body }) => {
      const course = findCourse(state, params.id)
      course.terrain.view = { detail: body.detail.ring }
      return viewState(course)
    },
  },
}

/** Turning a design of the editor project into a course of the studio. */

import { latLon } from './directory'
import { holeLayoutOf } from './hole-layout'
import type { Call, RouteGroup } from './routing'
import { type Course, findCourse } from './world/course/course'

const savedVersions = [
  { versionNumber: 2, at: '2026-04-02T12:00:00.000Z', lastImport: true },
  { versionNumber: 1, at: '2026-04-01T12:00:00.000Z', lastImport: false },
]

/** The design has no shapes of its own here: it looks like the course it was made for. */
function designOf({ state, params }: Call): Course {
  const published = state.publishedCourses.find(({ id }) => id === params.id)
  return findCourse(state, published?.directoryCourseId ?? params.id)
}

function joinPreview(call: Call) {
  const course = designOf(call)
  const into = findCourse(call.state, call.query.get('into') ?? course.id)
  const holes = course.holes.map(({ number, par, line }) => ({
    number,
    par,
    tees: [line[0]],
    pins: [line.at(-1)],
  }))
  const change = call.query.get('whole') ? 'added' : 'merged'
  return {
    into: { id: into.id, name: into.name },
    refused: null,
    map: {
      shapes: course.golf.map(({ id, kind, rings }) => ({
        id,
        kind,
        change,
        rings: rings.map(({ points }) => points),
      })),
      holes: { now: holes, after: holes },
      trees: { added: [], removed: [] },
    },
    filed: 'draft',
    missing: [],
    layoutChanges: 0,
    trees: { theirs: 0, replaced: 0 },
    buildings: 0,
  }
}

export const conversionRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/ue5-converted': ({ state, params }) => ({
      converted: state.conversions.get(params.id!) ?? null,
    }),
    'GET /api/directory/:id/ue5-versions': call => {
      const { holes, golf } = designOf(call)
      const counts = { holesLaidOut: holes.length, shapes: golf.length }
      return {
        versions: savedVersions.map(version => ({ ...version, ...counts })),
        changesSince: 0,
      }
    },
    'GET /api/directory/:id/ue5-versions/:version/preview': call => {
      const course = designOf(call)
      const { holes, shapes } = holeLayoutOf(course)
      return { center: latLon(course), areas: [], shapes, trees: [], holes }
    },
    'GET /api/directory/:id/ue5-world': call => {
      const { lat, lon } = latLon(designOf(call))
      const box = { minLon: lon - 0.02, minLat: lat - 0.01, maxLon: lon + 0.02, maxLat: lat + 0.01 }
      return { map: { box, features: [], points: [], trees: [] } }
    },
    'GET /api/directory/:id/ue5-join': joinPreview,
    'POST /api/directory/:id/ue5-join': call => {
      const into = findCourse(call.state, call.body?.into ?? designOf(call).id).id
      call.state.conversions.set(call.params.id!, { id: into, kept: false })
      return { into }
    },
    'POST /api/directory/:id/ue5-keep': call => {
      const { id } = designOf(call)
      call.state.conversions.set(call.params.id!, { id, kept: true })
      return { id }
    },
    'POST /api/directory/:id/ue5-start-from': () => undefined,
    'POST /api/directory/:id/ue5-delete-original': call => {
      const { state, params } = call
      const into = state.conversions.get(params.id!)?.id ?? designOf(call).id
      state.publishedCourses = state.publishedCourses.filter(({ id }) => id !== params.id)
      return { into }
    },
  },
}

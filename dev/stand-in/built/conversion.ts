/** Turning a design of the editor project into a course of the studio. */
import type { JoinPreview } from '../../../server/types/directory-ue5'
import { holeLayoutOf } from '../courses/hole-layout'
import type { Call, RouteGroup } from '../routing'
import type { State } from '../state'
import { fileIntoDraft } from '../submits/submits'
import { type Course, findCourse, latLon } from '../world/course/course'
import { joinedShapes, treesAround, worldAround } from './joining'

/** Tesk Links, where the design lies that is listed as a course of its own. */
const realCourseId = '00000000-0000-4000-8000-000100000001'

const savedVersions = [
  { versionNumber: 1, at: '2026-04-01T12:00:00.000Z', lastImport: false },
  { versionNumber: 2, at: '2026-04-02T12:00:00.000Z', lastImport: true },
]

/** A design goes by the id of its course, or of the build that was published from it. */
export const publishedDesign = (state: State, id: string | undefined) =>
  state.publishedCourses.find(one => one.id === id || one.directoryCourseId === id)

function designOf({ state, params }: Call): Course {
  return findCourse(state, publishedDesign(state, params.id)?.directoryCourseId ?? params.id)
}

function realCourseOf(call: Call): Course {
  const design = designOf(call)
  return design.projectId ? findCourse(call.state, realCourseId) : design
}

const holesOf = ({ holes }: Course) =>
  holes.map(({ number, par, line }) => ({
    number,
    par,
    tees: line.slice(0, 1),
    pins: line.slice(-1),
  }))

function joinPreview(call: Call): JoinPreview {
  const course = designOf(call)
  const real = realCourseOf(call)
  const { id, name } = real
  const whole = call.query.has('whole')
  const added = treesAround(course, 260, 185)
  return {
    into: { id, name },
    refused: null,
    map: {
      shapes: joinedShapes(course, real, whole),
      holes: { now: holesOf(real), after: holesOf(course) },
      trees: { added, removed: treesAround(course, 40, 190) },
    },
    filed: 'draft',
    missing: ['hole 7 has no stroke index', 'the white tees have no rating'],
    layoutChanges: course.holes.length * 2,
    trees: { theirs: added.length, replaced: 40 },
    buildings: 1,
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
    'GET /api/directory/:id/ue5-world': call => ({ map: worldAround(realCourseOf(call)) }),
    'GET /api/directory/:id/ue5-join': joinPreview,
    'POST /api/directory/:id/ue5-join': call => {
      const { state, params, account, body } = call
      const course = realCourseOf(call)
      const shapes = joinedShapes(designOf(call), course, body.whole === true)
        .filter(({ change }) => change === 'added')
        .map(({ kind, rings }) => ({ kind, rings }))
      fileIntoDraft(course, account.id, { op: 'ue5Shapes', shapes })
      state.conversions.set(params.id!, { id: course.id, kept: false })
      return { into: course.id }
    },
    'POST /api/directory/:id/ue5-keep': call => {
      const { id } = designOf(call)
      call.state.conversions.set(call.params.id!, { id, kept: true })
      return { id }
    },
    'POST /api/directory/:id/ue5-start-from': () => undefined,
    'POST /api/directory/:id/ue5-delete-original': call => {
      const { state, params } = call
      const into = state.conversions.get(params.id!)?.id ?? realCourseOf(call).id
      const design = publishedDesign(state, params.id)
      state.publishedCourses = state.publishedCourses.filter(one => one !== design)
      return { into }
    },
  },
}

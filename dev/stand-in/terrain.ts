/** Terrain builds of a course, and what is seen from it. */

import { footprint } from './directory'
import { notFound, type RouteGroup } from './routing'
import { uploadAddress } from './uploads'
import { type Course, findCourse } from './world/course/course'

function viewState(course: Course) {
  const { innerMeters, outerMeters } = footprint(course)
  const { view } = course.terrain
  return {
    points: course.holes.flatMap(({ line }) => [line[0], line.at(-1)]),
    settings: {},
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
    'POST /api/directory/:id/elevation/datasets': ({ state, params, body }) => {
      const { datasets } = findCourse(state, params.id).terrain
      const { label, items } = body
      const group = { datasetKey: state.nextId('dataset'), sourceLabel: label, items }
      datasets.push(group)
      return group
    },
    'GET /api/directory/:id/terrain-build': ({ state, params, query }) => {
      const { build } = findCourse(state, params.id).terrain
      const wanted = query.get('datasetKey') ?? build?.datasetKey
      return { build: build?.isComplete && build.datasetKey === wanted ? build.record : null }
    },
    'POST /api/directory/:id/terrain-builds': ({ state, params, body, address }) => {
      const course = findCourse(state, params.id)
      const id = state.nextId('terrain')
      const { datasetKey, files = [] } = body
      course.terrain.build = { id, datasetKey, isComplete: false, record: {} }
      return {
        buildId: id,
        uploads: (files as { fileName: string }[]).map(({ fileName }) => {
          const key = `${id}/${fileName}`
          return { uploadUrl: uploadAddress(address, key), s3Uri: `s3://stand-in/${key}` }
        }),
      }
    },
    'POST /api/directory/:id/terrain-builds/:build/complete': ({
      state,
      params,
      body,
      announceBuild,
    }) => {
      const course = findCourse(state, params.id)
      const { build } = course.terrain
      if (!build || build.id !== params.build) throw notFound('Terrain build')
      if (body.error) {
        course.terrain.build = null
        return { build: null }
      }
      const { files, minMax, outputCrs } = body
      const { datasetKey } = build
      build.record = { sourceLabel: 'Stand-in terrain', datasetKey, files, minMax, outputCrs }
      build.isComplete = true
      if (course.stage === 'waiting') course.stage = 'ready'
      announceBuild(course.id)
      return { build: build.record }
    },
    'GET /api/terrain/courses/:id/imagery': () => {
      throw notFound('Imagery')
    },
    'POST /api/terrain/courses/:id/imagery': () => undefined,
    'GET /api/terrain/courses/:id/view': ({ state, params }) =>
      viewState(findCourse(state, params.id)),
    'POST /api/terrain/courses/:id/view': ({ state, params, body }) => {
      const course = findCourse(state, params.id)
      course.terrain.view = { detail: body.detail.ring }
      return viewState(course)
    },
  },
}

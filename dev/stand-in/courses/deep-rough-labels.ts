/** The courses on which administrators label deep rough. */
import type { DeepRoughLabel, DeepRoughLabelList } from '../../../server/types/deep-rough-labels'
import { notFound, Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import { findCourse } from '../world/course/course'
import { labelConvention, labelCourse, labelOf } from '../world/course/label-courses'

export const deepRoughLabelRoutes: RouteGroup = {
  admin: {
    'GET /api/deep-rough-labels': ({ state }): DeepRoughLabelList => ({
      labels: state.labelCourses.map(labelOf),
      ...labelConvention,
    }),
    'POST /api/deep-rough-labels': ({ state, body }) => {
      const { sourceCourseId, datasetWorld } = body
      const source = findCourse(state, sourceCourseId)
      if (state.labelCourses.some(({ sourceId }) => sourceId === source.id)) {
        return { created: false }
      }
      state.labelCourses.push(
        labelCourse(source, state.labelCourses.length, { datasetWorld: datasetWorld ?? null }),
      )
      return { created: true }
    },
    'PATCH /api/deep-rough-labels/:id': ({
      state,
      params,
      body,
      account,
    }): { label: DeepRoughLabel } => {
      const found = state.labelCourses.find(({ course }) => course.id === params.id)
      if (!found) throw notFound('Label')
      const { status } = body
      if (status !== 'draft' && status !== 'reviewed') {
        throw new Refusal(400, 'A label is a draft or reviewed', 'bad_request')
      }
      const isReviewed = status === 'reviewed'
      Object.assign(found.record, {
        status,
        reviewedAt: isReviewed ? new Date().toISOString() : null,
        reviewedBy: isReviewed ? account.displayName : null,
      })
      return { label: labelOf(found) }
    },
  },
}

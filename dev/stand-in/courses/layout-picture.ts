import type { RouteGroup } from '../routing'
import { routingsOf } from './course-map'
import { canvasOf } from './ground-canvas'

/** The large course whole, for the development page that draws its layout. */
export const layoutPictureRoutes: RouteGroup = {
  everyone: {
    'GET /dev/large-course': async ({ state, address }) => {
      const course = state.courses.find(({ name }) => name === 'Great Heath')!
      const { id, frame, holes, golf, rows, revision } = course
      return {
        courseId: id,
        input: { ...frame, directoryId: id, holeRoutings: routingsOf(course) },
        canvas: await canvasOf(state, course, address),
        shapes: { revision, golf, ...rows },
        layouts: holes.map(({ layout }) => layout),
      }
    },
  },
}

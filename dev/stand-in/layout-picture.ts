import type { RouteGroup } from './routing'

/** The large course whole, for the development page that draws its layout. */
export const layoutPictureRoutes: RouteGroup = {
  everyone: {
    'GET /dev/large-course': ({ state }) => {
      const { id, frame, holes, golf, rows, revision } = state.courses.find(
        ({ name }) => name === 'Great Heath',
      )!
      return {
        courseId: id,
        input: {
          ...frame,
          directoryId: id,
          holeRoutings: holes.map(({ number, par, handicap, line }) => ({
            number,
            par,
            handicap,
            line,
          })),
        },
        shapes: { revision, golf, ...rows },
        layouts: holes.map(({ layout }) => layout),
      }
    },
  },
}

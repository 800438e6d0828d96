import { makeCanvasProjector } from '../course/geometry/canvas-projection'
import { buildCourseLayout } from '../course/layout/build-course-layout'
import { courseSharedEdges } from '../course/layout/curve-fitting'
import type { LayoutOptions } from '../course/layout/layout-options'
import { buildOsmGolf } from '../course/sources/golf/golf-stage'
import { groundBandsFromShapes } from '../course/sources/map/ground-bands'
import { layerSourcesOf } from '../course/sources/map/layer-sources'
import { readMapContext } from '../course/sources/map/read-map-context'
import { generateCourse } from '../dev/course-rows'
import type { Figure } from './figure'

const storedKeys = ['groundBands', 'treeGroundBands', 'boundary', 'parkingTiers']

/** The first layout of a course and the rebuild of one green, against going over its points. */
export async function run(): Promise<Figure[]> {
  const { input, rows } = generateCourse()
  const projector = makeCanvasProjector(input, input.canvasSize, input.osmShiftMeters)
  const projectGround = makeCanvasProjector(input, input.canvasSize)
  const osmCtx = await readMapContext({
    ...input,
    projector,
    source: layerSourcesOf({ syncedAt: rows.revision, layers: rows.map }),
  })
  const golf = rows.golf ?? []
  const options: LayoutOptions = {
    ...osmCtx,
    osmGolf: buildOsmGolf(golf, projector, projectGround),
    groundBands: groundBandsFromShapes(golf, projector, projectGround),
    groundSettings: storedKeys.map(key => ({ key: `${key}.stored`, value: true })),
    unplayedBoundaries: true,
  }
  const build = (given: LayoutOptions) =>
    buildCourseLayout({ vectorGPSObject: {} }, input, input.canvasSize, given)
  const timed = <T>(work: () => T): [number, T] => {
    const start = performance.now()
    const result = work()
    return [performance.now() - start, result]
  }

  const [first, layout] = timed(() => build(options))
  const [again] = timed(() => build(options))
  const sharedEdges = courseSharedEdges(options)
  const osmGolf = options.osmGolf!
  const none = { tees: [], fairways: [], bunkers: [], roughs: [], fringes: [], paths: [] }
  const [part] = timed(() =>
    build({
      clipBounds: osmCtx.clipBounds,
      groundSettings: options.groundSettings,
      osmGolf: {
        ...none,
        greens: osmGolf.greens.slice(0, 1),
        pathLines: [],
        hazards: [],
        holes: [],
        pins: [],
      },
      partOf: { sharedEdges, around: { osmGolf, waterIslandRings: osmCtx.waterIslandRings } },
    }),
  )
  const [floor, points] = timed(() => {
    let count = 0
    for (const feature of layout.features) {
      for (const [x, y] of feature.points) if (Math.hypot(x, y) > 0) count++
    }
    return count
  })
  console.log(
    `layout of ${layout.features.length} shapes: ${first.toFixed(0)} ms, again ${again.toFixed(0)} ms; one green: ${part.toFixed(1)} ms`,
  )
  console.log(`going over its ${points} points alone: ${floor.toFixed(1)} ms`)
  return [{ what: 'first layout of a course', value: first, aim: 1500, unit: 'ms' }]
}

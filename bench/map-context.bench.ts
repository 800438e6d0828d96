import { makeCanvasProjector } from '../course/geometry/canvas-projection'
import { layerSourcesOf } from '../course/sources/map/layer-sources'
import { type MapStage, readMapContext } from '../course/sources/map/read-map-context'
import { generateCourse } from '../dev/course-rows'

/** The surroundings of a course, stage by stage, against merely projecting as many points. */
export async function run(): Promise<void> {
  const { input, rows } = generateCourse()
  const projector = makeCanvasProjector(input, input.canvasSize, input.osmShiftMeters)
  let points = 0
  const counted = (lon: number, lat: number) => {
    points++
    return projector(lon, lat)
  }
  const start = performance.now()
  let stageStart = start
  const times: string[] = []
  await readMapContext({
    ...input,
    projector: counted,
    source: layerSourcesOf({ syncedAt: rows.revision, layers: rows.map }),
    onProgress: () => {
      stageStart = performance.now()
    },
    onStageDone: (stage: MapStage) => {
      times.push(`${stage} ${(performance.now() - stageStart).toFixed(0)}`)
    },
  })
  const total = performance.now() - start

  const floorStart = performance.now()
  for (let point = 0; point < points; point++) projector(8.9, 49.1 + point * 1e-7)
  const floor = performance.now() - floorStart
  console.log(`map context: ${total.toFixed(0)} ms (${times.join(', ')})`)
  console.log(`projecting its ${points} points alone: ${floor.toFixed(0)} ms`)
}

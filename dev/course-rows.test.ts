import { expect, test } from 'vitest'
import { makeCanvasProjector } from '../course/sources/canvas-projection'
import { encodePreparedSources } from '../course/sources/encode-sources'
import { layerSourcesOf } from '../course/sources/layer-sources'
import { readMapContext } from '../course/sources/read-map-context'
import { generateCourse } from './course-rows'

test('the generated course repeats exactly, survives JSON and traces without a failure', async () => {
  const course = generateCourse(7)
  expect(generateCourse(7)).toEqual(course)
  const { input, rows } = JSON.parse(JSON.stringify(course)) as typeof course
  const { buildings, ...others } = rows.map!
  const elements = [buildings!, ...Object.values(others)].reduce(
    (sum, table) => sum + table.elements.length,
    0,
  )
  expect(buildings!.elements.length).toBeGreaterThan(3000)
  expect(elements).toBeGreaterThan(18_000)
  expect(elements).toBeLessThan(24_000)

  const failures: string[] = []
  const context = await readMapContext({
    ...input,
    projector: makeCanvasProjector(input, input.canvasSize, input.osmShiftMeters),
    groundProjector: makeCanvasProjector(input, input.canvasSize),
    source: layerSourcesOf({ syncedAt: rows.revision, layers: rows.map }),
    onStageFailed: (stage, message) => failures.push(`${stage}: ${message}`),
  })
  expect(failures).toEqual([])
  const { houseRings, bridges, waterIslandRings, landmarks } = context
  expect(houseRings.length).toBeGreaterThan(2900)
  expect(new Set(bridges.map(({ origin }) => origin))).toEqual(new Set(['tagged', 'synth']))
  expect(waterIslandRings.length).toBeGreaterThanOrEqual(4)
  expect(landmarks.length).toBeGreaterThan(500)
  encodePreparedSources({ osmCtx: context })
})

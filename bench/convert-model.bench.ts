import { glbFile, sphere } from '../ui/assets/convert/model-files.fixture'
import { nodePorts } from '../ui/assets/convert/node-ports.fixture'
import { runConversion } from '../ui/assets/convert/run-conversion'
import type { Figure } from './figure'

/** The largest model there may be: at first, and again after a change of its material. */
export async function run(): Promise<Figure[]> {
  const ports = nodePorts()
  const files = [await glbFile('ball.glb', sphere(251, 400))]
  let time = 0
  for (const surfaceType of ['wood', 'rock'] as const) {
    const start = performance.now()
    await runConversion(files, { surfaceType }, ports, () => {})
    time = Math.round(performance.now() - start)
    console.log(`${surfaceType === 'wood' ? 'first' : 'again'}: ${time} ms`)
  }
  return [{ what: 'model conversion, again', value: time, aim: 2000, unit: 'ms' }]
}

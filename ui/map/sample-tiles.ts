import { canvasHeightRows, type TiledCanvas } from '../../course/sources/terrain/canvas-heights'
import type { Heightmap16 } from '../../course/sources/terrain/heightmap16'
import { startWorker } from '../frame/start-worker'
import { runInSlices } from './run-in-slices'

/** Unpacks hundreds of tiles beside the page, or in it where workers cannot start. */
export async function sampleTiles(canvas: TiledCanvas): Promise<Heightmap16> {
  const worker = startWorker(
    () =>
      new Worker(new URL('../../workers/canvas-heights.ts', import.meta.url), { type: 'module' }),
  )
  if (!worker) return runInSlices(canvasHeightRows(canvas))
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data)
      // A damaged tile ends here, too.
      worker.onerror = ({ message }) => reject(new Error(message || 'the ground could not be read'))
      worker.postMessage(canvas)
    })
  } finally {
    worker.terminate()
  }
}

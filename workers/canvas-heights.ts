/** Reads the heights of a course's canvas from its terrain tiles. */
import { canvasHeightRows, type TiledCanvas } from '../course/sources/terrain/canvas-heights'

self.onmessage = ({ data }: MessageEvent<TiledCanvas>) => {
  const rows = canvasHeightRows(data)
  let next = rows.next()
  while (!next.done) next = rows.next()
  self.postMessage(next.value, { transfer: [next.value.buffer] })
}

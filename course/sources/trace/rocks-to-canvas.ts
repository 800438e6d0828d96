import type { Projector } from '../../geometry/point'
import type { CanvasRock } from './canvas-rock'
import type { StoredRock } from './source-provider'

/** The rocks that lie on the inner canvas, its edges included. */
export function rocksToCanvas(
  rocks: readonly StoredRock[],
  project: Projector,
  canvasSize: number,
): CanvasRock[] {
  return rocks.flatMap(({ lon, lat, diameterM, heightM, yawDeg, source, kind, lengthM, id }) => {
    const [x, y] = project(lon, lat)
    if (!(x >= 0 && x <= canvasSize && y >= 0 && y <= canvasSize)) return []
    return [
      {
        x,
        y,
        diameterM,
        heightM,
        yawDeg,
        source,
        ...(kind && kind !== 'boulder' && { kind }),
        ...(lengthM && { lengthM }),
        ...(id && { id }),
      },
    ]
  })
}

import { turfSurfaces } from '../course/catalogs/look/look-choices'
import { type TurfKind, turfPreviewPixels } from '../ui/studio/look/turf-model'

const side = 256
const moves = 40
const kinds: Partial<Record<string, TurfKind>> = { rough: 'blades', deep_rough: 'fescue' }

/** One move of a slider for the whole course paints the turf of every surface anew. */
export function run() {
  const pictures = turfSurfaces.map(({ id }, surface) => ({
    kind: kinds[id],
    data: Uint8ClampedArray.from(
      { length: 4 * side * side },
      (_, index) => 40 + ((index * (7 + surface)) % 90),
    ),
  }))
  const times = Array.from({ length: moves }, (_, move) => {
    const start = performance.now()
    for (const { data, kind } of pictures) {
      const look = { dryness: move / moves, warmth: 0.3, cmPerPixel: 110 / side, kind }
      turfPreviewPixels(data, side, side, look)
    }
    return performance.now() - start
  })
  const sorted = times.slice(5).sort((a, b) => a - b)
  console.log(
    `six previews: ${sorted[sorted.length >> 1]!.toFixed(1)} ms, at most ${sorted.at(-1)!.toFixed(1)} ms`,
  )
}

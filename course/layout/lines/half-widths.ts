/** How wide a stream is along its line, from its map tags and from widths measured or set. */
import { meansAlongLine, nodeDistances } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import type { LayoutFeature, WidthSample } from '../layout-document'

export type WidthSources = Pick<
  LayoutFeature,
  'osmTags' | 'strokeWidth' | 'widthSamples' | 'widthSetSamples'
>

export const smallestHalfWidthM = 0.5
const usualWidthM = 2
const sampleReachM = 15
/** Samples farther apart than this say nothing about the water between them. */
const longestSampleGapM = 120
const smoothingReachM = 5

/** The width in metres that the map gives a waterway. */
export function waterwayWidth(tags: LayoutFeature['osmTags']): number | undefined {
  if (!tags?.waterway) return undefined
  const text = (tags.width ?? '').trim().toLowerCase()
  const number = Number.parseFloat(text)
  if (!(number > 0 && Number.isFinite(number))) return undefined
  return /'|ft/.test(text) ? number * 0.3048 : number
}

/** One half width for every point of the line. */
export function halfWidths(line: Line, feature: WidthSources): number[] {
  const { strokeWidth, widthSamples, widthSetSamples } = feature
  const tagWidth = waterwayWidth(feature.osmTags)
  const base = atLeastSmallest((tagWidth ?? strokeWidth ?? usualWidthM) * 0.5)
  const measured =
    tagWidth === undefined && widthSamples?.length
      ? smoothWidths(line, widthSamples, base)
      : line.map(() => base)
  return widthSetSamples?.length ? smoothWidths(line, widthSetSamples, measured) : measured
}

const atLeastSmallest = (halfWidth: number) => Math.max(smallestHalfWidthM, halfWidth)

/** The base gives way to the samples wherever one is near, with a soft change between them. */
function smoothWidths(
  line: Line,
  samples: readonly WidthSample[],
  base: number | readonly number[],
): number[] {
  const raw = line.map((point, index) => {
    const width = nearestWidth(point, samples)
    if (width !== undefined && width > 0) return atLeastSmallest(width * 0.5)
    return atLeastSmallest(typeof base === 'number' ? base : (base[index] ?? 0))
  })
  return meansAlongLine(nodeDistances(line), raw, smoothingReachM).map(atLeastSmallest)
}

function nearestWidth([x, y]: Point, samples: readonly WidthSample[]): number | undefined {
  let nearest = sampleReachM
  let found: number | undefined
  const offer = (distance: number, width: number) => {
    if (found === undefined ? distance <= nearest : distance < nearest) {
      nearest = distance
      found = width
    }
  }
  for (let index = 0; index < samples.length; index++) {
    const [ax, ay, width] = samples[index]!
    const next = samples[index + 1] ?? samples[index]!
    const dx = next[0] - ax
    const dy = next[1] - ay
    // Neither this sample nor its segment to the next can come near.
    if (Math.abs(ax - x) > nearest + Math.abs(dx)) continue
    if (Math.abs(ay - y) > nearest + Math.abs(dy)) continue
    offer(Math.hypot(ax - x, ay - y), width)
    const length = Math.hypot(dx, dy)
    if (!(length > 1e-8 && length <= longestSampleGapM)) continue
    const t = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (length * length)))
    offer(Math.hypot(ax + dx * t - x, ay + dy * t - y), width + (next[2] - width) * t)
  }
  return found
}

import type { AxisBox } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'

/** There are thousands of these around a course, and nobody looks for a single one from afar. */
const detailSurfaces = new Set([
  'houses',
  'trees',
  'landcover',
  'fence',
  'sidewalk',
  'steps',
  'power_line',
  'railway',
])
const hiddenBelowPx = 2
const blockBelowPx = 8

export type LevelOfDetail = 'full' | 'block' | 'hidden'

/** A block is the shape's box in one colour. The radius is that of a dot, else 0. */
export function levelOfDetail(
  { surface, renderType }: LayoutFeature,
  { minX, maxX, minY, maxY }: AxisBox,
  pixelsPerMetre: number,
  isSelected: boolean,
  pointRadius: number,
): LevelOfDetail {
  if (isSelected || !detailSurfaces.has(surface)) return 'full'
  const size = Math.max(maxX - minX, maxY - minY, 2 * pointRadius) * pixelsPerMetre
  if (size < hiddenBelowPx) return 'hidden'
  const isHouse = surface === 'houses' && renderType !== 'point'
  return isHouse && size < blockBelowPx ? 'block' : 'full'
}

/** How shapes of a surface are drawn, as far as the surface alone decides it. */
import { isFenceSurface } from '../../../course/catalogs/surfaces/surface-classes'
import type { RenderType } from '../../../course/layout/layout-document'

const outlineSurfaces = new Set(['trees', 'out_of_bounds', 'hazard', 'course_area'])
const pointSurfaces = new Set(['houses'])
const lineSurfaces = new Set(['fence', 'railway', 'power_line', 'sidewalk', 'steps', 'bridge'])
const lineByDefaultSurfaces = new Set(['river', 'path', 'road'])

/** Areas drawn as an outline without fill. */
export const isOutlineSurface = (surface: string) => outlineSurfaces.has(surface)
export const isPointSurface = (surface: string) => pointSurfaces.has(surface)
/** Never drawn as anything but a line. */
export const isLineSurface = (surface: string) => lineSurfaces.has(surface)
/** Walls, car parks and the areas of trees run straight from node to node. */
export const isStraightSurface = (surface: string) =>
  isFenceSurface(surface) || ['houses', 'parking_tier', 'parking_ramp', 'trees'].includes(surface)
export const isLineByDefaultSurface = (surface: string) => lineByDefaultSurfaces.has(surface)

export function defaultRenderType(surface: string): RenderType {
  if (isLineSurface(surface)) return 'line'
  if (isPointSurface(surface)) return 'point'
  return isLineByDefaultSurface(surface) ? 'line' : 'polygon'
}

export function renderTypeAllowed(surface: string, renderType: RenderType): boolean {
  if (isLineSurface(surface)) return renderType === 'line'
  if (isPointSurface(surface)) return renderType !== 'polygon'
  if (isOutlineSurface(surface)) {
    return renderType === 'polygon' || (surface === 'trees' && renderType === 'point')
  }
  return renderType !== 'point'
}

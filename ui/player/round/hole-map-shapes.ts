/** The course's shapes around a hole, in the order in which they are painted. */
import { curvePathData, ringPathData } from '../../../course/geometry/curve-path'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import { surfaceColours } from '../shared/surface-colours'
import type { HoleMapBox } from './hole-map-view'

export const shotMapColour = (surface: string): string =>
  surfaceColours.get(surface.toLowerCase()) ?? '#888888'

/** They would hide the shots. */
const hiddenSurfaces = new Set(['trees', 'tree', 'houses'])
const outlinedSurfaces = new Set(['out_of_bounds', 'hazard'])

export type MapShape = {
  id: string
  path: string
  colour: string
  isOutline: boolean
  /** In metres, of a road, a fence or a stream. Areas have none. */
  width?: number
}

export function shapesWithin(
  area: HoleMapBox,
  features: readonly LayoutFeature[] = [],
  layers: readonly LayoutLayer[] = [],
): MapShape[] {
  return inPaintOrder(
    features.filter(feature => isDrawn(feature, area)),
    layers,
  ).map(feature => ({
    id: feature.id,
    path: outlineOf(feature),
    colour: shotMapColour(feature.surface),
    isOutline: outlinedSurfaces.has(feature.surface.toLowerCase()),
    width: isArea(feature) ? undefined : (feature.strokeWidth ?? usualLineWidth),
  }))
}

const usualLineWidth = 2
const isArea = ({ renderType }: LayoutFeature) => (renderType ?? 'polygon') === 'polygon'

const isDrawn = (feature: LayoutFeature, area: HoleMapBox): boolean =>
  feature.visible &&
  feature.points.length >= 2 &&
  !hiddenSurfaces.has(feature.surface.toLowerCase()) &&
  reachesInto(feature, area)

/** Compares boxes: a fairway may cross the area, or hold all of it, without a corner inside. */
function reachesInto({ points, bezierControls = [] }: LayoutFeature, area: HoleMapBox): boolean {
  let left = Infinity
  let top = Infinity
  let right = -Infinity
  let bottom = -Infinity
  const include = ([x, y]: Point) => {
    if (x < left) left = x
    if (x > right) right = x
    if (y < top) top = y
    if (y > bottom) bottom = y
  }
  points.forEach(include)
  for (const controls of bezierControls) controls?.forEach(include)
  return (
    right >= area.x &&
    left <= area.x + area.width &&
    bottom >= area.y &&
    top <= area.y + area.height
  )
}

/** Shapes of hidden layers come last, above the others. */
function inPaintOrder(features: LayoutFeature[], layers: readonly LayoutLayer[]): LayoutFeature[] {
  const left = new Map(features.map(feature => [feature.id, feature]))
  const ordered: LayoutFeature[] = []
  for (const { visible, featureIds } of layers) {
    if (!visible) continue
    for (const id of featureIds) {
      const feature = left.get(id)
      if (feature) ordered.push(feature)
      left.delete(id)
    }
  }
  return [...ordered, ...left.values()]
}

function outlineOf(feature: LayoutFeature): string {
  const { points, curveEnabled, curveMode, bezierControls, curveTension, curveSegments } = feature
  const isClosed = isArea(feature)
  const hasControls = curveMode === 'bezier' || curveMode === 'arc'
  return curveEnabled && hasControls && bezierControls
    ? curvePathData(points, bezierControls, isClosed)
    : ringPathData(
        points,
        { enabled: curveEnabled, tension: curveTension, segments: curveSegments },
        isClosed,
      )
}

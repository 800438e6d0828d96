/** The course's shapes around a hole, in the order in which they are painted. */
import { curvePathData, ringPathData } from '../../../course/geometry/curve-path'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/records'
import { surfaceColours } from '../shared/surface-colours'
import type { MapView } from './hole-map-view'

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

export function shapesAround(
  view: MapView,
  features: readonly LayoutFeature[] = [],
  layers: readonly LayoutLayer[] = [],
): MapShape[] {
  return inPaintOrder(
    features.filter(feature => isDrawn(feature, view)),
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

function isDrawn({ visible, points, surface }: LayoutFeature, view: MapView): boolean {
  const right = view.x + view.width
  const bottom = view.y + view.height
  return (
    visible &&
    points.length >= 2 &&
    points.some(([x, y]) => x >= view.x && x <= right && y >= view.y && y <= bottom) &&
    !hiddenSurfaces.has(surface.toLowerCase())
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

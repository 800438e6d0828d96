import { defaultPointRadius } from '../../course/catalogs/surfaces/surface-widths'
import type { Point } from '../../course/geometry/point'
import type { LayoutFeature, RenderType } from '../../course/layout/layout-document'
import { newSplineId } from '../../course/layout/provisional-ids'
import { catmullRomToBezier, straightControls } from './bezier/bezier-controls'
import { surfaceColour } from './canvas/surface-colours'
import { isStraightSurface } from './canvas/surface-kinds'
import type { DrawingSettings } from './drawing-settings'
import type { FeatureUpdates } from './editor-state'
import { nextShapeName, ShapeNames } from './next-shape-name'

type NewShape = {
  surface: string
  renderType: RenderType
  points: readonly Point[]
  layerId: string
  settings: DrawingSettings
  /** The shapes there are, for a name of its own. */
  features: readonly LayoutFeature[]
}

/** The shape that drawing or tracing the points makes. */
export function newShape(input: NewShape): LayoutFeature {
  const { surface, renderType, points, layerId, settings, features } = input
  const { tension, shapeFields } = settings
  const isPoint = renderType === 'point'
  const isCurve = !isPoint && !isStraightSurface(surface)
  return {
    id: newSplineId(),
    name: nextShapeName(surface, new ShapeNames(features)),
    surface,
    color: surfaceColour({ ...shapeFields, surface }),
    points: isPoint ? points.slice(0, 1) : [...points],
    visible: true,
    layerId,
    curveEnabled: isCurve,
    ...(isCurve && {
      curveMode: 'bezier',
      bezierControls: seededControls(points, renderType === 'polygon', settings),
    }),
    curveTension: tension,
    curveSegments: 8,
    renderType,
    ...(renderType === 'line' && {
      strokeWidth: settings.strokeWidth,
      lineCap: settings.lineCap,
    }),
    ...(isPoint && { pointRadius: defaultPointRadius(surface) }),
    ...ownFields(shapeFields),
  }
}

export const seededControls = (
  points: readonly Point[],
  closed: boolean,
  { edgeStyle, tension }: Pick<DrawingSettings, 'edgeStyle' | 'tension'>,
) =>
  edgeStyle === 'curved'
    ? catmullRomToBezier(points, tension, closed)
    : straightControls(points, closed)

/** The colour follows the surface, and the width has a setting of its own. */
function ownFields({ color, strokeWidth, ...fields }: FeatureUpdates): FeatureUpdates {
  const hasValue = ([key, value]: [string, unknown]) =>
    key === 'osmTags' ? Object.keys(value ?? {}).length > 0 : value != null && value !== ''
  return Object.fromEntries(Object.entries(fields).filter(hasValue))
}

/** Stands for the next shape in the panel that sets its fields. */
export const newShapeTemplate = ({
  surface,
  renderType,
  layerId,
  settings: { tension, shapeFields },
}: Pick<NewShape, 'surface' | 'renderType' | 'layerId' | 'settings'>): LayoutFeature => ({
  id: '__draft__',
  name: '__draft__',
  surface,
  color: surfaceColour({ ...shapeFields, surface }),
  points: [],
  visible: true,
  layerId,
  curveEnabled: false,
  curveTension: tension,
  curveSegments: 8,
  renderType,
  ...shapeFields,
})

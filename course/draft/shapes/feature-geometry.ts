import type { LayoutFeature } from '../../layout/layout-document'
import type { CurveRecord } from '../../sources/document/prepared-sources'

type Geometry = Pick<
  LayoutFeature,
  'points' | 'curveEnabled' | 'curveMode' | 'bezierControls' | 'nodeTypes'
>

/** A shape's outline as edits store it. */
export function featureGeometry(shape: Geometry): {
  points: LayoutFeature['points']
  curve: CurveRecord
} {
  const { points, curveEnabled, curveMode, bezierControls, nodeTypes } = shape
  return structuredClone({
    points,
    curve: {
      curveEnabled: !!curveEnabled,
      ...(curveMode && { curveMode }),
      ...(bezierControls && { bezierControls }),
      // A part of a shape still has those of the whole, with which its curve would count as another outline's.
      ...(nodeTypes?.length === points.length && { nodeTypes }),
    },
  })
}

const geometryText = (shape: Geometry) => {
  const { points, curveEnabled, curveMode, bezierControls, nodeTypes } = shape
  return JSON.stringify([points, bezierControls, !!curveEnabled, curveMode, nodeTypes])
}

export const sameFeatureGeometry = (a: Geometry, b: Geometry) => geometryText(a) === geometryText(b)

import { memo } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { featurePathData, riverBandPathData, shapeCentroid } from './shape-outline'
import {
  featureStyle,
  lineCapOf,
  lineStrokeLayers,
  notPlayedDash,
  outlineStrokeWidth,
  pointRadiusOf,
} from './shape-style'

type Look = {
  /** That of the layer. */
  opacity?: number
  /** Of outlines, in metres; lines are drawn at their own width. */
  strokeWidth: number
}

export const FeatureShape = memo(function FeatureShape({
  feature,
  opacity = 1,
  strokeWidth,
}: Look & { feature: LayoutFeature }) {
  const style = featureStyle(feature, opacity)
  const width = outlineStrokeWidth(feature, strokeWidth)
  const outline = {
    fill: style.fill ?? 'none',
    fillOpacity: style.fill ? style.fillOpacity : undefined,
    stroke: style.stroke,
    strokeOpacity: style.strokeOpacity,
    strokeWidth: width,
  }
  if (style.kind === 'point') {
    const centre = shapeCentroid(feature)
    if (!centre) return null
    return <circle cx={centre[0]} cy={centre[1]} r={pointRadiusOf(feature)} {...outline} />
  }
  const path = featurePathData(feature)
  if (!path) return null
  const band = riverBandPathData(feature)
  if (band) return <path d={band} fill={style.stroke} fillOpacity={style.strokeOpacity} />
  if (style.kind === 'line') {
    return lineStrokeLayers(feature, style).map(layer => (
      <path
        key={layer.width}
        d={path}
        fill="none"
        stroke={layer.colour}
        strokeWidth={layer.width}
        strokeOpacity={style.strokeOpacity}
        strokeLinecap={lineCapOf(feature)}
        strokeLinejoin="round"
      />
    ))
  }
  return (
    <path
      d={path}
      {...outline}
      strokeLinejoin="round"
      strokeDasharray={
        style.dashed ? notPlayedDash.map(length => length * width).join(' ') : undefined
      }
    />
  )
})

export function FeatureShapes({
  features,
  ...look
}: Look & { features: readonly LayoutFeature[] }) {
  return features.map(feature => <FeatureShape key={feature.id} feature={feature} {...look} />)
}

import type { LayoutFeature } from '../../../course/layout/layout-document'
import { perRecord } from '../per-record'
import { featurePathData, riverBandPathData, shapeCentroid } from './shape-outline'
import {
  featureStyle,
  lineCapOf,
  lineStrokeLayers,
  lineStrokeWidth,
  notPlayedDash,
  outlineStrokeWidth,
  pointRadiusOf,
} from './shape-style'

export type ShapeLook = {
  selectedFeatureIds: ReadonlySet<string>
  layerOpacityById: ReadonlyMap<string, number>
  /** Outline widths in metres. */
  featureStrokeWidth: number
  selectedFeatureStrokeWidth: number
}

const selectionColour = '#ffffff'

const parsed = (write: (shape: LayoutFeature) => string) =>
  perRecord((shape: LayoutFeature) => {
    const text = write(shape)
    return text ? new Path2D(text) : null
  })
const pathOf = parsed(featurePathData)
const bandOf = parsed(riverBandPathData)

export const styleOf = (shape: LayoutFeature, look: ShapeLook, isSelected: boolean) =>
  featureStyle(shape, look.layerOpacityById.get(shape.layerId) ?? 1, isSelected)

/** One shape, on a context that takes canvas metres. */
export function paintShape(
  context: CanvasRenderingContext2D,
  shape: LayoutFeature,
  look: ShapeLook,
): void {
  const isSelected = look.selectedFeatureIds.has(shape.id)
  const style = styleOf(shape, look, isSelected)
  const width = outlineStrokeWidth(
    shape,
    isSelected ? look.selectedFeatureStrokeWidth : look.featureStrokeWidth,
  )
  const stroke = (path: Path2D | null, colour: string, lineWidth: number) => {
    context.strokeStyle = colour
    context.lineWidth = lineWidth
    if (path) context.stroke(path)
    else context.stroke()
  }

  if (style.kind === 'point') {
    const centre = shapeCentroid(shape)
    if (!centre) return
    context.beginPath()
    context.arc(...centre, pointRadiusOf(shape), 0, 2 * Math.PI)
    context.globalAlpha = style.fillOpacity
    context.fillStyle = style.fill ?? style.stroke
    context.fill()
    context.globalAlpha = style.strokeOpacity
    stroke(null, style.stroke, width)
    return
  }
  const path = pathOf(shape)
  if (!path) return
  if (style.kind === 'line') {
    context.globalAlpha = style.strokeOpacity
    const band = bandOf(shape)
    if (band) {
      if (isSelected) stroke(band, selectionColour, 2 * width)
      context.fillStyle = style.stroke
      context.fill(band)
      return
    }
    context.lineCap = lineCapOf(shape)
    if (isSelected) stroke(path, selectionColour, lineStrokeWidth(shape) + 2 * width)
    for (const layer of lineStrokeLayers(shape, style)) stroke(path, layer.colour, layer.width)
    context.lineCap = 'butt'
    return
  }
  if (style.fill) {
    context.globalAlpha = style.fillOpacity
    context.fillStyle = style.fill
    context.fill(path)
  }
  context.globalAlpha = style.strokeOpacity
  if (style.dashed) context.setLineDash(notPlayedDash.map(length => length * width))
  stroke(path, style.stroke, width)
  if (style.dashed) context.setLineDash([])
}

/** Drawn over everything, so that shapes above do not hide what is selected. */
export function paintSelection(
  context: CanvasRenderingContext2D,
  shape: LayoutFeature,
  look: ShapeLook,
): void {
  const path = (shape.renderType ?? 'polygon') === 'polygon' && pathOf(shape)
  if (!path) {
    paintShape(context, shape, look)
    return
  }
  context.globalAlpha = 1
  context.strokeStyle = selectionColour
  context.lineWidth = outlineStrokeWidth(shape, look.selectedFeatureStrokeWidth)
  context.stroke(path)
}

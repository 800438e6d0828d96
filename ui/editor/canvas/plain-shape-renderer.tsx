import { memo, useEffect, useRef } from 'react'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/records'
import type { ValueStore } from '../../frame/value-store'
import type { ImageryOverlay } from '../../map/canvas-assets'
import type { EditorViewport } from '../editor-state'
import { perRecord } from '../per-record'
import { featurePathData, riverBandPathData, shapeCentroid } from './shape-outline'
import {
  featureStyle,
  lineStrokeLayers,
  outlineStrokeWidth,
  pointRadiusOf,
  type ShapeStyle,
} from './shape-style'

export interface CanvasRendererProps {
  className?: string
  size: number
  viewOrigin: number
  viewExtent: number
  viewportStore: ValueStore<EditorViewport>
  /** In paint order. */
  features: readonly LayoutFeature[]
  selectedFeatureIds: ReadonlySet<string>
  activeFeatureIds?: ReadonlySet<string>
  layerOpacityById: ReadonlyMap<string, number>
  featureStrokeWidth: number
  selectedFeatureStrokeWidth: number
  overlays: readonly ImageryOverlay[]
  shapesShift?: ValueStore<Point | null>
  slidLayerIds?: ReadonlySet<string>
}

const pathOf = perRecord((shape: LayoutFeature) => {
  const path = new Path2D(riverBandPathData(shape) || featurePathData(shape))
  const centre = shape.renderType === 'point' && shapeCentroid(shape)
  if (centre) path.arc(...centre, pointRadiusOf(shape), 0, 2 * Math.PI)
  return path
})

/** Draws every shape anew for each frame, without the pictures under them. */
export const PlainShapeRenderer = memo(function PlainShapeRenderer(props: CanvasRendererProps) {
  const element = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const canvas = element.current!
    let frame = 0
    const ask = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        draw(canvas, props)
      })
    }
    ask()
    const observer = new ResizeObserver(ask)
    observer.observe(canvas)
    const stop = props.viewportStore.subscribe(ask)
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      stop()
    }
  }, [props])
  return <canvas ref={element} className={props.className} />
})

function draw(canvas: HTMLCanvasElement, props: CanvasRendererProps) {
  const { viewOrigin, viewExtent, viewportStore, features } = props
  const context = canvas.getContext('2d')
  const { clientWidth: width, clientHeight: height } = canvas
  if (!context || width === 0 || height === 0) return
  canvas.width = width
  canvas.height = height
  const fit = Math.min(width, height) / viewExtent
  const { panX, panY, zoom } = viewportStore.get()
  const left = fit * (panX - viewOrigin) + (width - fit * viewExtent) / 2
  const top = fit * (panY - viewOrigin) + (height - fit * viewExtent) / 2
  context.setTransform(fit * zoom, 0, 0, fit * zoom, left, top)
  context.lineJoin = 'round'
  for (const shape of features) {
    const isSelected = props.selectedFeatureIds.has(shape.id)
    const opacity = props.layerOpacityById.get(shape.layerId) ?? 1
    const outline = isSelected ? props.selectedFeatureStrokeWidth : props.featureStrokeWidth
    drawShape(context, shape, featureStyle(shape, opacity, isSelected), outline)
  }
}

function drawShape(
  context: CanvasRenderingContext2D,
  shape: LayoutFeature,
  style: ShapeStyle,
  outline: number,
) {
  const path = pathOf(shape)
  context.globalAlpha = style.kind === 'line' ? style.strokeOpacity : style.fillOpacity
  context.fillStyle = style.fill ?? style.stroke
  if (style.fill || riverBandPathData(shape)) context.fill(path)
  const lines =
    style.kind === 'line'
      ? lineStrokeLayers(shape, style)
      : [{ colour: style.stroke, width: outlineStrokeWidth(shape, outline) }]
  if (style.kind !== 'line') context.globalAlpha = style.strokeOpacity
  if (riverBandPathData(shape)) return
  for (const { colour, width } of lines) {
    context.strokeStyle = colour
    context.lineWidth = width
    context.stroke(path)
  }
}

/** Draws a built layout as it stands, bottom layer first, in canvas metres. */

import type { HoleLayout, LayoutDocument, LayoutFeature } from '../../course/layout/layout-document'
import { riverOutline } from '../../course/layout/lines/river-outline'

export interface LayoutView {
  /** The canvas point in the middle of the picture. */
  x: number
  y: number
  /** Pixels for each metre. */
  scale: number
}

export function drawLayout(
  canvas: HTMLCanvasElement,
  { layers, features, layouts }: LayoutDocument,
  view: LayoutView,
): void {
  const context = canvas.getContext('2d')!
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.fillStyle = '#003000'
  context.fillRect(0, 0, canvas.width, canvas.height)
  const { scale } = view
  const [left, top] = [canvas.width / 2 - view.x * scale, canvas.height / 2 - view.y * scale]
  context.setTransform(scale, 0, 0, scale, left, top)
  const byId = new Map(features.map(feature => [feature.id, feature]))
  for (const { featureIds } of layers) {
    for (const id of featureIds) drawFeature(context, byId.get(id)!, scale)
  }
  for (const hole of layouts) drawHole(context, hole, scale)
}

type Outline = Pick<LayoutFeature, 'points'> & Partial<LayoutFeature>

function pathOf({ points, bezierControls, curveEnabled, renderType }: Outline): Path2D {
  const path = new Path2D()
  const isLine = renderType === 'line'
  const [start, ...others] = points
  path.moveTo(...start!)
  for (const [segment, [x, y]] of [...others, ...(isLine ? [] : [start!])].entries()) {
    const [c1, c2] = (curveEnabled && bezierControls?.[segment]) || []
    if (c1 && c2) path.bezierCurveTo(...c1, ...c2, x, y)
    else path.lineTo(x, y)
  }
  return path
}

function drawFeature(context: CanvasRenderingContext2D, feature: LayoutFeature, scale: number) {
  const { points, color, renderType, strokeWidth = 1, surface, pointRadius = 2 } = feature
  context.fillStyle = context.strokeStyle = color
  if (renderType === 'point') {
    const [x, y] = points[0]!
    context.beginPath()
    context.arc(x, y, Math.min(pointRadius, 4 / scale), 0, 2 * Math.PI)
    context.fill()
  } else if (renderType === 'line') {
    const river = riverOutline(feature)
    if (river) {
      context.fill(pathOf({ points: river }))
      return
    }
    context.lineWidth = strokeWidth
    context.lineJoin = 'round'
    context.lineCap = feature.lineCap ?? 'butt'
    context.stroke(pathOf(feature))
  } else if (surface === 'out_of_bounds' || surface.includes('hazard')) {
    context.lineWidth = 1.5 / scale
    context.stroke(pathOf(feature))
  } else {
    context.fill(pathOf(feature))
  }
}

function drawHole(context: CanvasRenderingContext2D, hole: HoleLayout, scale: number) {
  const { teeBoxes, aimPoint, pins, playLine, holeNumber } = hole
  const dot = ({ x, y }: { x: number; y: number }, color: string) => {
    context.fillStyle = color
    context.beginPath()
    context.arc(x, y, 4 / scale, 0, 2 * Math.PI)
    context.fill()
  }
  if (playLine) {
    context.strokeStyle = 'rgb(255 255 255 / 60%)'
    context.lineWidth = 1 / scale
    context.beginPath()
    for (const [x, y] of playLine) context.lineTo(x, y)
    context.stroke()
  }
  for (const tee of teeBoxes) dot(tee, '#fff')
  if (aimPoint) dot(aimPoint, '#ffd400')
  for (const pin of pins) dot(pin, '#f00')
  const start = teeBoxes[0]
  if (!start) return
  context.fillStyle = '#fff'
  context.font = `${14 / scale}px sans-serif`
  context.fillText(String(holeNumber), start.x + 6 / scale, start.y)
}

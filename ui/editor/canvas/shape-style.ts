/** The paint of a shape: colours, widths, ends and dashes. Widths are metres. */
import { defaultPointRadius } from '../../../course/catalogs/surfaces/surface-widths'
import type { LayoutFeature, RenderType } from '../../../course/layout/layout-document'
import { isOutlineSurface } from './surface-kinds'

/**
 * Made by featureStyle for one shape and one state of selection. A null fill goes with a fill
 * opacity of 0, and dashed is left out rather than set to false.
 */
export interface ShapeStyle {
  kind: RenderType
  fill: string | null
  fillOpacity: number
  stroke: string
  strokeOpacity: number
  dashed?: true
}

/** Areas without fill are told by a stronger edge. */
export const outlineFactor = 2.5
/**
 * Applies only to the surfaces in widenedLines.
 */
const leastLineWidth = 2
const widenedLines = new Set(['fence', 'railway', 'power_line'])
const bridgeDeckColour = '#4a3b26'
const bridgeInnerShare = 0.6
const yellowHazardColour = '#ffff00'
const selectedColour = '#ffffff'
const notPlayedOpacity = 0.55

/** In outline widths. */
export const notPlayedDash: readonly [dash: number, gap: number] = [4, 3]

const isOutlineArea = ({ renderType = 'polygon', surface }: LayoutFeature) =>
  renderType === 'polygon' && isOutlineSurface(surface)

export function featureStyle(
  shape: LayoutFeature,
  layerOpacity: number,
  selected = false,
): ShapeStyle {
  const { renderType: kind = 'polygon', color, opacity: ownOpacity = 1 } = shape
  const isYellow = shape.surface === 'hazard' && shape.hazardType === 'yellow'
  const colour = isYellow ? yellowHazardColour : color.startsWith('#') ? color : `#${color}`
  // The layer's and the shape's own opacity multiply, held between 0 and 1: 0.5 and 0.8 give 0.4.
  const opacity = Math.min(1, Math.max(0, layerOpacity * ownOpacity))
  // Lines leave here, so neither selection nor not being played changes their style.
  if (kind === 'line') {
    return { kind, fill: null, fillOpacity: 0, stroke: colour, strokeOpacity: opacity }
  }
  const isOutline = isOutlineArea(shape)
  const isDashed = !!shape.notPlayed && !selected
  return {
    kind,
    fill: isOutline ? null : colour,
    fillOpacity: isOutline ? 0 : opacity,
    stroke: selected ? selectedColour : colour,
    strokeOpacity: isDashed ? notPlayedOpacity : 1,
    ...(isDashed && { dashed: true }),
  }
}

/**
 * An outline of 2 becomes 5 for an area without fill.
 */
export const outlineStrokeWidth = (shape: LayoutFeature, width: number) =>
  isOutlineArea(shape) ? width * outlineFactor : width

export function lineStrokeWidth({ surface, strokeWidth = 2 }: LayoutFeature): number {
  // A fence of 1 is drawn 2 wide, while a sidewalk of 1 stays 1.
  return widenedLines.has(surface) ? Math.max(leastLineWidth, strokeWidth) : strokeWidth
}

/** Drawn one over the other. */
export function lineStrokeLayers(
  shape: LayoutFeature,
  { stroke }: Pick<ShapeStyle, 'stroke'>,
): { colour: string; width: number }[] {
  const width = lineStrokeWidth(shape)
  if (shape.surface !== 'bridge') return [{ colour: stroke, width }]
  // The narrower stroke must come last: on a bridge of 4 it covers 2.4 and leaves 0.8 of the dark
  // colour showing on each side.
  return [
    { colour: bridgeDeckColour, width },
    { colour: stroke, width: width * bridgeInnerShare },
  ]
}

export const lineCapOf = ({ surface, lineCap = 'round' }: LayoutFeature) =>
  surface === 'bridge' ? 'butt' : lineCap

export const pointRadiusOf = ({ surface, pointRadius }: LayoutFeature) =>
  pointRadius ?? defaultPointRadius(surface)

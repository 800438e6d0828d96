/**
 * The pieces that shapes are written with in a course's drawing. The game reads the texts, so
 * their order and spelling are fixed: one element a line, values in double quotes.
 */
import { defaultPointRadius } from '../catalogs/surfaces/surface-widths'
import { curvePathData, ringPathData } from '../geometry/curve-path'
import type { LayoutFeature } from '../layout/layout-document'

const entities: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

export const escapeSvgText = (text: string) =>
  text.replace(/[&<>"']/g, character => entities[character]!)

/** With its leading blank; nothing for a value that is missing. */
export const attribute = (name: string, value: string | number | null | undefined) =>
  value === undefined || value === null ? '' : ` ${name}="${escapeSvgText(String(value))}"`

/** The name as an id; two shapes may share one. */
export const shapeNameKey = (name: string) => name.replace(/[^A-Za-z0-9_-]/g, '_')

export const svgElement = (
  tag: 'circle' | 'path',
  { name }: LayoutFeature,
  ...attributes: string[]
) => `      <${tag} id="${shapeNameKey(name)}"${attributes.join('')} />`

export type LayerOpacities = ReadonlyMap<string, number>

const colourOf = ({ color }: LayoutFeature) => (color.startsWith('#') ? color : `#${color}`)
const opacityOf = ({ layerId, opacity = 1 }: LayoutFeature, layers: LayerOpacities) =>
  (layers.get(layerId) ?? 1) * opacity

export const fillAttributes = (
  shape: LayoutFeature,
  layers: LayerOpacities,
  colour = colourOf(shape),
) => attribute('fill', colour) + attribute('fill-opacity', opacityOf(shape, layers))

/** Areas without fill have the same edge whatever their own width. */
const areaEdge = { strokeWidth: 4, lineCap: 'round' } as const

export function strokeAttributes(
  shape: LayoutFeature,
  layers: LayerOpacities,
  { strokeWidth = 2, lineCap = 'round' }: Pick<LayoutFeature, 'strokeWidth' | 'lineCap'> = shape,
): string {
  return (
    attribute('fill', 'none') +
    attribute('stroke', colourOf(shape)) +
    attribute('stroke-opacity', opacityOf(shape, layers)) +
    attribute('stroke-width', strokeWidth) +
    attribute('stroke-linecap', lineCap) +
    attribute('stroke-linejoin', 'round')
  )
}

export const outlineAttributes = (shape: LayoutFeature, layers: LayerOpacities) =>
  strokeAttributes(shape, layers, areaEdge)

export function circleAttributes({ points, pointRadius, surface }: LayoutFeature): string {
  const mean = (axis: 0 | 1) =>
    (points.reduce((sum, point) => sum + point[axis], 0) / points.length).toFixed(2)
  return (
    attribute('cx', mean(0)) +
    attribute('cy', mean(1)) +
    attribute('r', pointRadius ?? defaultPointRadius(surface))
  )
}

export function pathAttribute(shape: LayoutFeature, closed: boolean): string {
  const { points, curveMode, bezierControls, curveEnabled, curveTension, curveSegments } = shape
  const data =
    curveMode === 'bezier' || curveMode === 'arc'
      ? curvePathData(points, bezierControls ?? [], closed)
      : ringPathData(
          points,
          { enabled: curveEnabled, tension: curveTension ?? 0.5, segments: curveSegments ?? 8 },
          closed,
        )
  return attribute('d', data)
}

/**
 * The shapes that the game plays on, cut to its canvas. Courses have thousands of them and an edit
 * changes a few, so that each is remembered: as it was cut, as it was drawn, and as it was read.
 */
import { remembered } from '../draft/remembered'
import { rememberedOf } from '../draft/remembered-of'
import { sampleBezierPath } from '../geometry/bezier'
import { canvasBox, clipRingToBox, isInBox } from '../geometry/canvas-geometry'
import type { AxisBox, Ring } from '../geometry/point'
import type { LayoutFeature, LayoutLayer } from '../layout/records'
import {
  layoutSvgElement,
  layoutSvgLayers,
  type SvgLayer,
  svgEnd,
  svgGroupEnd,
  svgGroupStart,
  svgStart,
} from './layout-svg'
import { type LayoutShape, parseLayoutElement, writeShapesFile } from './shapes-file'

export type PlayedLayout = {
  features: readonly LayoutFeature[]
  layers: readonly LayoutLayer[]
}

const boxMargin = 2
const clipBox = remembered((canvasSize: number, outerCanvasSize: number) =>
  canvasBox(canvasSize, outerCanvasSize, boxMargin),
)

export function clippedLayoutLayers(
  { features, layers }: PlayedLayout,
  canvasSize: number,
  outerCanvasSize = canvasSize,
): SvgLayer[] {
  const box = clipBox(canvasSize, outerCanvasSize)
  const clipped = features.flatMap(shape => clipToBox(shape, box) ?? [])
  return layoutSvgLayers(layers, clipped, (shape, opacities) =>
    elementOf(shape, opacities.get(shape.layerId) ?? 1),
  )
}

export const buildLayoutShapesFile = (
  layout: PlayedLayout,
  canvasSize: number,
  outerCanvasSize = canvasSize,
) => playedLayoutFiles(clippedLayoutLayers(layout, canvasSize, outerCanvasSize), canvasSize).shapes

type WrittenElement = { shape: LayoutShape; line: Uint8Array }
type WrittenLayer = { texts: readonly string[]; elements: WrittenElement[] }

const utf8 = new TextEncoder()
let writtenLayers = new Map<string, WrittenLayer>()

function writtenLayer({ id, elements: texts }: SvgLayer): WrittenLayer {
  const last = writtenLayers.get(id)
  const isSame = last?.texts.length === texts.length
  if (isSame && texts.every((text, index) => text === last.texts[index])) return last
  const known = new Map(last?.texts.map((text, index) => [text, last.elements[index]!]))
  const elements = texts.map(
    text => known.get(text) ?? { shape: parseLayoutElement(text), line: utf8.encode(`${text}\n`) },
  )
  return { texts, elements }
}

/** The shapes file, and the drawing as UTF-8: as one text it would take longer than all the rest. */
export function playedLayoutFiles(layers: readonly SvgLayer[], canvasSize: number) {
  const written = layers.map(writtenLayer)
  writtenLayers = new Map(layers.map(({ id }, index) => [id, written[index]!]))
  const shapes = writeShapesFile({
    canvasSize,
    layers: layers.map(({ name, id }, index) => ({
      name,
      id,
      shapes: written[index]!.elements.map(({ shape }) => shape),
    })),
  })
  const emptyLine = utf8.encode('\n')
  const lines = [
    utf8.encode(`${svgStart(canvasSize)}\n`),
    ...layers.flatMap((layer, index) => {
      const elements = written[index]!.elements.map(({ line }) => line)
      return [
        utf8.encode(`${svgGroupStart(layer)}\n`),
        ...(elements.length > 0 ? elements : [emptyLine]),
        utf8.encode(`${svgGroupEnd}\n`),
      ]
    }),
    ...(layers.length > 0 ? [] : [emptyLine]),
    utf8.encode(svgEnd),
  ]
  return { shapes, svg: joinBytes(lines) }
}

function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

const elementOf = rememberedOf((shape: LayoutFeature, layerOpacity: number) =>
  layoutSvgElement(shape, new Map([[shape.layerId, layerOpacity]])),
)

const neverCut = new Set(['out_of_bounds', 'hazard', 'trees', 'houses'])

/** Null for a shape that lies outside. */
const clipToBox = rememberedOf((shape: LayoutFeature, box: AxisBox): LayoutFeature | null => {
  const { renderType = 'polygon', surface, points } = shape
  if (renderType !== 'polygon' || neverCut.has(surface) || points.length < 3) return shape
  const outline = drawnOutline(shape)
  if (outline.every(point => isInBox(point, box))) return shape
  const cut = clipRingToBox(outline, box)
  if (cut.length < 3) return null
  const { curveMode: _mode, bezierControls: _controls, ...plain } = shape
  return { ...plain, points: cut, curveEnabled: false }
})

function drawnOutline({ points, curveMode, bezierControls, curveSegments }: LayoutFeature): Ring {
  if (curveMode !== 'bezier' || !bezierControls?.length) return points
  // A side without an entry is straight.
  const sides = points.map((_, index) => bezierControls[index] ?? [])
  return sampleBezierPath(points, sides, curveSegments)
}

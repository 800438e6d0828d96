/**
 * The shapes that the game plays on, cut to its canvas. Courses have thousands of them and an edit
 * changes a few, so that each is remembered: as it was cut, as it was drawn, and as it was read.
 */
import { memoizeLatest } from '../basics/memoize-latest'
import { memoizePerRecord } from '../basics/memoize-per-record'
import { sampleBezierPath } from '../geometry/bezier'
import { canvasBox, clipRingToBox, isInBox } from '../geometry/canvas-geometry'
import type { AxisBox, Ring } from '../geometry/point'
import type { LayoutFeature, LayoutLayer } from '../layout/layout-document'
import { joinBytes } from './byte-writer'
import {
  layoutSvgElement,
  layoutSvgLayers,
  type SvgLayer,
  svgEnd,
  svgGroupEnd,
  svgGroupStart,
  svgStart,
} from './layout-svg'
import {
  type LayoutShape,
  parseLayoutElement,
  type ShapesLayer,
  writeShapesFile,
} from './shapes-file'
import { steadyList } from './steady-list'

export type PlayedLayout = {
  features: readonly LayoutFeature[]
  layers: readonly LayoutLayer[]
}

const boxMargin = 2
/**
 * Equal sizes give the same box object again. `clipToBox` takes the box as an argument, so a new
 * one at each call would defeat its memory.
 */
const clipBox = memoizeLatest((canvasSize: number, outerCanvasSize: number) =>
  canvasBox(canvasSize, outerCanvasSize, boxMargin),
)

/**
 * `key` and `shapes` are what `drawn` was made from, kept to tell whether it still holds.
 */
type DrawnLayer = { key: string; shapes: readonly LayoutFeature[]; drawn: SvgLayer[] }

/**
 * By layer id. It is filled anew at each call, so a layer that has left the layout is forgotten.
 */
let drawnLayers = new Map<string, DrawnLayer>()

export function clippedLayoutLayers(
  { features, layers }: PlayedLayout,
  canvasSize: number,
  outerCanvasSize = canvasSize,
): SvgLayer[] {
  const box = clipBox(canvasSize, outerCanvasSize)
  const byId = new Map(features.map(shape => [shape.id, shape]))
  const opacities = new Map(layers.map(({ id, opacity }) => [id, opacity]))
  // The opacities of all layers belong to each key, because a shape takes its opacity from its own
  // `layerId`, which may name another layer than the one that lists it.
  const settings = [canvasSize, outerCanvasSize, ...opacities.values()].join()
  const earlier = drawnLayers
  drawnLayers = new Map()
  return layers.flatMap(layer => {
    // The order of `featureIds` is the order of drawing. An id without a feature is passed over.
    const shapes = layer.featureIds.flatMap(id => byId.get(id) ?? [])
    const key = `${layer.name} ${settings}`
    const known = earlier.get(layer.id)
    // Shapes are compared as records and not by content: an edit has to bring a new record, or the
    // old drawing stays.
    const isSame =
      known?.key === key &&
      known.shapes.length === shapes.length &&
      known.shapes.every((shape, index) => shape === shapes[index])
    const drawn = isSame ? known.drawn : drawLayer(layer, shapes, box, opacities)
    // A reused layer is stored again too, or the next call would no longer find it.
    drawnLayers.set(layer.id, { key, shapes, drawn })
    return drawn
  })
}

/** None when all of its shapes lie outside. */
function drawLayer(
  layer: LayoutLayer,
  shapes: readonly LayoutFeature[],
  box: AxisBox,
  opacities: ReadonlyMap<string, number>,
): SvgLayer[] {
  const inside = shapes.flatMap(shape => clipToBox(shape, box) ?? [])
  // A shape whose `layerId` names no layer is drawn with opacity 1.
  return layoutSvgLayers([layer], inside, shape =>
    elementOf(shape, opacities.get(shape.layerId) ?? 1),
  )
}

export const buildLayoutShapesFile = (
  layout: PlayedLayout,
  canvasSize: number,
  outerCanvasSize = canvasSize,
) => playedLayoutFiles(clippedLayoutLayers(layout, canvasSize, outerCanvasSize), canvasSize).shapes

type WrittenElement = { shape: LayoutShape; line: Uint8Array }
type WrittenLayer = {
  drawn: SvgLayer
  elements: readonly WrittenElement[]
  shapes: ShapesLayer
  svg: Uint8Array
}

const utf8 = new TextEncoder()
const lineOf = (text: string) => utf8.encode(`${text}\n`)
/** By place and name: several layers may share a name. */
let writtenLayers = new Map<string, WrittenLayer>()
const writtenKey = ({ name }: SvgLayer, place: number) => `${place} ${name}`

/**
 * Tries the cheapest way first: the same drawn record, then the same texts in the same order, and
 * last a new layer that takes over each element whose text was there before.
 */
function writtenLayer(drawn: SvgLayer, place: number): WrittenLayer {
  const { name, id, elements: texts } = drawn
  const last = writtenLayers.get(writtenKey(drawn, place))
  if (last?.drawn === drawn) return last
  const lastTexts = last?.drawn.elements ?? []
  const isSame = last?.drawn.id === id && lastTexts.length === texts.length
  // Returns the earlier record itself, although `drawn` is a new one. The steps after this
  // recognise a layer by its record, so an equal copy would be packed again.
  if (isSame && texts.every((text, index) => text === lastTexts[index])) return last
  // Found by text and not by place, so that elements that moved within the layer are not parsed
  // again. Equal texts share one element.
  const known = new Map(lastTexts.map((text, index) => [text, last!.elements[index]!]))
  const elements = texts.map(
    text => known.get(text) ?? { shape: parseLayoutElement(text), line: lineOf(text) },
  )
  const lines = elements.map(({ line }) => line)
  // A layer without elements still gets an empty line between the start and the end of its group.
  return {
    drawn,
    elements,
    shapes: { name, id, shapes: elements.map(({ shape }) => shape) },
    svg: joinBytes([
      lineOf(svgGroupStart(drawn)),
      ...(lines.length > 0 ? lines : [lineOf('')]),
      lineOf(svgGroupEnd),
    ]),
  }
}

const steadyLayers = steadyList<WrittenLayer>()

/** The shapes file, and the drawing as UTF-8: as one text it would take longer than all the rest. */
export function playedLayoutFiles(layers: readonly SvgLayer[], canvasSize: number) {
  // `writtenLayer` reads the map of the previous call, so the map is replaced only afterwards. If
  // an element is refused, the error leaves the earlier map in place.
  const written = steadyLayers(layers.map(writtenLayer))
  writtenLayers = new Map(written.map((layer, place) => [writtenKey(layer.drawn, place), layer]))
  return filesOf(written, canvasSize)
}

/** Megabytes take their time, and many an edit changes no shape. */
const filesOf = memoizeLatest((written: readonly WrittenLayer[], canvasSize: number) => ({
  shapes: writeShapesFile({ canvasSize, layers: written.map(({ shapes }) => shapes) }),
  svg: joinBytes([
    lineOf(svgStart(canvasSize)),
    ...(written.length > 0 ? written.map(({ svg }) => svg) : [lineOf('')]),
    utf8.encode(svgEnd),
  ]),
}))

/**
 * The opacity comes in as a plain number and is put into a map here, since a new map as the
 * argument would never equal the last one.
 */
const elementOf = memoizePerRecord((shape: LayoutFeature, layerOpacity: number) =>
  layoutSvgElement(shape, new Map([[shape.layerId, layerOpacity]])),
)

/**
 * Shapes with these surfaces stay whole, even far outside the box.
 */
const neverCut = new Set(['out_of_bounds', 'hazard', 'trees', 'houses'])

/** Null for a shape that lies outside. */
const clipToBox = memoizePerRecord((shape: LayoutFeature, box: AxisBox): LayoutFeature | null => {
  const { renderType = 'polygon', surface, points } = shape
  if (renderType !== 'polygon' || neverCut.has(surface) || points.length < 3) return shape
  const outline = drawnOutline(shape)
  // The outline is tested as it is drawn, because a Bézier side can swing out of the box while its
  // corners lie inside. A shape that fits is returned as the same record, with its curve.
  if (outline.every(point => isInBox(point, box))) return shape
  const cut = clipRingToBox(outline, box)
  if (cut.length < 3) return null
  // The cut outline already follows the curve, and its corners no longer match the controls, which
  // go by the index of a side. So the curve fields are dropped and the result has straight sides.
  const { curveMode: _mode, bezierControls: _controls, ...plain } = shape
  return { ...plain, points: cut, curveEnabled: false }
})

function drawnOutline({ points, curveMode, bezierControls, curveSegments }: LayoutFeature): Ring {
  if (curveMode !== 'bezier' || !bezierControls?.length) return points
  // A side without an entry is straight.
  const sides = points.map((_, index) => bezierControls[index] ?? [])
  // There is one entry for each point, so the sides still match when the controls are shorter than
  // the points.
  return sampleBezierPath(points, sides, curveSegments)
}

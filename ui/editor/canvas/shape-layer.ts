/** The shapes drawn once, for a picture larger than the view, so that a moving view only shifts it. */
import { boxesMeet, grownBox } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { EditorViewport } from '../editor-state'
import { perRecord } from '../per-record'
import {
  applyTransform,
  boxShown,
  type CanvasTransform,
  type ShownSquare,
  viewTransform,
} from './canvas-transform'
import { levelOfDetail } from './level-of-detail'
import { lineHalfExtent } from './line-half-extent'
import { paintSelection, paintShape, type ShapeLook, styleOf } from './paint-shape'
import { curveOvershoot, shapeBounds } from './shape-bounds'
import { pointRadiusOf } from './shape-style'

export type ShapesInput = ShapeLook &
  ShownSquare & {
    /** In paint order. */
    features: readonly LayoutFeature[]
    /** Those being dragged; they are painted live. */
    activeFeatureIds?: ReadonlySet<string>
    /** The layers that a slide of the whole map moves; all of them when missing. */
    slidLayerIds?: ReadonlySet<string>
  }

/** The visible canvas, in device pixels. */
export type Screen = { width: number; height: number; ratio: number }

/**
 * A share of the screen added on each side: a screen 1000 pixels wide gets 250 left and right, so
 * its picture is 1500 wide.
 */
const layerMargin = 0.25
const cullingPad = 8
const leastBlockOpacity = 0.6
/**
 * Beyond this enlargement the picture no longer counts as covering the view.
 */
const mostStretched = 2
const mostLiveOutlines = 40

/**
 * The result of one build: up to four canvases of equal size and transform, with the input and
 * screen they were made from, which showsInput later compares. A canvas is null when its build had
 * no use for it.
 */
export type ShapeLayer = {
  main: HTMLCanvasElement
  /** What lies over the shapes being dragged. */
  above: HTMLCanvasElement | null
  /** What slides with the pointer. */
  sliding: HTMLCanvasElement | null
  /** The outlines of what is selected, when it is too much to be painted at every frame. */
  selection: HTMLCanvasElement | null
  /**
   * From metres to the picture's pixels, with the margin included, so it differs from the view's
   * own transform.
   */
  transform: CanvasTransform
  /** What the pictures show. */
  input: ShapesInput
  screen: Screen
  counts: { drawn: number; blocks: number; hidden: number }
}

/**
 * Rounded up to whole device pixels, as canvas sizes are whole numbers.
 */
export const marginOf = ({ width, height }: Screen) => ({
  x: Math.ceil(layerMargin * width),
  y: Math.ceil(layerMargin * height),
})

export function layerSize(screen: Screen) {
  const { x, y } = marginOf(screen)
  return { width: screen.width + 2 * x, height: screen.height + 2 * y }
}

const noIds: ReadonlySet<string> = new Set()
/**
 * Sorted, so that two sets with the same ids in another order give the same key.
 */
const idsKey = perRecord((ids: ReadonlySet<string>) => [...ids].sort().join('|'))

/** Shapes being dragged change at every step, but are not in the layer. */
export function sameFeatureList(
  before: readonly LayoutFeature[],
  after: readonly LayoutFeature[],
  activeIds: ReadonlySet<string>,
): boolean {
  if (before === after) return true
  if (before.length !== after.length) return false
  // Order matters, since it is the paint order. A dragged shape may be a new object as long as its
  // id keeps its place in the list.
  return after.every((shape, index) => {
    const old = before[index]!
    return old === shape || (old.id === shape.id && activeIds.has(shape.id))
  })
}

/** Whether the layer still shows what it should, wherever the view is. */
export function showsInput(
  { input: old, screen: oldScreen, sliding }: ShapeLayer,
  input: ShapesInput,
  screen: Screen,
  isSliding: boolean,
): boolean {
  // Id sets are compared by content, but the view extent and the layer opacities by identity: a
  // new object with equal values makes the layer count as outdated.
  const active = input.activeFeatureIds ?? noIds
  return (
    (sliding !== null) === isSliding &&
    screen.width === oldScreen.width &&
    screen.height === oldScreen.height &&
    input.size === old.size &&
    input.viewExtent === old.viewExtent &&
    input.featureStrokeWidth === old.featureStrokeWidth &&
    input.selectedFeatureStrokeWidth === old.selectedFeatureStrokeWidth &&
    input.layerOpacityById === old.layerOpacityById &&
    idsKey(active) === idsKey(old.activeFeatureIds ?? noIds) &&
    idsKey(input.selectedFeatureIds) === idsKey(old.selectedFeatureIds) &&
    sameFeatureList(old.features, input.features, active)
  )
}

/** Where the layer's picture lies on the screen of another view. */
export function placeOf({ transform }: ShapeLayer, view: CanvasTransform) {
  // A picture pixel p shows the place (p - transform.tx) / transform.scale, which the view puts at
  // stretch * p + x. With a layer of scale 2 and tx 250 and a view of scale 4 and tx 100, stretch
  // is 2 and x is 100 - 2 * 250 = -400.
  const stretch = view.scale / transform.scale
  return {
    stretch,
    x: view.tx - stretch * transform.tx,
    y: view.ty - stretch * transform.ty,
  }
}

/**
 * The picture must reach past all four edges of the screen, with half a pixel allowed for
 * rounding. As it is about 1.5 times the screen, zooming out below a stretch of about two thirds
 * always uncovers an edge.
 */
export function coversView(layer: ShapeLayer, view: CanvasTransform, screen: Screen): boolean {
  const { stretch, x, y } = placeOf(layer, view)
  const { width, height } = layer.main
  return (
    stretch <= mostStretched &&
    x <= 0.5 &&
    y <= 0.5 &&
    x + stretch * width >= screen.width - 0.5 &&
    y + stretch * height >= screen.height - 0.5
  )
}

/**
 * True for the view the layer was built for, where the picture starts exactly one margin to the
 * left of and above the screen. Unlike coversView it allows neither a shift nor a stretch beyond
 * rounding.
 */
export function isExact(layer: ShapeLayer, view: CanvasTransform, screen: Screen): boolean {
  const { stretch, x, y } = placeOf(layer, view)
  const margin = marginOf(screen)
  return (
    Math.abs(stretch - 1) <= 1e-6 && Math.abs(x + margin.x) <= 0.5 && Math.abs(y + margin.y) <= 0.5
  )
}

/**
 * Paints every shape that is not being dragged onto the canvas it belongs to, in paint order. The
 * canvases of the layer passed as before are cleared and used again, so that layer must not be
 * drawn after this call. Gives null when the screen or the map has no size.
 */
export function buildShapeLayer(
  before: ShapeLayer | null,
  input: ShapesInput,
  screen: Screen,
  viewport: EditorViewport,
  isSliding: boolean,
): ShapeLayer | null {
  // Written as a negated test so that NaN is refused as well.
  if (!(screen.width > 0 && screen.height > 0 && input.size > 0)) return null
  const { features, activeFeatureIds = noIds, slidLayerIds } = input
  const { width, height } = layerSize(screen)
  const margin = marginOf(screen)
  const { ratio } = screen
  const view = viewTransform(screen.width / ratio, screen.height / ratio, ratio, input, viewport)
  // Only the origin moves by the margin; the scale stays that of the view, so the picture can be
  // shown without resampling.
  const transform = { scale: view.scale, tx: view.tx + margin.x, ty: view.ty + margin.y }
  const blank = (canvas: HTMLCanvasElement | null | undefined) =>
    blankCanvas(canvas, width, height, transform)

  // Shapes after the first dragged one go to the canvas above, so that the dragged ones can be
  // painted between the two pictures. With shapes 0 to 4 and shape 2 dragged, 0 and 1 go to main,
  // 3 and 4 to above.
  const firstActive =
    activeFeatureIds.size > 0 ? features.findIndex(({ id }) => activeFeatureIds.has(id)) : -1
  const main = blank(before?.main)
  const above = firstActive >= 0 ? blank(before?.above) : null
  const sliding = isSliding ? blank(before?.sliding) : null
  const hasManySelected = input.selectedFeatureIds.size > mostLiveOutlines
  const selection = hasManySelected ? blank(before?.selection) : null
  const contexts = {
    main: main.getContext('2d')!,
    above: above?.getContext('2d'),
    sliding: sliding?.getContext('2d'),
    selection: selection?.getContext('2d'),
  }

  // The part of the map on the whole picture, margins included, not just on the screen.
  const shown = boxShown(transform, width, height)
  const counts = { drawn: 0, blocks: 0, hidden: 0 }
  // Divided by the ratio, so the level of detail is judged alike on dense and ordinary displays.
  const pixelsPerMetre = transform.scale / ratio
  for (const [index, shape] of features.entries()) {
    if (activeFeatureIds.has(shape.id)) continue
    // Shapes outside the picture are skipped before any counting, so counts.hidden holds only
    // those too small in detail to be painted.
    if (!boxesMeet(reachOf(shape, input), shown)) continue
    const slides = contexts.sliding && (!slidLayerIds || slidLayerIds.has(shape.layerId))
    // Sliding comes first: a shape that slides goes there even if it lies after a dragged one.
    const context =
      (slides && contexts.sliding) ||
      (firstActive >= 0 && index > firstActive && contexts.above) ||
      contexts.main
    const isSelected = input.selectedFeatureIds.has(shape.id)
    const radius = shape.renderType === 'point' ? pointRadiusOf(shape) : 0
    const bounds = shapeBounds(shape)
    const detail = levelOfDetail(shape, bounds, pixelsPerMetre, isSelected, radius)
    if (detail === 'hidden') {
      counts.hidden++
    } else if (detail === 'block') {
      counts.blocks++
      // The last argument is the length in metres of one pixel before the ratio, the least side of
      // a block.
      paintBlock(context, shape, input, 1 / pixelsPerMetre)
    } else {
      counts.drawn++
      paintShape(context, shape, input)
    }
    // Outside the choice of detail, so a selected shape gets its outline here whichever way it was
    // painted.
    if (isSelected && contexts.selection) paintSelection(contexts.selection, shape, input)
  }
  return { main, above, sliding, selection, transform, input, screen, counts }
}

function blankCanvas(
  before: HTMLCanvasElement | null | undefined,
  width: number,
  height: number,
  transform: CanvasTransform,
): HTMLCanvasElement {
  const canvas = before ?? document.createElement('canvas')
  // Setting a canvas's size clears it and resets its context even when the value is the same, so
  // it is set only on change.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  const context = canvas.getContext('2d')!
  // clearRect follows the current transform, so a canvas used before must go back to plain pixels
  // first or parts of the old picture would stay.
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.clearRect(0, 0, width, height)
  applyTransform(context, transform)
  context.lineJoin = 'round'
  return canvas
}

/** The box that a shape's drawing stays within. */
export function reachOf(shape: LayoutFeature, look: ShapeLook) {
  // The wider of the two stroke widths is taken, so selecting a shape does not change its reach.
  // For an area with widths 2 and 3 and a stroke of 4, the box grows by 3 + 8 + 2 = 13, plus any
  // overshoot of its curve.
  const widest = Math.max(look.featureStrokeWidth, look.selectedFeatureStrokeWidth)
  const half = shape.renderType === 'line' ? lineHalfExtent(shape) : (shape.strokeWidth ?? 0) / 2
  return grownBox(shapeBounds(shape), widest + cullingPad + half + curveOvershoot(shape))
}

function paintBlock(
  context: CanvasRenderingContext2D,
  shape: LayoutFeature,
  look: ShapeLook,
  pixel: number,
) {
  const style = styleOf(shape, look, false)
  const { minX, maxX, minY, maxY } = shapeBounds(shape)
  // A faint area would vanish at this size, so its opacity is raised to at least 0.6; lines keep
  // their own.
  context.globalAlpha =
    style.kind === 'line' ? style.strokeOpacity : Math.max(style.fillOpacity, leastBlockOpacity)
  // The stroke colour is used because areas drawn as outlines have no fill colour.
  context.fillStyle = style.stroke
  // At least one pixel each way, or a straight level line would have a box without height and not
  // show.
  context.fillRect(minX, minY, Math.max(pixel, maxX - minX), Math.max(pixel, maxY - minY))
}

/** Draws one of the layer's pictures; a slide is in metres. */
export function drawLayerPicture(
  context: CanvasRenderingContext2D,
  layer: ShapeLayer,
  picture: HTMLCanvasElement,
  view: CanvasTransform,
  slide: Readonly<Point> = [0, 0],
): void {
  const { stretch, x, y } = placeOf(layer, view)
  // Metres become device pixels through the view's scale, not the layer's: a slide of 10 at scale
  // 3 moves the picture by 30. The transform stays set on the context afterwards.
  context.setTransform(stretch, 0, 0, stretch, x + slide[0] * view.scale, y + slide[1] * view.scale)
  context.globalAlpha = 1
  context.drawImage(picture, 0, 0)
}

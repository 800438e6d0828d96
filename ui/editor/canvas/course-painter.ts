/**
 * Paints the course under the editor's interactive drawing: pictures, then shapes. While the view
 * moves, it only puts together what is drawn already; 160 ms after it stops, all is exact again.
 */
import { boxesMeet } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import type { ValueStore } from '../../frame/value-store'
import type { ImageryOverlay } from '../../map/canvas-assets'
import type { EditorViewport } from '../editor-state'
import {
  applyTransform,
  boxShown,
  type CanvasTransform,
  shownSquare,
  viewTransform,
} from './canvas-transform'
import { drawImageryLayer, type ImageryLayer, updateImageryLayer } from './imagery-layer'
import { paintSelection, paintShape } from './paint-shape'
import {
  buildShapeLayer,
  coversView,
  drawLayerPicture,
  isExact,
  layerSize,
  reachOf,
  type Screen,
  type ShapeLayer,
  type ShapesInput,
  showsInput,
} from './shape-layer'
import { coarsestTiles, tilesInBox } from './tile-index'
import { OverlayPictures, TilePictures } from './tile-pictures'

const settleDelayMs = 160
const quickBuildMs = 12
const restBetweenBuildsMs = 100

/** How far the whole map has been slid, in metres; null while it is not. */
export type ShiftStore = ValueStore<Point | null>

export type PainterInput = ShapesInput & {
  viewportStore: ValueStore<EditorViewport>
  /** In drawing order. */
  overlays: readonly ImageryOverlay[]
  shapesShift?: ShiftStore
}

export class CoursePainter {
  private layer: ShapeLayer | null = null
  private lastBuild = { took: 0, ended: Number.NEGATIVE_INFINITY }
  private isBuiltInMotion = false
  private isSettlePaint = false
  private settle: { timer: ReturnType<typeof setTimeout>; view: string } | null = null
  private frame = 0
  private readonly imagery = new Map<string, ImageryLayer>()
  private readonly tilePictures = new TilePictures(() => this.ask())
  private readonly overlayPictures = new OverlayPictures(() => this.ask())

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private input: PainterInput,
  ) {}

  show(input: PainterInput): void {
    this.input = input
    this.ask()
  }

  /** Paints at the next frame, once however often it is asked. */
  ask(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0
      this.paint()
    })
  }

  end(): void {
    cancelAnimationFrame(this.frame)
    // A picture that still arrives must not start another.
    this.frame = -1
    clearTimeout(this.settle?.timer)
  }

  private screen(): Screen {
    const ratio = window.devicePixelRatio || 1
    const { width, height } = this.canvas.getBoundingClientRect()
    return { width: Math.round(width * ratio), height: Math.round(height * ratio), ratio }
  }

  private build(screen: Screen): ShapeLayer | null {
    const began = performance.now()
    const { viewportStore, shapesShift } = this.input
    const isSliding = !!shapesShift?.get()
    this.layer = buildShapeLayer(this.layer, this.input, screen, viewportStore.get(), isSliding)
    const ended = performance.now()
    this.lastBuild = { took: ended - began, ended }
    this.isBuiltInMotion = false
    return this.layer
  }

  private paint(): void {
    const { canvas, input } = this
    const screen = this.screen()
    const { width, height, ratio } = screen
    if (!(width > 0 && height > 0)) return
    const context = canvas.getContext('2d')
    if (!context) return
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    const view = viewTransform(
      width / ratio,
      height / ratio,
      ratio,
      input,
      input.viewportStore.get(),
    )
    const shift = input.shapesShift?.get() ?? null

    let { layer } = this
    if (!layer || !showsInput(layer, input, screen, shift !== null)) layer = this.build(screen)
    if (!layer) return
    if (!shift && !coversView(layer, view, screen) && this.mayBuildInMotion()) {
      layer = this.build(screen)
      this.isBuiltInMotion = true
      if (!layer) return
    }

    context.setTransform(1, 0, 0, 1, 0, 0)
    context.globalAlpha = 1
    context.clearRect(0, 0, width, height)
    const tiles = this.paintOverlays(context, screen, view)
    drawLayerPicture(context, layer, layer.main, view)
    if (shift && layer.sliding) drawLayerPicture(context, layer, layer.sliding, view, shift)
    this.paintLiveShapes(context, layer, screen, view)
    Object.assign(canvas.dataset, { ...layer.counts, tiles })
    this.settleLater(layer, screen, view)
  }

  private mayBuildInMotion(): boolean {
    const { took, ended } = this.lastBuild
    return took < quickBuildMs && performance.now() - ended >= restBetweenBuildsMs
  }

  /** The shapes being dragged, what lies over them, and the outline of what is selected. */
  private paintLiveShapes(
    context: CanvasRenderingContext2D,
    layer: ShapeLayer,
    { width, height }: Screen,
    view: CanvasTransform,
  ) {
    const { input } = this
    const { features, activeFeatureIds, selectedFeatureIds } = input
    const shown = boxShown(view, width, height)
    const start = () => {
      applyTransform(context, view)
      context.lineJoin = 'round'
    }
    const each = (ids: ReadonlySet<string>, draw: typeof paintShape) => {
      if (ids.size === 0) return
      start()
      for (const shape of features) {
        if (ids.has(shape.id) && boxesMeet(reachOf(shape, input), shown)) {
          draw(context, shape, input)
        }
      }
    }
    if (activeFeatureIds?.size) {
      each(activeFeatureIds, paintShape)
      if (layer.above) drawLayerPicture(context, layer, layer.above, view)
    }
    if (layer.selection) {
      drawLayerPicture(context, layer, layer.selection, view)
      // Those being dragged are selected too, and in no picture.
      if (activeFeatureIds) each(activeFeatureIds, paintSelection)
    } else each(selectedFeatureIds, paintSelection)
    context.globalAlpha = 1
  }

  private settleLater(layer: ShapeLayer, screen: Screen, view: CanvasTransform) {
    const key = [view.scale, view.tx, view.ty].join('|')
    if (this.settle?.view === key) return
    clearTimeout(this.settle?.timer)
    this.settle = null
    // New shapes may have been drawn for this view already, but not the imagery.
    const isSharp = [...this.imagery.values()].every(
      ({ transform }) => Math.abs(transform.scale / view.scale - 1) <= 1e-6,
    )
    if (isSharp && isExact(layer, view, screen) && !this.isBuiltInMotion) return
    const timer = setTimeout(() => {
      this.settle = null
      this.build(this.screen())
      this.isSettlePaint = true
      this.ask()
    }, settleDelayMs)
    this.settle = { timer, view: key }
  }

  /** Returns how many tiles show. */
  private paintOverlays(
    context: CanvasRenderingContext2D,
    screen: Screen,
    view: CanvasTransform,
  ): number {
    const isSettled = this.isSettlePaint
    this.isSettlePaint = false
    const drawn = new Set<string>()
    let isComplete = true
    for (const overlay of this.input.overlays) {
      if (!overlay.visible) continue
      context.globalAlpha = Math.min(1, Math.max(0, overlay.opacity))
      if (overlay.tiles?.length) {
        drawn.add(overlay.id)
        isComplete = this.paintTiles(context, overlay, screen, view, isSettled) && isComplete
      } else if (overlay.url) {
        this.paintPicture(context, overlay, overlay.url, view)
      }
    }
    for (const id of this.imagery.keys()) if (!drawn.has(id)) this.imagery.delete(id)
    this.tilePictures.evict()
    if (!isComplete) this.ask()
    return [...this.imagery.values()].reduce((sum, layer) => sum + layer.drawn.size, 0)
  }

  private paintTiles(
    context: CanvasRenderingContext2D,
    { id, tiles = [], offsetX, offsetY }: ImageryOverlay,
    screen: Screen,
    view: CanvasTransform,
    isSettled: boolean,
  ): boolean {
    const own = {
      scale: view.scale,
      tx: view.tx + view.scale * offsetX,
      ty: view.ty + view.scale * offsetY,
    }
    const { layer, isComplete } = updateImageryLayer(
      this.imagery.get(id),
      tiles,
      { transform: own, visible: screen, layer: layerSize(screen) },
      this.tilePictures,
      isSettled,
    )
    this.imagery.set(id, layer)

    // Coarse tiles all around are there before the view comes to them.
    const { minX, minY, maxX, maxY } = boxShown(own, screen.width, screen.height)
    const [width, height] = [maxX - minX, maxY - minY]
    const around = {
      minX: minX - width,
      maxX: maxX + width,
      minY: minY - height,
      maxY: maxY + height,
    }
    for (const { url } of tilesInBox(tiles, around, 4 / view.scale)) this.tilePictures.get(url)
    for (const { url } of coarsestTiles(tiles)) this.tilePictures.get(url)

    const { origin, extent } = shownSquare(this.input)
    context.save()
    applyTransform(context, view)
    context.beginPath()
    context.rect(origin, origin, extent, extent)
    context.clip()
    drawImageryLayer(context, layer, own)
    context.restore()
    return isComplete
  }

  private paintPicture(
    context: CanvasRenderingContext2D,
    overlay: ImageryOverlay,
    url: string,
    view: CanvasTransform,
  ) {
    const image = this.overlayPictures.get(url)
    if (!image) return
    const { offsetX, offsetY, scale = 1, aspect = 1, rotationDeg = 0 } = overlay
    const width = this.input.size * scale
    const height = width * aspect
    applyTransform(context, view)
    context.translate(offsetX + width / 2, offsetY + height / 2)
    context.rotate((rotationDeg * Math.PI) / 180)
    context.drawImage(image, -width / 2, -height / 2, width, height)
  }
}

/** Draws a converted model on a canvas of its own: one frame for each change, none in between. */
import { SRGBColorSpace, WebGLRenderer } from 'three'
import { type AssetScene, aimCameraAt, loadAssetScene, openingView, showLod } from './asset-scene'
import { addMetalReflections } from './metal-reflections'

const between = (low: number, value: number, high: number) => Math.min(high, Math.max(low, value))

/**
 * Angles, zoom and level of detail are kept even before a model is there, and #draw does nothing
 * until then. The owner has to call close, or the canvas and its drawing context stay.
 */
export class PreviewView {
  readonly #canvas = document.createElement('canvas')
  readonly #renderer: WebGLRenderer
  readonly #resizes: ResizeObserver
  /**
   * A copy, so that turning this view leaves the shared openingView alone.
   */
  readonly #view = { ...openingView, zoom: 1 }
  #asset: AssetScene | undefined
  #lod = 0
  #isClosed = false

  /** Fails on a computer that cannot draw in three dimensions. */
  constructor(place: HTMLElement, label: string) {
    this.#renderer = new WebGLRenderer({ canvas: this.#canvas, antialias: true, alpha: true })
    this.#renderer.outputColorSpace = SRGBColorSpace
    this.#canvas.setAttribute('role', 'img')
    this.#canvas.setAttribute('aria-label', label)
    place.prepend(this.#canvas)
    this.#resizes = new ResizeObserver(() => this.#fit())
    // Observing reports the first size too, so the canvas is fitted without a call here.
    this.#resizes.observe(this.#canvas)
  }

  async load(glb: Uint8Array<ArrayBuffer>): Promise<void> {
    const asset = await loadAssetScene(glb)
    // Closed during the await: close has already run and can't dispose of this asset any more.
    if (this.#isClosed) {
      asset.dispose()
      return
    }
    this.#asset = asset
    addMetalReflections(asset.scene, this.#renderer)
    // The player may have chosen another level while the model was loading.
    showLod(asset, this.#lod)
    this.#fit()
  }

  /** By as many pixels as the pointer went. */
  turn(across: number, down: number): void {
    this.#view.yaw -= across * 0.01
    // From a pitch of 1, dragging 100 pixels down would give 2, which is held at 1.4.
    this.#view.pitch = between(-0.2, this.#view.pitch + down * 0.01, 1.4)
    this.#draw()
  }

  zoomBy(factor: number): void {
    this.#view.zoom = between(0.3, this.#view.zoom * factor, 4)
    this.#draw()
  }

  show(lod: number): void {
    this.#lod = lod
    if (!this.#asset) return
    showLod(this.#asset, lod)
    this.#draw()
  }

  close(): void {
    this.#isClosed = true
    this.#resizes.disconnect()
    this.#asset?.dispose()
    this.#asset = undefined
    this.#renderer.dispose()
    // A browser keeps only a few drawing contexts, and frees forgotten ones late.
    this.#renderer.forceContextLoss()
    this.#canvas.remove()
  }

  #fit(): void {
    const { clientWidth, clientHeight } = this.#canvas
    this.#renderer.setPixelRatio(window.devicePixelRatio || 1)
    // With false the renderer leaves the CSS size alone, so the canvas keeps following its layout.
    this.#renderer.setSize(clientWidth, clientHeight, false)
    if (this.#asset) this.#asset.camera.aspect = clientWidth / Math.max(1, clientHeight)
    this.#draw()
  }

  #draw(): void {
    if (!this.#asset) return
    const { scene, camera, centre, radius } = this.#asset
    const { yaw, pitch, zoom } = this.#view
    aimCameraAt(camera, centre, radius, yaw, pitch, zoom)
    this.#renderer.render(scene, camera)
  }
}

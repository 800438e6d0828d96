/*
 * Draws a model once on a canvas outside the page, with a transparent background, and returns it
 * as WebP bytes within the size limit. Whatever happens on the way, the scene and the drawing
 * context are released at the end.
 */
import { SRGBColorSpace, WebGLRenderer } from 'three'
import { customAssetLimits } from '../../course/sources/map/custom-assets'
import { loadAssetScene } from './asset-scene'
import { addMetalReflections } from './metal-reflections'

/**
 * Tried in this order, so the best has to come first.
 */
const qualities = [0.85, 0.7, 0.5]

export async function drawAssetThumbnail(
  glb: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  const asset = await loadAssetScene(glb)
  const canvas = document.createElement('canvas')
  // Declared out here so that the cleanup can reach it, and still undefined there if starting it
  // failed.
  let renderer: WebGLRenderer | undefined
  try {
    renderer = startRenderer(canvas)
    renderer.setSize(customAssetLimits.thumbnailSize, customAssetLimits.thumbnailSize, false)
    renderer.setClearColor(0x000000, 0)
    renderer.outputColorSpace = SRGBColorSpace
    addMetalReflections(asset.scene, renderer)
    renderer.render(asset.scene, asset.camera)
    // Without the await, the cleanup would run while the canvas is still being encoded.
    return await encodeThumbnail(quality => encodeWebp(canvas, quality))
  } finally {
    asset.dispose()
    renderer?.dispose()
    // A browser keeps only a few drawing contexts, and frees forgotten ones late.
    renderer?.forceContextLoss()
  }
}

const undrawn = "The thumbnail couldn't be drawn"

function startRenderer(canvas: HTMLCanvasElement): WebGLRenderer {
  try {
    // The canvas is read after the drawing, perhaps several times, so its content must outlast the
    // frame.
    return new WebGLRenderer({ canvas, antialias: true, alpha: true, preserveDrawingBuffer: true })
  } catch (cause) {
    throw new Error(undrawn, { cause })
  }
}

/** The best quality that keeps within the limit. */
export async function encodeThumbnail(
  encode: (quality: number) => Promise<Blob | null>,
): Promise<Uint8Array<ArrayBuffer>> {
  // Tells a picture that was too large at each quality from one that never came about.
  let drawn = false
  for (const quality of qualities) {
    const picture = await encode(quality)
    if (!picture) continue
    drawn = true
    if (picture.size <= customAssetLimits.thumbnailMaxBytes) {
      return new Uint8Array(await picture.arrayBuffer())
    }
  }
  throw new Error(drawn ? 'The thumbnail is too large' : undrawn)
}

const encodeWebp = (canvas: HTMLCanvasElement, quality: number) =>
  new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/webp', quality))

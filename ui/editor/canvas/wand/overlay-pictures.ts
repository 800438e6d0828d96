/** Pictures whose pixels are read back. Each is loaded once for the life of the page. */
import { fetchableAddress } from '../../../../bridge/own-schemes'
import type { Picture, PixelMask } from './pixel-regions'
import { maskFromPixels, type PicturePart } from './trace-region'

const sampledSide = 2048
const cropSide = 1280

export interface EncodedPicture {
  /** PNG, without a data prefix. */
  base64: string
  width: number
  height: number
}

/** Simultaneous requests share one load; a failed one is tried again at the next. */
function remembered<Value>(load: (address: string) => Promise<Value>) {
  const known = new Map<string, Promise<Value>>()
  return (address: string): Promise<Value> => {
    const found = known.get(address)
    if (found) return found
    const loading = load(address)
    known.set(address, loading)
    loading.catch(() => known.get(address) === loading && known.delete(address))
    return loading
  }
}

async function loadImage(address: string, isShared: boolean, failure: string) {
  const image = new Image()
  // Without it the pixels could not be read back.
  if (isShared) image.crossOrigin = 'anonymous'
  image.src = fetchableAddress(address)
  await image.decode().catch(() => {
    throw new Error(failure)
  })
  return image
}

function drawn(source: CanvasImageSource, width: number, height: number, failure: string) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(failure)
  context.drawImage(source, 0, 0, width, height)
  return { canvas, context }
}

const scaled = (width: number, height: number, longest: number) => {
  const scale = Math.min(1, longest / Math.max(width, height))
  return [width, height].map(side => Math.max(1, Math.round(side * scale))) as [number, number]
}

export const loadOverlayPicture = remembered(async address => {
  const image = await loadImage(address, true, 'Failed to load overlay image')
  if (image.naturalWidth === 0 || image.naturalHeight === 0) {
    throw new Error('Overlay image has zero dimensions')
  }
  return image
})

export const sampleOverlayImage = remembered(async (address): Promise<Picture> => {
  const image = await loadOverlayPicture(address)
  const [width, height] = scaled(image.naturalWidth, image.naturalHeight, sampledSide)
  const { context } = drawn(image, width, height, 'Could not get 2D context for overlay sampling')
  try {
    return { data: context.getImageData(0, 0, width, height).data, width, height }
  } catch (error) {
    const message = error instanceof Error ? error.message : ''
    throw new Error(`Overlay image is not CORS-readable, cannot sample pixels. ${message}`)
  }
})

const encoded = (canvas: HTMLCanvasElement): EncodedPicture => ({
  base64: canvas.toDataURL('image/png').replace(/^[^,]*,/, ''),
  width: canvas.width,
  height: canvas.height,
})

export const encodeOverlayPng = remembered(async (address): Promise<EncodedPicture> => {
  const { data, width, height } = await sampleOverlayImage(address)
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Could not get 2D context to encode overlay')
  context.putImageData(new ImageData(new Uint8ClampedArray(data), width, height), 0, 0)
  return encoded(canvas)
})

/** A part of the picture at its full detail. */
export async function encodeOverlayCrop(
  address: string,
  { x0, y0, x1, y1 }: PicturePart,
): Promise<EncodedPicture> {
  const image = await loadOverlayPicture(address)
  const side = (from: number, to: number, size: number): [start: number, length: number] => {
    const start = Math.max(0, Math.floor(from * size))
    return [start, Math.max(1, Math.min(size - start, Math.ceil((to - from) * size)))]
  }
  const [left, cropWidth] = side(x0, x1, image.naturalWidth)
  const [top, cropHeight] = side(y0, y1, image.naturalHeight)
  const canvas = document.createElement('canvas')
  ;[canvas.width, canvas.height] = scaled(cropWidth, cropHeight, cropSide)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Could not get 2D context to encode crop')
  context.drawImage(image, left, top, cropWidth, cropHeight, 0, 0, canvas.width, canvas.height)
  return encoded(canvas)
}

export async function loadMaskImage(address: string): Promise<PixelMask | null> {
  const image = await loadImage(address, false, 'Failed to load SAM2 mask image')
  const { naturalWidth: width, naturalHeight: height } = image
  if (width === 0 || height === 0) throw new Error('Mask image has zero dimensions')
  const { context } = drawn(image, width, height, 'Could not get 2D context for mask')
  return maskFromPixels({ data: context.getImageData(0, 0, width, height).data, width, height })
}

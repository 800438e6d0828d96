/** Reads pictures with the browser's own decoders. */
import type { Picture } from '../ui/assets/convert/converter-ports'

/** Graphics hardware wants sides that are powers of two. */
export function textureSide(side: number, maxSize: number): number {
  return Math.min(maxSize, 2 ** Math.floor(Math.log2(Math.max(1, side))))
}

export async function readTexturePixels(picture: Picture, maxSize: number) {
  const canvas = await drawPicture(picture, (width, height) => [
    textureSide(width, maxSize),
    textureSide(height, maxSize),
  ])
  const { width, height } = canvas
  const { data } = contextOf(canvas).getImageData(0, 0, width, height, { colorSpace: 'srgb' })
  return { data: new Uint8Array(data.buffer), width, height }
}

/** PNG, unless the picture can have no clear parts. */
export async function shrinkPicture(picture: Picture, maxSize: number): Promise<Picture> {
  const canvas = await drawPicture(picture, (width, height) => {
    const scale = Math.min(1, maxSize / Math.max(width, height))
    return [width, height].map(side => Math.max(1, Math.round(side * scale))) as [number, number]
  })
  const type = picture.mimeType === 'image/jpeg' ? 'image/jpeg' : 'image/png'
  const blob = await canvas.convertToBlob({ type, quality: 0.9 })
  return { bytes: new Uint8Array(await blob.arrayBuffer()), mimeType: type }
}

async function drawPicture(
  { bytes, mimeType }: Picture,
  sizeFor: (width: number, height: number) => [number, number],
): Promise<OffscreenCanvas> {
  const blob = new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeType })
  const bitmap = await createImageBitmap(blob)
  const [width, height] = sizeFor(bitmap.width, bitmap.height)
  const isSame = width === bitmap.width && height === bitmap.height
  const drawn = isSame
    ? bitmap
    : await createImageBitmap(bitmap, {
        resizeWidth: width,
        resizeHeight: height,
        resizeQuality: 'high',
      })
  const canvas = new OffscreenCanvas(width, height)
  contextOf(canvas).drawImage(drawn, 0, 0)
  bitmap.close()
  drawn.close()
  return canvas
}

function contextOf(canvas: OffscreenCanvas) {
  const context = canvas.getContext('2d', { colorSpace: 'srgb', willReadFrequently: true })
  if (!context) throw new Error('No 2D canvas to read the texture with')
  return context
}

export type TexturePixels = { data: Uint8ClampedArray; width: number; height: number }

const loads = new Map<string, Promise<TexturePixels>>()

/** The pixels of a picture, decoded once for as long as the page lives. */
export function loadLookTexture(url: string): Promise<TexturePixels> {
  let load = loads.get(url)
  if (!load) {
    load = decode(url)
    loads.set(url, load)
    // The next one to ask tries again.
    load.catch(() => loads.delete(url))
  }
  return load
}

async function decode(url: string): Promise<TexturePixels> {
  const image = new Image()
  image.src = url
  await image.decode().catch(() => {
    throw new Error(`could not read ${url}`)
  })
  const { naturalWidth: width, naturalHeight: height } = image
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('no 2D canvas')
  context.drawImage(image, 0, 0)
  return { data: context.getImageData(0, 0, width, height).data, width, height }
}

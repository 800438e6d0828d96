/** The decoded pictures of tiles and overlays. Asking for one that is missing loads it. */
import { pictureAddress } from '../../map/hillshade'

export function loadImage(url: string): Promise<HTMLImageElement | null> {
  return new Promise(resolve => {
    const image = anonymousImage()
    image.onload = () => resolve(image)
    image.onerror = () => resolve(null)
    void load(image, url)
  })
}

async function load(image: HTMLImageElement, url: string) {
  // Without an address, it fails like any other that doesn't load.
  image.src = (await pictureAddress(url)) ?? ''
}

function anonymousImage(): HTMLImageElement {
  const image = new Image()
  // Without it the canvas could not be read back.
  image.crossOrigin = 'anonymous'
  return image
}

const mostTilePictures = 600

/** A line that broke may be back, and nothing else would ask for the picture again. */
const retryMs = 15_000

type TilePicture = { image: HTMLImageElement; isReady: boolean; lastPaint: number }

export class TilePictures {
  /** By address, the last used at the end. */
  private readonly pictures = new Map<string, TilePicture>()
  private paint = 0

  constructor(private readonly onReady: () => void) {}

  get(url: string): HTMLImageElement | null {
    const known = this.pictures.get(url)
    if (known) {
      this.pictures.delete(url)
      this.pictures.set(url, known)
      known.lastPaint = this.paint
      return known.isReady ? known.image : null
    }
    const picture = { image: anonymousImage(), isReady: false, lastPaint: this.paint }
    this.pictures.set(url, picture)
    picture.image.onload = async () => {
      // Decoded here, the picture costs the frame that draws it nothing.
      await picture.image.decode?.().catch(() => {})
      if (this.pictures.get(url) !== picture) return
      picture.isReady = true
      this.onReady()
    }
    picture.image.onerror = () =>
      setTimeout(() => {
        if (this.pictures.get(url) !== picture) return
        this.pictures.delete(url)
        this.onReady()
      }, retryMs)
    picture.image.src = url
    return null
  }

  /** Ends a paint: drops the oldest pictures over the limit, but none that it used. */
  evict(): void {
    for (const [url, { image, lastPaint }] of this.pictures) {
      if (this.pictures.size <= mostTilePictures || lastPaint === this.paint) break
      image.onload = null
      this.pictures.delete(url)
    }
    this.paint++
  }
}

export class OverlayPictures {
  private readonly pictures = new Map<string, HTMLImageElement>()

  constructor(private readonly onReady: () => void) {}

  get(url: string): HTMLImageElement | null {
    const known = this.pictures.get(url)
    if (known) return known.complete && known.naturalWidth > 0 ? known : null
    const image = anonymousImage()
    image.onload = this.onReady
    image.onerror = () =>
      setTimeout(() => {
        this.pictures.delete(url)
        this.onReady()
      }, retryMs)
    void load(image, url)
    this.pictures.set(url, image)
    return null
  }
}

import { useEffect, useRef, useState } from 'react'
import type { turfSurfaces } from '../../../course/catalogs/look/look-choices'
import { lookTexture } from '../look-pictures/look-textures'
import { loadLookTexture } from './load-look-texture'
import { type TurfKind, turfPreviewPixels } from './turf-model'
import styles from './turf-preview.module.css'

export type TurfSurface = (typeof turfSurfaces)[number]

/** `base` is shown until the picture is painted. */
const turfTextures: Readonly<
  Record<TurfSurface['id'], { base: string; widthCm: number; kind: TurfKind }>
> = {
  green: { base: '#5f8a3a', widthCm: 110, kind: 'turf' },
  fairway: { base: '#6a9440', widthCm: 110, kind: 'turf' },
  tee: { base: '#678f3e', widthCm: 110, kind: 'turf' },
  semi_rough: { base: '#5a7f36', widthCm: 64, kind: 'turf' },
  rough: { base: '#4f7031', widthCm: 110, kind: 'blades' },
  deep_rough: { base: '#6b7a3c', widthCm: 110, kind: 'fescue' },
}

type TurfPreviewProps = { surface: TurfSurface; dryness: number; warmth: number }

/** A patch of turf as the game draws it. */
export function TurfPreview({ surface, dryness, warmth }: TurfPreviewProps) {
  const { id, label } = surface
  const { base, widthCm, kind } = turfTextures[id]
  const url = lookTexture('turf', id)
  const canvas = useRef<HTMLCanvasElement>(null)
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    if (!url) return
    let isLeft = false
    let frame = 0
    loadLookTexture(url).then(
      ({ data, width, height }) => {
        if (isLeft) return
        frame = requestAnimationFrame(() => {
          const { current } = canvas
          const context = current?.getContext('2d')
          if (!current || !context) return
          // Setting a canvas's size clears it.
          if (current.width !== width) current.width = width
          if (current.height !== height) current.height = height
          const cmPerPixel = widthCm / width
          const look = { dryness, warmth, cmPerPixel, kind }
          const pixels = turfPreviewPixels(data, width, height, look)
          context.putImageData(new ImageData(pixels, width, height), 0, 0)
          setPainted(true)
        })
      },
      // The base colour and the plain picture stay.
      () => {},
    )
    return () => {
      isLeft = true
      cancelAnimationFrame(frame)
    }
  }, [url, widthCm, kind, dryness, warmth])
  return (
    <div
      role="img"
      aria-label={`${label} preview`}
      title={`${label} as the game draws it at these sliders`}
      className={styles.box}
      style={{ backgroundColor: base, backgroundImage: url && `url("${url}")` }}
      data-dryness={dryness}
      data-warmth={warmth}
      data-painted={painted}
    >
      <canvas ref={canvas} />
    </div>
  )
}

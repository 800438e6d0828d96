/** Stands in for the service that finds what a click on a picture means: it goes by colour. */

import { Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import { decodePng } from './decode-png'
import { encodePng } from './encode-png'

type Picture = ReturnType<typeof decodePng>

const tolerance = 34

/** White wherever the colour of the place goes on, black elsewhere. */
function maskAround({ pixels, width, height, parts }: Picture, startX: number, startY: number) {
  const mask = new Uint8Array(width * height * 3)
  const start = startY * width + startX
  const seed = [0, 1, 2].map(part => pixels[start * parts + part]!)
  const [red, green, blue] = seed as [number, number, number]
  const isAlike = (pixel: number) => {
    const at = pixel * parts
    const [r, g, b] = [pixels[at]! - red, pixels[at + 1]! - green, pixels[at + 2]! - blue]
    return r * r + g * g + b * b <= tolerance * tolerance
  }
  const waiting = [start]
  while (waiting.length > 0) {
    const pixel = waiting.pop()!
    if (mask[pixel * 3] || !isAlike(pixel)) continue
    mask.fill(255, pixel * 3, pixel * 3 + 3)
    const x = pixel % width
    if (x > 0) waiting.push(pixel - 1)
    if (x < width - 1) waiting.push(pixel + 1)
    if (pixel >= width) waiting.push(pixel - width)
    if (pixel < width * (height - 1)) waiting.push(pixel + width)
  }
  return encodePng(mask, width, height)
}

export const segmentRoutes: RouteGroup = {
  everyone: {
    'POST /api/terrain/segment': ({ body }) => {
      const [point] = body.points ?? []
      if (!body.imageBase64 || !point) {
        throw new Refusal(400, 'A picture and a point are needed', 'bad_request')
      }
      const picture = decodePng(Buffer.from(body.imageBase64, 'base64'))
      const inside = (value: number, size: number) => Math.max(0, Math.min(size - 1, value))
      const x = inside(point.x, picture.width)
      const mask = maskAround(picture, x, inside(point.y, picture.height))
      return { mask: `data:image/png;base64,${Buffer.from(mask).toString('base64')}` }
    },
  },
}

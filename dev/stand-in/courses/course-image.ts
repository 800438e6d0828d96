/** The picture that a player gave their course: here a fairway between hills, under a clear sky. */
import { encodePng } from './encode-png'

const width = 480
const height = 270
type Colour = [red: number, green: number, blue: number]

function colourAt(x: number, y: number): Colour {
  const hills = height * (0.45 + 0.06 * Math.sin(x / 60) + 0.04 * Math.sin(x / 23))
  if (y < hills) return [150 + y * 0.5, 190 + y * 0.3, 230]
  const depth = (y - hills) / (height - hills)
  const middle = width / 2 + 60 * Math.sin(depth * 3)
  const isFairway = Math.abs(x - middle) < 20 + 110 * depth
  // Mown in stripes.
  if (isFairway) return Math.floor(depth * 14) % 2 ? [112, 168, 84] : [100, 156, 76]
  return [62 + 20 * depth, 104 + 20 * depth, 58]
}

export function courseImage(): Uint8Array {
  const pixels = new Uint8Array(width * height * 3)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) pixels.set(colourAt(x, y), (y * width + x) * 3)
  }
  return encodePng(pixels, width, height)
}

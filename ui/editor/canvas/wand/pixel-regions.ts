/** Finds connected regions of a picture's pixels. A mask has a byte for each pixel, row by row. */

export interface Picture {
  /** Four bytes a pixel: red, green, blue and opacity. */
  data: Uint8ClampedArray
  width: number
  height: number
}

export interface PixelMask {
  mask: Uint8Array
  width: number
  height: number
}

export interface PixelBounds {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

export interface PixelRegion extends PixelMask {
  count: number
  bounds: PixelBounds
}

export type Colour = readonly [red: number, green: number, blue: number]

const isInside = ({ width, height }: { width: number; height: number }, x: number, y: number) =>
  x >= 0 && y >= 0 && x < width && y < height

/** The mean about the pixel, since single pixels of photographs differ much. */
export function seedColourAt(picture: Picture, x: number, y: number, radius: number): Colour {
  const { data, width } = picture
  const sum = [0, 0, 0]
  let count = 0
  for (let row = y - radius; row <= y + radius; row++) {
    for (let column = x - radius; column <= x + radius; column++) {
      const at = (row * width + column) * 4
      if (!isInside(picture, column, row) || data[at + 3] === 0) continue
      for (const share of [0, 1, 2]) sum[share]! += data[at + share]!
      count++
    }
  }
  const own = (y * width + x) * 4
  const colour = count > 0 ? sum.map(share => share / count) : [...data.slice(own, own + 3)]
  return colour as unknown as Colour
}

/** Every pixel that hangs together with the start by its sides; null past the budget. */
function fill(
  { width, height }: { width: number; height: number },
  start: number,
  takes: (pixel: number) => boolean,
  budget = Number.POSITIVE_INFINITY,
): PixelRegion | null {
  const mask = new Uint8Array(width * height)
  const stack = new Int32Array(width * height)
  const bounds = { minX: width, minY: height, maxX: -1, maxY: -1 }
  let count = 0
  let waiting = 1
  stack[0] = start
  mask[start] = 1
  while (waiting > 0) {
    const pixel = stack[--waiting]!
    if (++count > budget) return null
    const x = pixel % width
    const y = (pixel - x) / width
    if (x < bounds.minX) bounds.minX = x
    if (x > bounds.maxX) bounds.maxX = x
    if (y < bounds.minY) bounds.minY = y
    if (y > bounds.maxY) bounds.maxY = y
    const visit = (next: number) => {
      if (mask[next] || !takes(next)) return
      mask[next] = 1
      stack[waiting++] = next
    }
    if (x > 0) visit(pixel - 1)
    if (x < width - 1) visit(pixel + 1)
    if (y > 0) visit(pixel - width)
    if (y < height - 1) visit(pixel + width)
  }
  return { mask, width, height, count, bounds }
}

/** Null when there is no colour at the start. */
export function colourFloodFill(
  picture: Picture,
  x: number,
  y: number,
  [red, green, blue]: Colour,
  tolerance: number,
  budget: number,
): PixelRegion | 'overflow' | null {
  const { data, width } = picture
  const start = y * width + x
  if (!isInside(picture, x, y) || data[start * 4 + 3] === 0) return null
  const reach = tolerance * tolerance
  const takes = (pixel: number) => {
    const at = pixel * 4
    if (data[at + 3] === 0) return false
    const [r, g, b] = [data[at]! - red, data[at + 1]! - green, data[at + 2]! - blue]
    return r * r + g * g + b * b <= reach
  }
  return fill(picture, start, takes, budget) ?? 'overflow'
}

/** Closes small holes and takes off thin spurs, in place. */
export function cleanupMask({ mask, width, height }: PixelMask, bounds: PixelBounds, n: number) {
  const [x0, x1] = [Math.max(1, bounds.minX - n - 1), Math.min(width - 2, bounds.maxX + n + 1)]
  const [y0, y1] = [Math.max(1, bounds.minY - n - 1), Math.min(height - 2, bounds.maxY + n + 1)]
  if (x1 - x0 < 1 || y1 - y0 < 1) return
  let from = mask
  let to: Uint8Array = new Uint8Array(mask.length)
  const pass = (least: number) => {
    for (let y = y0; y <= y1; y++) {
      for (let x = x0; x <= x1; x++) {
        const at = y * width + x
        let set = 0
        for (const row of [at - width, at, at + width]) {
          set += from[row - 1]! + from[row]! + from[row + 1]!
        }
        to[at] = set >= least ? 1 : 0
      }
    }
    ;[from, to] = [to, from]
  }
  const [dilate, erode] = [1, 9]
  for (const [least, times] of [
    [dilate, n],
    [erode, 2 * n],
    [dilate, n],
  ] as const) {
    for (let time = 0; time < times; time++) pass(least)
  }
}

const farthestPixel = 6

/** The region at the pixel, or at the nearest one set. */
export function isolateRegion(given: PixelMask, x: number, y: number): PixelRegion | null {
  const { mask } = given
  const start = nearestSet(given, x, y)
  return start === null ? null : fill(given, start, pixel => mask[pixel] === 1)
}

function nearestSet(given: PixelMask, x: number, y: number): number | null {
  const { mask, width } = given
  for (let half = 0; half <= farthestPixel; half++) {
    for (let row = y - half; row <= y + half; row++) {
      for (let column = x - half; column <= x + half; column++) {
        const pixel = row * width + column
        if (isInside(given, column, row) && mask[pixel]) return pixel
      }
    }
  }
  return null
}

/** How the game colours turf by its dryness and warmth, worked out on a picture of the turf. */

export type TurfKind = 'turf' | 'blades' | 'fescue'

export type TurfLook = {
  /** 0 is lush, 1 is dormant. */
  dryness: number
  /** -1 is cool, 1 is warm. */
  warmth: number
  cmPerPixel: number
  kind?: TurfKind
  /** How dry this patch is among others. */
  patch?: number
}

type Colour = [red: number, green: number, blue: number]

const turfModel = {
  luminance: [0.212639, 0.7151687, 0.0721923],
  warmthAngle: 0.6283185,
  greyAxis: 0.5773503,
  straw: [1.33, 0.96, 0.4],
  strawLift: 1.2,
  oliveMix: 0.5,
  oliveShare: 0.6,
  shareExponent: 1.6,
  patchSwing: 1.2,
  bladeSizeCm: 1.5,
  bladeRandom: 0.75,
  bladeTip: 0.25,
  tipBias: 0.5,
  bladeSoftness: 0.05,
  clumpSizeCm: 60,
  fescueStraw: [0.54, 0.37, 0.11],
  fescueStrawLift: 1.9,
  tipBurn: 0.35,
  tipBurnColour: [1.55, 1.3, 0.55],
  tipBurnPower: 1.8,
  tint: [1.12, 1, 0.7],
} as const

const clamp01 = (value: number) => Math.min(1, Math.max(0, value))
const lerp = (from: number, to: number, share: number) => from + (to - from) * share
const [redLight, greenLight, blueLight] = turfModel.luminance
const luminanceOf = (red: number, green: number, blue: number) =>
  red * redLight + green * greenLight + blue * blueLight
const smooth = (share: number) => share * share * (3 - 2 * share)
const smoothStep = (low: number, high: number, value: number) =>
  smooth(clamp01((value - low) / (high - low)))

const linearOfByte = Float64Array.from({ length: 256 }, (_, byte) => {
  const value = byte / 255
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
})

/** Finer than a byte, so that it rounds as the curve itself would. */
const encodeSteps = 16384
const encoded = Uint8Array.from({ length: encodeSteps + 1 }, (_, step) => {
  const value = step / encodeSteps
  return Math.round(255 * (value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055))
})
const byteOfLinear = (value: number) => encoded[Math.round(clamp01(value) * encodeSteps)]!

/** Series of random numbers that have nothing to do with each other. */
const streams = { tips: 0, clumps: 1, blades: 2 } as const

/** From 0 to 1, the same for a cell each time. */
function hash(x: number, y: number, stream: number): number {
  let value = Math.imul(x, 2376512323) ^ Math.imul(y, 3625334849)
  value ^= Math.imul(stream, 3407524639) + 1
  value = Math.imul(value ^ (value >>> 16), 2146121005)
  value = Math.imul(value ^ (value >>> 15), 2221713035)
  return ((value ^ (value >>> 16)) >>> 0) / 2 ** 32
}

function valueNoise(x: number, y: number): number {
  const [column, row] = [Math.floor(x), Math.floor(y)]
  const [across, down] = [smooth(x - column), smooth(y - row)]
  const at = (dx: number, dy: number) => hash(column + dx, row + dy, streams.clumps)
  return lerp(lerp(at(0, 0), at(1, 0), across), lerp(at(0, 1), at(1, 1), across), down)
}

const octaves = [0.55, 0.275, 0.1375]

/** Where fescue dries first, from 0 to 1. */
function clumpAt(xCm: number, yCm: number): number {
  let x = xCm / turfModel.clumpSizeCm
  let y = yCm / turfModel.clumpSizeCm
  let sum = 0
  let weights = 0
  for (const weight of octaves) {
    sum += weight * valueNoise(x, y)
    weights += weight
    x = x * 2.03 + 5.2
    y = y * 2.03 + 1.3
  }
  return smoothStep(0.22, 0.78, sum / weights)
}

function tipBurnAt(dryness: number): number {
  const { tipBurn, tipBurnPower } = turfModel
  const burn = (dry: number) =>
    (lerp(tipBurn, 1, dry) * 0.675) / (1 + tipBurnPower * lerp(1, 0.12, dry))
  return Math.max(0, (burn(dryness) - burn(0)) / (1 - burn(0)))
}

/** Turns colours about grey, towards yellow-green or blue-green, as a matrix by rows. */
function warmthMatrix(warmth: number): Float64Array {
  const angle = -Math.min(1, Math.max(-1, warmth)) * turfModel.warmthAngle
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const axis = turfModel.greyAxis
  const even = axis * axis * (1 - cos)
  const cross = axis * sin
  const [same, next, last] = [cos + even, even - cross, even + cross]
  return Float64Array.of(same, next, last, last, same, next, next, last, same)
}

/** The mean of the luminance around each pixel, which repeats beyond the picture's edges. */
function smoothed(source: Float32Array, width: number, height: number, radius: number) {
  const pass = (from: Float32Array, length: number, lines: number, step: number, gap: number) => {
    const to = new Float32Array(from.length)
    const reach = Math.min(radius, Math.floor((length - 1) / 2))
    const size = 2 * reach + 1
    for (let line = 0; line < lines; line++) {
      const start = line * gap
      let sum = 0
      for (let at = -reach; at <= reach; at++) sum += from[start + ((at + length) % length) * step]!
      for (let at = 0; at < length; at++) {
        to[start + at * step] = sum / size
        const leaving = (at - reach + length) % length
        const coming = (at + reach + 1) % length
        sum += from[start + coming * step]! - from[start + leaving * step]!
      }
    }
    return to
  }
  return pass(pass(source, width, height, 1, width), height, width, width, 1)
}

type Picture = { data: Uint8ClampedArray; width: number; height: number }

/** What stays the same about a picture while its sliders move. */
type PreparedPicture = {
  /** Linear, with the texture's tint taken out. */
  colours: Float32Array
  /** How much brighter each pixel is than those around it. */
  contrast: Float32Array
  /** A random number for each blade, row by row. */
  blades: Float32Array
  bladesAcross: number
  /** For each pixel of fescue. */
  clumps?: Float32Array
}
const preparedPictures = new WeakMap<Uint8ClampedArray, { key: string; picture: PreparedPicture }>()

function prepare(
  { data, width, height }: Picture,
  cmPerPixel: number,
  kind: TurfKind,
): PreparedPicture {
  const key = `${cmPerPixel} ${kind}`
  const known = preparedPictures.get(data)
  if (known?.key === key) return known.picture
  const { bladeSizeCm, tint } = turfModel
  const count = width * height
  const colours = new Float32Array(3 * count)
  const luminance = new Float32Array(count)
  for (let pixel = 0; pixel < count; pixel++) {
    const red = linearOfByte[data[4 * pixel]!]!
    const green = linearOfByte[data[4 * pixel + 1]!]!
    const blue = linearOfByte[data[4 * pixel + 2]!]!
    luminance[pixel] = luminanceOf(red, green, blue)
    colours[3 * pixel] = red / tint[0]
    colours[3 * pixel + 1] = green / tint[1]
    colours[3 * pixel + 2] = blue / tint[2]
  }
  const around = smoothed(
    luminance,
    width,
    height,
    Math.max(1, Math.round(bladeSizeCm / cmPerPixel)),
  )
  const contrast = luminance.map(
    (own, pixel) => (own - around[pixel]!) / Math.max(around[pixel]!, 0.001),
  )

  const bladesAcross = Math.floor((width * cmPerPixel) / bladeSizeCm) + 1
  const bladesDown = Math.floor((height * cmPerPixel) / bladeSizeCm) + 1
  const stream = kind === 'blades' ? streams.blades : streams.tips
  const blades = Float32Array.from({ length: bladesAcross * bladesDown }, (_, blade) =>
    hash(blade % bladesAcross, Math.floor(blade / bladesAcross), stream),
  )
  const picture: PreparedPicture = { colours, contrast, blades, bladesAcross }
  if (kind === 'fescue') {
    picture.clumps = Float32Array.from({ length: count }, (_, pixel) =>
      clumpAt(((pixel % width) + 0.5) * cmPerPixel, (Math.floor(pixel / width) + 0.5) * cmPerPixel),
    )
  }
  preparedPictures.set(data, { key, picture })
  return picture
}

/** The picture in another look; it may be shown as it is, without a copy. */
export function turfPreviewPixels(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { dryness, warmth, cmPerPixel, kind = 'turf', patch = 0.5 }: TurfLook,
): Uint8ClampedArray<ArrayBuffer> {
  const { bladeSizeCm, bladeSoftness, bladeRandom, bladeTip, tipBias } = turfModel
  const { colours, contrast, blades, bladesAcross, clumps } = prepare(
    { data, width, height },
    cmPerPixel,
    kind,
  )
  const dry = clamp01(dryness)
  const bladeShare = dry ** turfModel.shareExponent
  const swing = (patch - 0.5) * turfModel.patchSwing * dry * (1 - dry) * 2
  const share = dry <= 0 ? 0 : clamp01(bladeShare + swing)
  const burn = tipBurnAt(dry)
  const matrix = warmth === 0 ? null : warmthMatrix(warmth)
  const olive = turfModel.oliveShare * dry * turfModel.oliveMix
  const unitStraw = perLuminance(turfModel.straw)
  const unitFescue = perLuminance(turfModel.fescueStraw)
  const cellShare = kind === 'blades' ? bladeShare : share
  const quarter = cmPerPixel / 4
  const output = new Uint8ClampedArray(data.length)
  /** 1 for a blade that is dry. */
  const drynessAt = (across: number, down: number, tip: number) => {
    const random = blades[down * bladesAcross + across]!
    const value = kind === 'blades' ? random : clamp01(random * bladeRandom + tip)
    if (value <= cellShare - bladeSoftness) return 1
    if (value >= cellShare + bladeSoftness) return 0
    return smooth((cellShare + bladeSoftness - value) / (2 * bladeSoftness))
  }

  for (let row = 0, pixel = 0; row < height; row++) {
    for (let column = 0; column < width; column++, pixel++) {
      let red = colours[3 * pixel]!
      let green = colours[3 * pixel + 1]!
      let blue = colours[3 * pixel + 2]!
      if (matrix) {
        const before = luminanceOf(red, green, blue)
        const r = Math.max(0, matrix[0]! * red + matrix[1]! * green + matrix[2]! * blue)
        const g = Math.max(0, matrix[3]! * red + matrix[4]! * green + matrix[5]! * blue)
        const b = Math.max(0, matrix[6]! * red + matrix[7]! * green + matrix[8]! * blue)
        const scale = before / Math.max(luminanceOf(r, g, b), 0.0001)
        red = r * scale
        green = g * scale
        blue = b * scale
      }
      if (dry > 0) {
        const tip = bladeTip * clamp01(tipBias - contrast[pixel]!)
        const x = column * cmPerPixel
        const y = row * cmPerPixel
        const left = Math.floor((x + quarter) / bladeSizeCm)
        const right = Math.floor((x + 3 * quarter) / bladeSizeCm)
        const top = Math.floor((y + quarter) / bladeSizeCm)
        const bottom = Math.floor((y + 3 * quarter) / bladeSizeCm)
        let mixed = drynessAt(left, top, tip)
        // Most pixels lie within a single blade.
        if (left !== right || top !== bottom) {
          mixed += drynessAt(right, top, tip)
          mixed += drynessAt(left, bottom, tip) + drynessAt(right, bottom, tip)
          mixed /= 4
        }
        const light = luminanceOf(red, green, blue) * turfModel.strawLift
        const strawRed = unitStraw[0] * light
        const strawGreen = unitStraw[1] * light
        const strawBlue = unitStraw[2] * light
        red = lerp(lerp(red, strawRed, olive), strawRed, mixed)
        green = lerp(lerp(green, strawGreen, olive), strawGreen, mixed)
        blue = lerp(lerp(blue, strawBlue, olive), strawBlue, mixed)
        if (clumps) {
          red = lerp(red, red * turfModel.tipBurnColour[0], burn)
          green = lerp(green, green * turfModel.tipBurnColour[1], burn)
          blue = lerp(blue, blue * turfModel.tipBurnColour[2], burn)
          const clump = smoothStep(1 - bladeShare - 0.17, 1 - bladeShare + 0.17, clumps[pixel]!)
          const straw = luminanceOf(red, green, blue) * turfModel.fescueStrawLift
          red = lerp(red, unitFescue[0] * straw, clump)
          green = lerp(green, unitFescue[1] * straw, clump)
          blue = lerp(blue, unitFescue[2] * straw, clump)
        }
      }
      output[4 * pixel] = byteOfLinear(red * turfModel.tint[0])
      output[4 * pixel + 1] = byteOfLinear(green * turfModel.tint[1])
      output[4 * pixel + 2] = byteOfLinear(blue * turfModel.tint[2])
      output[4 * pixel + 3] = data[4 * pixel + 3]!
    }
  }
  return output
}

function perLuminance([red, green, blue]: readonly [number, number, number]): Colour {
  const light = luminanceOf(red, green, blue)
  return [red / light, green / light, blue / light]
}

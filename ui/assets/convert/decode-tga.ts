/** Reads Targa pictures, which browsers don't know. */
import { zlibSync } from 'fflate'
import type { Picture } from './converter-ports'

/**
 * Four bytes for each pixel, with the top row first and no gaps between rows.
 */
type Pixels = { width: number; height: number; rgba: Uint8Array }

/** Undefined for a kind that no modelling program writes. */
export function decodeTga(file: Uint8Array): Pixels | undefined {
  if (file.length < 18) return undefined
  // The file may be a window into a larger buffer, so its offset has to go along.
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const [idLength, hasPalette, kind] = [file[0]!, file[1] === 1, file[2]!]
  const [width, height, bits, order] = [
    view.getUint16(12, true),
    view.getUint16(14, true),
    file[16]!,
    file[17]!,
  ]
  // A packed kind is the plain one plus 8: kind 10 is kind 2 in runs.
  const isPacked = kind >= 9
  const content = isPacked ? kind - 8 : kind
  // With no signature at the start to look for, these values are what tells a Targa picture from
  // other files.
  if (![1, 2, 3].includes(content) || ![8, 15, 16, 24, 32].includes(bits) || !width || !height) {
    return undefined
  }
  const paletteStart = 18 + idLength
  // Entries take whole bytes, so 15 bits need 2.
  const paletteBytes = Math.ceil(file[7]! / 8)
  const paletteLength = hasPalette ? view.getUint16(5, true) : 0
  const size = Math.ceil(bits / 8)
  const start = paletteStart + paletteLength * paletteBytes

  // All zero at first, so pixels that a file cut short doesn't reach stay black and clear.
  const rgba = new Uint8Array(width * height * 4)
  // Takes the pixel's number in file order and finds its place in the picture from the order
  // flags.
  const put = (pixel: number, from: number) => {
    if (from + size > file.length) return
    const column = pixel % width
    const row = Math.floor(pixel / width)
    const x = order & 0x10 ? width - 1 - column : column
    // Unless it says otherwise, the lowest row comes first.
    const y = order & 0x20 ? row : height - 1 - row
    // With a palette the pixel holds an entry's number, counted from the first entry that the
    // header names.
    const colour =
      content === 1
        ? colourAt(
            file,
            paletteStart + (file[from]! - view.getUint16(3, true)) * paletteBytes,
            paletteBytes,
          )
        : colourAt(file, from, size)
    rgba.set(colour, (y * width + x) * 4)
  }
  if (!isPacked) {
    for (let pixel = 0; pixel < width * height; pixel++) put(pixel, start + pixel * size)
    return { width, height, rgba }
  }
  let at = start
  for (let pixel = 0; pixel < width * height && at < file.length; ) {
    const head = file[at++]!
    const repeats = head >= 128
    // Cut to the pixels that are left, so a run that is too long can't write beyond the picture.
    const count = Math.min((head & 127) + 1, width * height - pixel)
    // A repeated run reads the same bytes each time; a plain one moves on by one pixel.
    for (let one = 0; one < count; one++) put(pixel++, repeats ? at : at + one * size)
    at += repeats ? size : count * size
  }
  return { width, height, rgba }
}

function colourAt(file: Uint8Array, at: number, size: number): number[] {
  // Colours lie in the file as blue, green, red, alpha, so they are turned round here.
  const [first = 0, second = 0, third = 0, alpha = 255] = file.subarray(at, at + size)
  if (size === 1) return [first, first, first, 255]
  if (size > 2) return [third, second, first, size === 4 ? alpha : 255]
  // Two bytes hold five bits for each colour, stretched to eight: 31 becomes 255, and 16 becomes
  // 132. The top bit is ignored.
  const both = first | (second << 8)
  return [10, 5, 0].map(shift => Math.round((((both >> shift) & 31) * 255) / 31)).concat(255)
}

export function tgaAsPng(file: Uint8Array): Picture | undefined {
  const pixels = decodeTga(file)
  return pixels && { bytes: encodePng(pixels), mimeType: 'image/png' }
}

function encodePng({ width, height, rgba }: Pixels): Uint8Array<ArrayBuffer> {
  // PNG wants a filter byte before each row; the 0 left there means that the row is unfiltered.
  const rows = new Uint8Array((width * 4 + 1) * height)
  for (let y = 0; y < height; y++) {
    rows.set(rgba.subarray(y * width * 4, (y + 1) * width * 4), y * (width * 4 + 1) + 1)
  }
  const header = new Uint8Array(13)
  // A DataView writes the high byte first unless told otherwise, which is the order PNG uses.
  new DataView(header.buffer).setUint32(0, width)
  new DataView(header.buffer).setUint32(4, height)
  // Eight bits for each of red, green, blue and alpha.
  header.set([8, 6], 8)
  const parts = [
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a),
    chunk('IHDR', header),
    chunk('IDAT', zlibSync(rows, { level: 1 })),
    chunk('IEND', new Uint8Array()),
  ]
  const png = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    png.set(part, at)
    at += part.length
  }
  return png
}

/**
 * Length, name, data and checksum: 12 bytes around the data. The length counts the data alone,
 * while the checksum covers the name too.
 */
function chunk(name: string, data: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(data.length + 12)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, data.length)
  bytes.set(new TextEncoder().encode(name), 4)
  bytes.set(data, 8)
  view.setUint32(data.length + 8, checksum(bytes.subarray(4, data.length + 8)))
  return bytes
}

/**
 * The CRC-32 that PNG asks for, worked out bit by bit. The last shift makes the result unsigned.
 */
function checksum(bytes: Uint8Array): number {
  let sum = 0xffffffff
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0xedb88320 : sum >>> 1
  }
  return ~sum >>> 0
}

/** The picture that a player gave their course: here a fairway between hills, under a clear sky. */
import { crc32, deflateSync } from 'node:zlib'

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

const chunk = (type: string, data: Buffer) => {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length, 0)
  ends.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
}

export function courseImage(): Buffer {
  const rows = Buffer.alloc(height * (1 + width * 3))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) rows.set(colourAt(x, y), y * (1 + width * 3) + 1 + x * 3)
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits for each of three colours.
  header.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

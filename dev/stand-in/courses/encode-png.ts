import { crc32, deflateSync } from 'node:zlib'

/** A PNG of pixels with three parts (red, green, blue) or four. */
export function encodePng(pixels: Uint8Array, width: number, height: number): Uint8Array {
  const parts = pixels.length / (width * height)
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, parts === 4 ? 6 : 2, 0, 0, 0], 8)
  const rowLength = width * parts
  const rows = Buffer.alloc((rowLength + 1) * height)
  for (let row = 0; row < height; row++) {
    // Each row starts with the number of its filter, here none.
    rows.set(pixels.subarray(row * rowLength, (row + 1) * rowLength), row * (rowLength + 1) + 1)
  }
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows, { level: 3 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  sum.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, sum])
}

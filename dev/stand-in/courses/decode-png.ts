import { inflateSync } from 'node:zlib'

const parts = new Map([
  [2, 3],
  [6, 4],
])

/** The pixels of a PNG with eight bits a part, in colour, as browsers write them. */
export function decodePng(file: Buffer) {
  const data: Buffer[] = []
  for (let at = 8; at < file.length; ) {
    const length = file.readUInt32BE(at)
    if (file.toString('latin1', at + 4, at + 8) === 'IDAT') {
      data.push(file.subarray(at + 8, at + 8 + length))
    }
    at += length + 12
  }
  const width = file.readUInt32BE(16)
  const height = file.readUInt32BE(20)
  const size = parts.get(file[25]!)
  if (file[24] !== 8 || !size || file[28] !== 0) throw new Error('This kind of PNG is not read')
  const rows = inflateSync(Buffer.concat(data))
  const pixels = new Uint8Array(width * height * size)
  const length = width * size
  for (let row = 0; row < height; row++) {
    const filter = rows[row * (length + 1)]!
    for (let at = 0; at < length; at++) {
      const to = row * length + at
      const left = at >= size ? pixels[to - size]! : 0
      const up = row > 0 ? pixels[to - length]! : 0
      const corner = row > 0 && at >= size ? pixels[to - length - size]! : 0
      pixels[to] = rows[row * (length + 1) + 1 + at]! + foretold(filter, left, up, corner)
    }
  }
  return { pixels, width, height, parts: size }
}

/** What a row's filter expects of a byte, from those before it. */
function foretold(filter: number, left: number, up: number, corner: number): number {
  if (filter === 1) return left
  if (filter === 2) return up
  if (filter === 3) return (left + up) >> 1
  if (filter !== 4) return 0
  const guess = left + up - corner
  const [toLeft, toUp, toCorner] = [left, up, corner].map(value => Math.abs(guess - value))
  if (toLeft! <= toUp! && toLeft! <= toCorner!) return left
  return toUp! <= toCorner! ? up : corner
}

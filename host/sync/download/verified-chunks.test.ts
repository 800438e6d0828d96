import { createHash } from 'node:crypto'
import { describe, expect, test } from 'vitest'
import { noise } from '../sync.fixture'
import { parseMultipartByteranges } from './multipart-byteranges'
import { groupChunkRanges } from './range-groups'
import { RangeFeeder } from './verified-chunks'

// A file of six chunks of ten bytes; one chunk holds the text that also ends the parts.
const bytes = noise(1, 60)
bytes.write('\r\n--part--', 40, 'latin1')
const chunks = Array.from({ length: 6 }, (_, i) => ({
  sha256: createHash('sha256')
    .update(bytes.subarray(i * 10, i * 10 + 10))
    .digest('hex'),
  size: 10,
}))
const needed = (...places: number[]) => new Set(places.map(place => chunks[place]!.sha256))

test('needed chunks are covered by few requests within the limits', () => {
  const shape = (...limits: number[]) =>
    groupChunkRanges([...chunks, chunks[0]!], needed(0, 1, 3, 4, 5), ...limits).map(group =>
      group.segments.map(segment => [segment.start, segment.bytes]),
    )
  expect(shape()).toEqual([
    [
      [0, 20],
      [30, 30],
    ],
  ])
  expect(shape(20)).toEqual([[[0, 20]], [[30, 20]], [[50, 10]]])
  expect(shape(5)).toEqual([[[0, 10]], [[10, 10]], [[30, 10]], [[40, 10]], [[50, 10]]])
  expect(shape(100, 1)).toEqual([[[0, 20]], [[30, 30]]])
})

describe('a multipart answer', () => {
  const part = (first: number, last: number) =>
    `\r\n--part\r\nContent-Type: x\r\ncontent-range: Bytes ${first}-${last}/60\r\n\r\n` +
    bytes.toString('latin1', first, last + 1)
  const end = '\r\n--part--\r\n'

  async function read(answer: string, pieceSize = answer.length) {
    const group = groupChunkRanges(chunks, needed(0, 2, 4))[0]!
    const found: string[] = []
    const feeder = new RangeFeeder(group, chunk => void found.push(chunk.sha256))
    const all = Buffer.from(answer, 'latin1')
    async function* body() {
      for (let at = 0; at < all.length; at += pieceSize) yield all.subarray(at, at + pieceSize)
    }
    await parseMultipartByteranges(body(), 'part', (at, piece) => feeder.feed(at, piece))
    await feeder.finish()
    return found
  }

  test.each([1, 2, 3, 7, 33, 1000])('arrives whole in pieces of %i', async pieceSize => {
    const all = [...needed(0, 2, 4)]
    expect(await read(part(0, 9) + part(20, 29) + part(40, 49) + end, pieceSize)).toEqual(all)
    // The server merged two ranges, sends the gap and more than was asked for.
    expect(await read(`preface${part(0, 29)}${part(35, 59)}`, pieceSize)).toEqual(all)
  })

  test.each([
    ['a range answer left out bytes 20-24', part(0, 9) + part(25, 49) + end],
    ['a range answer ended after 2 of 3 chunks', part(0, 29) + end],
    ['a multipart range answer was cut short', part(0, 29).slice(0, -1)],
    ['a part of a multipart range answer has no Content-Range', '--part\r\nA: b\r\n\r\n'],
    [`checksum mismatch for chunk ${chunks[0]?.sha256} in a range`, part(0, 9).replace(/.$/s, '?')],
  ])('%s', async (message, answer) => {
    await expect(read(answer)).rejects.toThrow(message)
  })
})

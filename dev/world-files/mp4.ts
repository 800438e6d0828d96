/** Wraps encoded pictures of one steady rate as an MP4 file, its index before the pictures. */
export type Film = {
  /**
   * Whole pixels below 65536, as they are written in 16 bits.
   */
  width: number
  height: number
  framesPerSecond: number
  /** The decoder's own record, as the encoder gives it. */
  description: Uint8Array
  /**
   * In the order in which they are shown, since no separate showing times are written.
   */
  chunks: { bytes: Uint8Array; isKey: boolean }[]
}

type Part = Uint8Array | number[]

const text = (letters: string) => [...letters].map(letter => letter.charCodeAt(0))
/**
 * The format puts the highest byte first: 1000 becomes 3, 232.
 */
const u16 = (value: number) => [(value >> 8) & 255, value & 255]
/**
 * The unsigned shift keeps values from 2 ** 31 on intact. Anything beyond 32 bits would be cut
 * off.
 */
const u32 = (value: number) => [...u16(value >>> 16), ...u16(value & 0xffff)]
const zeros = (count: number) => new Array<number>(count).fill(0)

function joined(parts: Part[]): Uint8Array {
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let offset = 0
  for (const part of parts) {
    bytes.set(part, offset)
    offset += part.length
  }
  return bytes
}

/**
 * A box is its length, a type of four letters and its content. The length counts its own 8 bytes,
 * so 4 bytes of content give 12.
 */
function box(type: string, ...parts: Part[]): Uint8Array {
  const content = joined(parts)
  return joined([u32(content.length + 8), text(type), content])
}

/**
 * The matrix that leaves the picture as it is. Its last number has 30 bits after the point, the
 * other ones 16.
 */
const unity = [0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000].flatMap(u32)

export function writeMp4({
  width,
  height,
  framesPerSecond,
  description,
  chunks,
}: Film): Uint8Array {
  // Each picture lasts 1000 units. At 30 a second that makes 30000 units a second, so 60 pictures
  // last 60000, or 2 seconds.
  const tick = 1000
  const timescale = framesPerSecond * tick
  const duration = chunks.length * tick
  const start = box('ftyp', text('isom'), u32(512), text('isomiso2avc1mp41'))
  // The format counts pictures from 1.
  const keys = chunks.flatMap(({ isKey }, index) => (isKey ? [index + 1] : []))

  const picture = box(
    'avc1',
    zeros(6),
    u16(1),
    zeros(16),
    u16(width),
    u16(height),
    u32(0x480000),
    u32(0x480000),
    zeros(4),
    u16(1),
    zeros(32),
    u16(24),
    u16(0xffff),
    box('avcC', description),
  )
  /** Everything after the index stands where the index leaves off, so it is written twice. */
  const index = (firstPicture: number) => {
    // Where each picture lies and how long it lasts. All pictures form a single chunk, so one
    // offset and the list of sizes are enough to find any of them.
    const table = box(
      'stbl',
      box('stsd', u32(0), u32(1), picture),
      box('stts', u32(0), u32(1), u32(chunks.length), u32(tick)),
      box('stss', u32(0), u32(keys.length), keys.flatMap(u32)),
      box('stsc', u32(0), u32(1), u32(1), u32(chunks.length), u32(1)),
      box(
        'stsz',
        u32(0),
        u32(0),
        u32(chunks.length),
        chunks.flatMap(({ bytes }) => u32(bytes.length)),
      ),
      box('stco', u32(0), u32(1), u32(firstPicture)),
    )
    // The flag 1 says that the pictures are in this same file, so no address follows.
    const data = box('dinf', box('dref', u32(0), u32(1), box('url ', u32(1))))
    const media = box(
      'mdia',
      box('mdhd', zeros(12), u32(timescale), u32(duration), u16(0x55c4), u16(0)),
      box('hdlr', zeros(8), text('vide'), zeros(12), text('Swing'), [0]),
      box('minf', box('vmhd', u32(1), zeros(8)), data, table),
    )
    const track = box(
      'trak',
      box(
        'tkhd',
        u32(3),
        zeros(8),
        u32(1),
        zeros(4),
        u32(duration),
        zeros(16),
        unity,
        u32(width << 16),
        u32(height << 16),
      ),
      media,
    )
    // Uses the track's own timescale, so one duration fits all three headers. The 2 at the end is
    // the next free track number.
    const head = box(
      'mvhd',
      zeros(12),
      u32(timescale),
      u32(duration),
      u32(0x10000),
      u16(0x100),
      zeros(10),
      unity,
      zeros(24),
      u32(2),
    )
    return box('moov', head, track)
  }
  // The index is as long with a 0 as with the real offset, since both take 4 bytes, so a trial run
  // gives its length. The 8 are the head of the box around the pictures.
  const firstPicture = start.length + index(0).length + 8
  return joined([start, index(firstPicture), box('mdat', ...chunks.map(({ bytes }) => bytes))])
}

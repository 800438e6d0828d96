/**
 * Reads the header of a LAS or LAZ file. The tools that read its points never see its reference system: they
 * would open any file or address that the text names.
 */
import { chmod, open } from 'node:fs/promises'
import { damaged, UnreadableFile } from './messages.js'

/** As LAS numbers its records. */
const wktRecord = 2112
const longestRecord = 65_535
/** Whose records say how points are stored. */
const ofPoints = ['LASF_Spec', 'laszip encoded', 'copc']
/** Stands before the owner of a record that is hidden from the tools, for its first letter. */
const hidden = '-'
const projectionOwner = /^[L-]ASF_Projection$/

/**
 * Answers the `bounds` of the points, and their reference system in one of the two forms that it may have: as the
 * text `wkt`, or as the `geoTags` of a GeoTIFF. Fails for a file that is cut off.
 */
export async function readCloudHeader(path) {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const header = await read(file, 0, 375)
    if (header.toString('latin1', 0, 4) !== 'LASF') {
      throw new UnreadableFile("It can't be read as a LAS or LAZ file")
    }
    const start = header.readUInt32LE(96)
    const isCompressed = header[104] >= 0x80
    const count = isLong(header) ? Number(header.readBigUInt64LE(247)) : header.readUInt32LE(107)
    // Compressed points begin with the place of a list that follows them.
    const end = isCompressed
      ? Number((await read(file, start, 8)).readBigInt64LE()) + 1
      : start + count * header.readUInt16LE(105)
    if (end > size) throw new UnreadableFile(damaged)

    const records = new Map()
    for await (const { owner, id, place, length } of recordsOf(file)) {
      if (!projectionOwner.test(owner)) continue
      records.set(id, await read(file, place, Math.min(length, longestRecord)))
    }
    const [maxX, minX, maxY, minY] = [179, 187, 195, 203].map(place => header.readDoubleLE(place))
    const wkt = records.get(wktRecord)?.toString().replace(/\0.*/s, '')
    return { bounds: [minX, minY, maxX, maxY], wkt, geoTags: records }
  } finally {
    await file.close()
  }
}

/** In the launcher's own copy of a survey, before any tool for its points opens it. */
export async function hideFromTools(path) {
  await chmod(path, 0o600)
  const file = await open(path, 'r+')
  try {
    // In a forged file records overlap, and hiding one may uncover another.
    for (let isDone = false; !isDone; ) {
      isDone = true
      for await (const { owner, ownerPlace } of recordsOf(file)) {
        if (owner.startsWith(hidden) || ofPoints.includes(owner)) continue
        await file.write(hidden, ownerPlace, 'latin1')
        isDone = false
      }
    }
  } finally {
    await file.close()
  }
}

/** The tools go by the second part of the version, whatever the first is. */
const isLong = header => header[25] >= 4 || header[24] > 1

export async function read(file, place, length) {
  const bytes = Buffer.alloc(length)
  await file.read(bytes, 0, length, place)
  return bytes
}

/** Those before the points, and the long ones that newer files have behind them. */
async function* recordsOf(file) {
  const { size } = await file.stat()
  const header = await read(file, 0, 375)
  const lists = [[header.readUInt16LE(94), header.readUInt32LE(100), 54]]
  if (isLong(header)) {
    lists.push([Number(header.readBigUInt64LE(235)), header.readUInt32LE(243), 60])
  }
  for (const [first, number, headSize] of lists) {
    let place = first
    for (let index = 0; index < number && place + headSize <= size; index++) {
      const head = await read(file, place, headSize)
      const length = headSize === 54 ? head.readUInt16LE(20) : Number(head.readBigUInt64LE(20))
      // Some tools count on from the start of the file, and would find records there that nobody has hidden.
      if (place + headSize + length > size) throw new UnreadableFile(damaged)
      yield {
        owner: head.toString('latin1', 2, 18).replace(/\0.*/s, ''),
        ownerPlace: place + 2,
        id: head.readUInt16LE(18),
        place: place + headSize,
        length,
      }
      place += headSize + length
    }
  }
}

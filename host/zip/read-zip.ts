/**
 * Reads a zip on disk by random access, whatever its size: only the directory and
 * small entries are ever held in memory.
 */
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline as connect, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { crc32, createInflateRaw } from 'node:zlib'
import {
  countInZip64,
  inZip64,
  type ZipEntry,
  zip64ExtraId,
  zipRecordSizes,
  zipSignatures,
} from './zip-records'

const longestComment = 0xffff
const largestBufferedEntry = 32 * 1024 * 1024
/** Some hundred thousand files. */
const largestDirectory = 64 * 1024 * 1024
const pieceSize = 256 * 1024

interface ZipDirectoryPlace {
  offset: number
  size: number
  entryCount: number
}

async function findZipEnd(zipPath: string): Promise<ZipDirectoryPlace> {
  const tail = await readTail(zipPath, zipRecordSizes.end + longestComment)
  let end = tail.length - zipRecordSizes.end
  while (end >= 0 && tail.readUInt32LE(end) !== zipSignatures.end) end--
  if (end < 0) throw new Error('zip: no end-of-central-directory record (not a zip file?)')

  const place = {
    entryCount: tail.readUInt16LE(end + 10),
    size: tail.readUInt32LE(end + 12),
    offset: tail.readUInt32LE(end + 16),
  }
  const needsZip64 =
    place.entryCount === countInZip64 || place.size === inZip64 || place.offset === inZip64
  if (!needsZip64) return place

  const locator = end - zipRecordSizes.end64Locator
  if (locator < 0 || tail.readUInt32LE(locator) !== zipSignatures.end64Locator) {
    throw new Error('zip: archive needs Zip64 but has no Zip64 EOCD locator')
  }
  const end64 = await readRange(
    zipPath,
    readUInt64(tail, locator + 8, 'zip64 EOCD offset'),
    zipRecordSizes.end64,
  )
  if (end64.length < zipRecordSizes.end64 || end64.readUInt32LE(0) !== zipSignatures.end64) {
    throw new Error('zip: Zip64 EOCD locator does not point at a Zip64 EOCD record')
  }
  return {
    entryCount: readUInt64(end64, 32, 'zip64 entry count'),
    size: readUInt64(end64, 40, 'zip64 central directory size'),
    offset: readUInt64(end64, 48, 'zip64 central directory offset'),
  }
}

export async function readZipDirectory(zipPath: string): Promise<ZipEntry[]> {
  const place = await findZipEnd(zipPath)
  if (place.size > largestDirectory) throw new Error('zip: its directory is too long to be read')
  const directory = await readRange(zipPath, place.offset, place.size)
  const entries: ZipEntry[] = []
  let at = 0
  while (
    entries.length < place.entryCount &&
    at + zipRecordSizes.directoryEntry <= directory.length
  ) {
    if (directory.readUInt32LE(at) !== zipSignatures.directoryEntry) {
      throw new Error(`zip: bad central directory entry at ${at}`)
    }
    const nameStart = at + zipRecordSizes.directoryEntry
    const extraStart = nameStart + directory.readUInt16LE(at + 28)
    const extraEnd = extraStart + directory.readUInt16LE(at + 30)
    const entry: ZipEntry = {
      name: directory.toString('utf8', nameStart, extraStart),
      compressionMethod: directory.readUInt16LE(at + 10),
      crc32: directory.readUInt32LE(at + 16),
      compressedSize: directory.readUInt32LE(at + 20),
      uncompressedSize: directory.readUInt32LE(at + 24),
      localHeaderOffset: directory.readUInt32LE(at + 42),
    }
    applyZip64Extra(entry, directory.subarray(extraStart, extraEnd))
    entries.push(entry)
    at = extraEnd + directory.readUInt16LE(at + 32)
  }
  return entries
}

const zip64Fields = [
  ['uncompressedSize', 'zip64 uncompressed size'],
  ['compressedSize', 'zip64 compressed size'],
  ['localHeaderOffset', 'zip64 local header offset'],
] as const

function applyZip64Extra(entry: ZipEntry, extra: Buffer) {
  let at = 0
  while (at + 4 <= extra.length) {
    const id = extra.readUInt16LE(at)
    const block = extra.subarray(at + 4, at + 4 + extra.readUInt16LE(at + 2))
    if (id === zip64ExtraId) {
      let valueAt = 0
      for (const [field, label] of zip64Fields) {
        if (entry[field] !== inZip64 || valueAt + 8 > block.length) continue
        entry[field] = readUInt64(block, valueAt, label)
        valueAt += 8
      }
      return
    }
    at += 4 + block.length
  }
}

async function zipDataOffset(zipPath: string, entry: ZipEntry): Promise<number> {
  const header = await readRange(zipPath, entry.localHeaderOffset, zipRecordSizes.localHeader)
  if (
    header.length < zipRecordSizes.localHeader ||
    header.readUInt32LE(0) !== zipSignatures.localHeader
  ) {
    throw new Error(`zip: no local file header for "${entry.name}"`)
  }
  // The local extra field often differs from the directory's.
  return (
    entry.localHeaderOffset +
    zipRecordSizes.localHeader +
    header.readUInt16LE(26) +
    header.readUInt16LE(28)
  )
}

/** The entry's uncompressed data, piece by piece; fails where it isn't what the directory says. */
export async function openZipEntry(zipPath: string, entry: ZipEntry): Promise<Readable> {
  const { compressionMethod: method, compressedSize } = entry
  if (method !== 0 && method !== 8) {
    throw new Error(`zip: "${entry.name}" uses unsupported compression method ${method}`)
  }
  const start = await zipDataOffset(zipPath, entry)
  if (compressedSize === 0) return Readable.from([])
  const data = createReadStream(zipPath, {
    start,
    end: start + compressedSize - 1,
    highWaterMark: pieceSize,
  })
  // Either end's failure, or a reader that stops early, closes the other end too.
  const unpacked =
    method === 0 ? data : connect(data, createInflateRaw({ chunkSize: pieceSize }), () => {})
  return Readable.from(verified(unpacked, entry), { objectMode: false })
}

async function* verified(data: AsyncIterable<Buffer>, entry: ZipEntry) {
  const { name, uncompressedSize } = entry
  let size = 0
  let checksum = 0
  for await (const piece of data) {
    size += piece.length
    // Said before the rest can fill the disk or the memory.
    if (size > uncompressedSize) {
      throw new Error(`zip: "${name}" holds more than the ${uncompressedSize} bytes it declares`)
    }
    checksum = crc32(piece, checksum)
    yield piece
  }
  if (size < uncompressedSize || checksum !== entry.crc32) {
    throw new Error(`zip: "${name}" is damaged`)
  }
}

export async function readZipEntry(
  zipPath: string,
  entry: ZipEntry,
  largestSize = largestBufferedEntry,
): Promise<Buffer> {
  const { name, uncompressedSize } = entry
  if (uncompressedSize > largestSize) {
    throw new Error(`zip: "${name}" is ${uncompressedSize} bytes — too big to buffer`)
  }
  const pieces: Buffer[] = []
  for await (const piece of await openZipEntry(zipPath, entry)) pieces.push(piece)
  return Buffer.concat(pieces)
}

export async function extractZipEntry(zipPath: string, entry: ZipEntry, targetPath: string) {
  await mkdir(dirname(targetPath), { recursive: true })
  await pipeline(await openZipEntry(zipPath, entry), createWriteStream(targetPath))
}

function readUInt64(bytes: Buffer, at: number, label: string): number {
  const value = bytes.readBigUInt64LE(at)
  if (value > Number.MAX_SAFE_INTEGER) {
    throw new Error(`zip: ${label} (${value}) exceeds the safe integer range`)
  }
  return Number(value)
}

function readTail(path: string, length: number): Promise<Buffer> {
  return readRange(path, -length, length)
}

/** Fewer bytes where the file ends earlier. A negative offset counts from the file's end. */
async function readRange(path: string, offset: number, length: number): Promise<Buffer> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const start = offset < 0 ? Math.max(0, size + offset) : offset
    const bytes = Buffer.alloc(Math.max(0, Math.min(length, size - start)))
    let filled = 0
    while (filled < bytes.length) {
      const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, start + filled)
      if (bytesRead === 0) break
      filled += bytesRead
    }
    return bytes.subarray(0, filled)
  } finally {
    await file.close()
  }
}

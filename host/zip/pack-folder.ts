/** Packs a folder's files into a new zip on disk, whatever their number and size. */
import { createReadStream } from 'node:fs'
import { open, readdir, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline as connect } from 'node:stream'
import { crc32, createDeflateRaw } from 'node:zlib'
import {
  directoryEntry,
  endRecords,
  localHeader,
  localHeaderSize,
  planDirectory,
  type WrittenEntry,
} from './write-zip-records'
import { inZip64 } from './zip-records'

const pieceSize = 256 * 1024

interface FoundFile {
  /** Its path in the folder, with slashes. */
  name: string
  size: number
}

export interface PackOptions {
  /** Files and folders to leave out, by their path in the folder. */
  skip?: (name: string, isFolder: boolean) => boolean
  onProgress?: (done: number, total: number) => void
  signal?: AbortSignal | undefined
}

async function findFiles(
  folder: string,
  skip: NonNullable<PackOptions['skip']>,
  inside = '',
  around: string[] = [],
): Promise<FoundFile[]> {
  const place = await realpath(join(folder, inside))
  // A link leads back to where it lies.
  if (around.includes(place)) return []
  const found: FoundFile[] = []
  for (const entry of await readdir(place)) {
    const name = inside + entry
    const facts = await stat(join(place, entry))
    if (skip(name, facts.isDirectory())) continue
    if (facts.isDirectory()) {
      for (const file of await findFiles(folder, skip, `${name}/`, [...around, place])) {
        found.push(file)
      }
    } else if (facts.isFile()) found.push({ name, size: facts.size })
  }
  return found
}

/** Answers how many files went in; with none, no zip is written. */
export async function packFolder(
  folder: string,
  zipPath: string,
  { skip = () => false, onProgress, signal }: PackOptions = {},
): Promise<number> {
  const files = await findFiles(folder, skip)
  if (files.length === 0) return 0
  const total = files.reduce((sum, { size }) => sum + size, 0)
  let done = 0
  const zip = await open(zipPath, 'w')
  try {
    const written: { entry: WrittenEntry; checksum: number }[] = []
    let offset = 0
    for (const file of files) {
      const entry: WrittenEntry = {
        name: Buffer.from(file.name),
        size: 0,
        packedSize: 0,
        deflated: true,
        offset,
        // Half the limit leaves room for a file that grows or packs badly.
        largeSize: file.size >= inZip64 / 2,
      }
      const dataStart = offset + localHeaderSize(entry)
      let checksum = 0
      const source = createReadStream(join(folder, file.name), { highWaterMark: pieceSize })
      source.on('data', piece => {
        checksum = crc32(piece, checksum)
        entry.size += piece.length
        done += piece.length
        onProgress?.(done, total)
      })
      // The fastest level: the line is rarely quicker.
      const deflate = createDeflateRaw({ level: 1, chunkSize: pieceSize })
      const packed: AsyncIterable<Buffer> = connect(source, deflate, () => {})
      for await (const piece of packed) {
        signal?.throwIfAborted()
        await zip.write(piece, 0, piece.length, dataStart + entry.packedSize)
        entry.packedSize += piece.length
      }
      const header = localHeader(entry, checksum)
      await zip.write(header, 0, header.length, offset)
      offset = dataStart + entry.packedSize
      written.push({ entry, checksum })
    }
    const directory = planDirectory(
      written.map(({ entry }) => entry),
      offset,
    )
    const records = [
      ...written.map(({ entry, checksum }) => directoryEntry(entry, checksum)),
      endRecords(directory),
    ]
    const bytes = Buffer.concat(records)
    await zip.write(bytes, 0, bytes.length, offset)
  } finally {
    await zip.close()
  }
  return files.length
}

/**
 * Streams a new zip whose entries are stored as they are. Its size is known before the
 * first byte, since uploads declare their length.
 */
import { crc32 } from 'node:zlib'
import { openZipEntry } from './read-zip'
import {
  directoryEntry,
  endRecords,
  localHeader,
  localHeaderSize,
  planDirectory,
  type WrittenEntry,
} from './write-zip-records'
import { inZip64, type ZipEntry } from './zip-records'

export type StoredZipInput =
  { name: string; bytes: Uint8Array } | { name: string; fromZip: string; entry: ZipEntry }

export function storedZipSize(inputs: StoredZipInput[]): number {
  return planStoredZip(inputs).directory.totalSize
}

export async function* writeStoredZip(
  inputs: StoredZipInput[],
): AsyncGenerator<Uint8Array, void, undefined> {
  const { entries, directory } = planStoredZip(inputs)
  const checksums: number[] = []
  for (const [index, entry] of entries.entries()) {
    const input = inputs[index]!
    const checksum = 'bytes' in input ? crc32(input.bytes) : input.entry.crc32
    checksums.push(checksum)
    yield localHeader(entry, checksum)
    if ('bytes' in input) yield input.bytes
    else yield* await openZipEntry(input.fromZip, input.entry)
  }
  for (const [index, entry] of entries.entries()) {
    yield directoryEntry(entry, checksums[index]!)
  }
  yield endRecords(directory)
}

/** Where everything will stand. */
function planStoredZip(inputs: StoredZipInput[]) {
  let offset = 0
  const entries = inputs.map((input): WrittenEntry => {
    const size = 'bytes' in input ? input.bytes.length : input.entry.uncompressedSize
    const name = Buffer.from(input.name)
    const largeSize = size >= inZip64
    const entry = { name, size, packedSize: size, deflated: false, offset, largeSize }
    offset += localHeaderSize(entry) + size
    return entry
  })
  return { entries, directory: planDirectory(entries, offset) }
}

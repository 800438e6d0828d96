/**
 * Streams a new zip whose entries are stored as they are. Its size is known before the
 * first byte, since uploads declare their length.
 */
import { crc32 } from 'node:zlib'
import { openZipEntry } from './read-zip'
import {
  countInZip64,
  inZip64,
  type ZipEntry,
  zip64ExtraId,
  zipRecordSizes,
  zipSignatures,
} from './zip-records'

export type StoredZipInput =
  { name: string; bytes: Uint8Array } | { name: string; fromZip: string; entry: ZipEntry }

interface PlannedEntry {
  input: StoredZipInput
  name: Buffer
  size: number
  offset: number
  largeSize: boolean
  largeOffset: boolean
}

const plainVersion = 20
const zip64Version = 45
/** 1 January 1980, the earliest date a zip can hold. */
const modificationDate = 33

export function storedZipSize(inputs: StoredZipInput[]): number {
  return planStoredZip(inputs).totalSize
}

export async function* writeStoredZip(
  inputs: StoredZipInput[],
): AsyncGenerator<Uint8Array, void, undefined> {
  const plan = planStoredZip(inputs)
  const checksums: number[] = []
  for (const entry of plan.entries) {
    const { input } = entry
    const checksum = 'bytes' in input ? crc32(input.bytes) : input.entry.crc32
    checksums.push(checksum)
    yield localHeader(entry, checksum)
    if ('bytes' in input) yield input.bytes
    else yield* await openZipEntry(input.fromZip, input.entry)
  }
  for (const [index, entry] of plan.entries.entries()) {
    yield directoryEntry(entry, checksums[index]!)
  }
  yield endRecords(plan)
}

/** Where everything will stand. */
function planStoredZip(inputs: StoredZipInput[]) {
  let offset = 0
  const entries = inputs.map((input): PlannedEntry => {
    const size = 'bytes' in input ? input.bytes.length : input.entry.uncompressedSize
    const entry = {
      input,
      name: Buffer.from(input.name),
      size,
      offset,
      largeSize: size >= inZip64,
      largeOffset: offset >= inZip64,
    }
    offset += zipRecordSizes.localHeader + entry.name.length + (entry.largeSize ? 20 : 0) + size
    return entry
  })
  let directorySize = 0
  for (const entry of entries) {
    directorySize += zipRecordSizes.directoryEntry + entry.name.length + directoryExtraLength(entry)
  }
  const zip64 = entries.length > countInZip64 || offset >= inZip64 || directorySize >= inZip64
  const endSize =
    zipRecordSizes.end + (zip64 ? zipRecordSizes.end64 + zipRecordSizes.end64Locator : 0)
  return {
    entries,
    directoryOffset: offset,
    directorySize,
    zip64,
    totalSize: offset + directorySize + endSize,
  }
}

function directoryExtraLength({ largeSize, largeOffset }: PlannedEntry): number {
  return largeSize || largeOffset ? 4 + (largeSize ? 16 : 0) + (largeOffset ? 8 : 0) : 0
}

function localHeader({ name, size, largeSize }: PlannedEntry, checksum: number): Buffer {
  const extra = largeSize ? zip64Extra([size, size]) : Buffer.alloc(0)
  const header = Buffer.alloc(zipRecordSizes.localHeader)
  header.writeUInt32LE(zipSignatures.localHeader, 0)
  header.writeUInt16LE(largeSize ? zip64Version : plainVersion, 4)
  header.writeUInt16LE(modificationDate, 12)
  header.writeUInt32LE(checksum, 14)
  header.writeUInt32LE(largeSize ? inZip64 : size, 18)
  header.writeUInt32LE(largeSize ? inZip64 : size, 22)
  header.writeUInt16LE(name.length, 26)
  header.writeUInt16LE(extra.length, 28)
  return Buffer.concat([header, name, extra])
}

function directoryEntry(entry: PlannedEntry, checksum: number): Buffer {
  const { name, size, offset, largeSize, largeOffset } = entry
  const large = [...(largeSize ? [size, size] : []), ...(largeOffset ? [offset] : [])]
  const extra = large.length > 0 ? zip64Extra(large) : Buffer.alloc(0)
  const version = large.length > 0 ? zip64Version : plainVersion
  const header = Buffer.alloc(zipRecordSizes.directoryEntry)
  header.writeUInt32LE(zipSignatures.directoryEntry, 0)
  header.writeUInt16LE(version, 4)
  header.writeUInt16LE(version, 6)
  header.writeUInt16LE(modificationDate, 14)
  header.writeUInt32LE(checksum, 16)
  header.writeUInt32LE(largeSize ? inZip64 : size, 20)
  header.writeUInt32LE(largeSize ? inZip64 : size, 24)
  header.writeUInt16LE(name.length, 28)
  header.writeUInt16LE(extra.length, 30)
  header.writeUInt32LE(largeOffset ? inZip64 : offset, 42)
  return Buffer.concat([header, name, extra])
}

function zip64Extra(values: number[]): Buffer {
  const extra = Buffer.alloc(4 + values.length * 8)
  extra.writeUInt16LE(zip64ExtraId, 0)
  extra.writeUInt16LE(values.length * 8, 2)
  for (const [index, value] of values.entries()) {
    extra.writeBigUInt64LE(BigInt(value), 4 + index * 8)
  }
  return extra
}

function endRecords(plan: ReturnType<typeof planStoredZip>): Buffer {
  const { zip64, directoryOffset, directorySize } = plan
  const count = plan.entries.length
  const end = Buffer.alloc(zipRecordSizes.end)
  end.writeUInt32LE(zipSignatures.end, 0)
  end.writeUInt16LE(zip64 ? countInZip64 : count, 8)
  end.writeUInt16LE(zip64 ? countInZip64 : count, 10)
  end.writeUInt32LE(zip64 ? inZip64 : directorySize, 12)
  end.writeUInt32LE(zip64 ? inZip64 : directoryOffset, 16)
  if (!zip64) return end

  const end64 = Buffer.alloc(zipRecordSizes.end64)
  end64.writeUInt32LE(zipSignatures.end64, 0)
  end64.writeBigUInt64LE(44n, 4)
  end64.writeUInt16LE(zip64Version, 12)
  end64.writeUInt16LE(zip64Version, 14)
  end64.writeBigUInt64LE(BigInt(count), 24)
  end64.writeBigUInt64LE(BigInt(count), 32)
  end64.writeBigUInt64LE(BigInt(directorySize), 40)
  end64.writeBigUInt64LE(BigInt(directoryOffset), 48)

  const locator = Buffer.alloc(zipRecordSizes.end64Locator)
  locator.writeUInt32LE(zipSignatures.end64Locator, 0)
  locator.writeBigUInt64LE(BigInt(directoryOffset + directorySize), 8)
  locator.writeUInt32LE(1, 16)
  return Buffer.concat([end64, locator, end])
}

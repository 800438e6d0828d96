/** The records between and behind the files of a new zip. */
import { countInZip64, inZip64, zip64ExtraId, zipRecordSizes, zipSignatures } from './zip-records'

export interface WrittenEntry {
  name: Buffer
  size: number
  /** As it lies in the zip. */
  packedSize: number
  deflated: boolean
  offset: number
  /** Whether sizes stand in a Zip64 field. This must be settled before the data is written. */
  largeSize: boolean
}

const plainVersion = 20
const zip64Version = 45
const deflateMethod = 8
/** Without it readers take names for an old code page. Plain names read the same either way. */
const utf8Names = 0x0800
/** 1 January 1980, the earliest date a zip can hold. */
const modificationDate = 33

const isLargeOffset = ({ offset }: WrittenEntry) => offset >= inZip64

export const localHeaderSize = ({ name, largeSize }: WrittenEntry) =>
  zipRecordSizes.localHeader + name.length + (largeSize ? 20 : 0)

function directoryEntrySize(entry: WrittenEntry): number {
  const values = (entry.largeSize ? 16 : 0) + (isLargeOffset(entry) ? 8 : 0)
  return zipRecordSizes.directoryEntry + entry.name.length + (values ? 4 + values : 0)
}

function writeCommon(
  header: Buffer,
  at: number,
  { name, size, packedSize, deflated, largeSize }: WrittenEntry,
  checksum: number,
) {
  header.writeUInt16LE(name.some(byte => byte > 0x7f) ? utf8Names : 0, at)
  header.writeUInt16LE(deflated ? deflateMethod : 0, at + 2)
  header.writeUInt16LE(modificationDate, at + 6)
  header.writeUInt32LE(checksum, at + 8)
  header.writeUInt32LE(largeSize ? inZip64 : packedSize, at + 12)
  header.writeUInt32LE(largeSize ? inZip64 : size, at + 16)
  header.writeUInt16LE(name.length, at + 20)
}

export function localHeader(entry: WrittenEntry, checksum: number): Buffer {
  const { name, size, packedSize, largeSize } = entry
  const extra = largeSize ? zip64Extra([size, packedSize]) : Buffer.alloc(0)
  const header = Buffer.alloc(zipRecordSizes.localHeader)
  header.writeUInt32LE(zipSignatures.localHeader, 0)
  header.writeUInt16LE(largeSize ? zip64Version : plainVersion, 4)
  writeCommon(header, 6, entry, checksum)
  header.writeUInt16LE(extra.length, 28)
  return Buffer.concat([header, name, extra])
}

export function directoryEntry(entry: WrittenEntry, checksum: number): Buffer {
  const { name, size, packedSize, offset, largeSize } = entry
  const large = [
    ...(largeSize ? [size, packedSize] : []),
    ...(isLargeOffset(entry) ? [offset] : []),
  ]
  const extra = large.length > 0 ? zip64Extra(large) : Buffer.alloc(0)
  const version = large.length > 0 ? zip64Version : plainVersion
  const header = Buffer.alloc(zipRecordSizes.directoryEntry)
  header.writeUInt32LE(zipSignatures.directoryEntry, 0)
  header.writeUInt16LE(version, 4)
  header.writeUInt16LE(version, 6)
  writeCommon(header, 8, entry, checksum)
  header.writeUInt16LE(extra.length, 30)
  header.writeUInt32LE(isLargeOffset(entry) ? inZip64 : offset, 42)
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

/** The directory begins where the last file ends. */
export function planDirectory(entries: WrittenEntry[], offset: number) {
  const size = entries.reduce((sum, entry) => sum + directoryEntrySize(entry), 0)
  const zip64 = entries.length > countInZip64 || offset >= inZip64 || size >= inZip64
  const endSize =
    zipRecordSizes.end + (zip64 ? zipRecordSizes.end64 + zipRecordSizes.end64Locator : 0)
  return { count: entries.length, offset, size, zip64, totalSize: offset + size + endSize }
}

export function endRecords(directory: ReturnType<typeof planDirectory>): Buffer {
  const { count, offset, size, zip64 } = directory
  const end = Buffer.alloc(zipRecordSizes.end)
  end.writeUInt32LE(zipSignatures.end, 0)
  end.writeUInt16LE(zip64 ? countInZip64 : count, 8)
  end.writeUInt16LE(zip64 ? countInZip64 : count, 10)
  end.writeUInt32LE(zip64 ? inZip64 : size, 12)
  end.writeUInt32LE(zip64 ? inZip64 : offset, 16)
  if (!zip64) return end

  const end64 = Buffer.alloc(zipRecordSizes.end64)
  end64.writeUInt32LE(zipSignatures.end64, 0)
  end64.writeBigUInt64LE(44n, 4)
  end64.writeUInt16LE(zip64Version, 12)
  end64.writeUInt16LE(zip64Version, 14)
  end64.writeBigUInt64LE(BigInt(count), 24)
  end64.writeBigUInt64LE(BigInt(count), 32)
  end64.writeBigUInt64LE(BigInt(size), 40)
  end64.writeBigUInt64LE(BigInt(offset), 48)

  const locator = Buffer.alloc(zipRecordSizes.end64Locator)
  locator.writeUInt32LE(zipSignatures.end64Locator, 0)
  locator.writeBigUInt64LE(BigInt(offset + size), 8)
  locator.writeUInt32LE(1, 16)
  return Buffer.concat([end64, locator, end])
}

/** What reader and writer agree on; every number of a zip is little-endian. */
export const zipSignatures = {
  localHeader: 0x04034b50,
  directoryEntry: 0x02014b50,
  end: 0x06054b50,
  end64: 0x06064b50,
  end64Locator: 0x07064b50,
} as const

/** Lengths without names, extra fields and comments. */
export const zipRecordSizes = {
  localHeader: 30,
  directoryEntry: 46,
  end: 22,
  end64: 56,
  end64Locator: 20,
} as const

/** In a 32-bit field: the value stands in a Zip64 record. */
export const inZip64 = 0xffffffff
/** In the 16-bit entry counts. */
export const countInZip64 = 0xffff
export const zip64ExtraId = 1

export interface ZipEntry {
  name: string
  /** 0 stored, 8 deflate. */
  compressionMethod: number
  crc32: number
  compressedSize: number
  uncompressedSize: number
  localHeaderOffset: number
}

/**
 * The tags of a GeoTIFF that say where it lies; LAS and LAZ files have them, too. Their texts may name any
 * file, even on another machine, and GDAL would open it. So GDAL never reads these tags of a survey: it gets a
 * `geoTiffOf` their harmless parts.
 */
import { open } from 'node:fs/promises'
import { read } from './cloud-header.js'

const texts = 34737
/** As TIFF numbers its tags and types. */
const geoTags = [
  { tag: 33550, type: 12, bytesPerValue: 8 },
  { tag: 33922, type: 12, bytesPerValue: 8 },
  { tag: 34264, type: 12, bytesPerValue: 8 },
  { tag: 34735, type: 3, bytesPerValue: 2 },
  { tag: 34736, type: 12, bytesPerValue: 8 },
  { tag: texts, type: 2, bytesPerValue: 1 },
]
const mostTags = 4096
const longestTag = 65_528

/** Answers the content of each that the file has, with the low bytes first. */
export async function readGeoTags(path) {
  const file = await open(path)
  try {
    const header = await read(file, 0, 16)
    const isLowFirst = header.toString('latin1', 0, 2) === 'II'
    const numberAt = (bytes, place, length) => {
      const used = Math.min(length, 6)
      return isLowFirst
        ? bytes.readUIntLE(place, used)
        : bytes.readUIntBE(place + length - used, used)
    }
    // Files of more than 4 GB have longer numbers.
    const [countSize, placeSize] = numberAt(header, 2, 2) === 43 ? [8, 8] : [2, 4]
    const list = numberAt(header, placeSize, placeSize)
    const start = list + countSize
    const count = numberAt(await read(file, list, countSize), 0, countSize)
    const entrySize = 4 + 2 * placeSize
    const entries = await read(file, start, Math.min(count, mostTags) * entrySize)
    const found = new Map()
    for (let at = 0; at < entries.length; at += entrySize) {
      const [tag, type] = [numberAt(entries, at, 2), numberAt(entries, at + 2, 2)]
      const known = geoTags.find(each => each.tag === tag && each.type === type)
      if (!known) continue
      const length = numberAt(entries, at + 4, placeSize) * known.bytesPerValue
      const value = at + 4 + placeSize
      // What is short stands in the list itself.
      const place = length > placeSize ? numberAt(entries, value, placeSize) : start + value
      const content = await read(file, place, Math.min(length, longestTag))
      if (!isLowFirst && type === 3) content.swap16()
      if (!isLowFirst && type === 12) content.swap64()
      found.set(tag, content)
    }
    return found
  } finally {
    await file.close()
  }
}

/** The text of a reference system that ArcGIS writes where the other tags can't describe it. */
export const textOf = tags => /ESRI PE String = ([^|\0]*)/.exec(tags.get(texts)?.toString())?.[1]

/** A picture of a single cell with these tags, whose texts are but names. */
export function geoTiffOf(tags) {
  const found = geoTags.filter(({ tag }) => tags.has(tag))
  if (found.length === 0) return undefined
  const entries = [256, 257, 258, 259, 262, 273, 277, 278, 279].map(tag => ({
    tag,
    type: 3,
    count: 1,
    value: tag === 258 ? 8 : 1,
  }))
  const head = Buffer.alloc(8 + 2 + 12 * (entries.length + found.length) + 4)
  const parts = [head]
  let end = head.length
  for (const { tag, type, bytesPerValue } of found) {
    const own = tags.get(tag)
    // What fits into four bytes would have to stand in the tag itself.
    const padding = Buffer.alloc(Math.max(0, 8 - own.length))
    const content = Buffer.concat([tag === texts ? onlyNames(own) : own, padding])
    entries.push({ tag, type, count: Math.floor(content.length / bytesPerValue), value: end })
    parts.push(content)
    end += content.length
  }
  head.write('II*\0', 'latin1')
  head.writeUInt32LE(8, 4)
  head.writeUInt16LE(entries.length, 8)
  for (const [index, { tag, type, count, value }] of entries.entries()) {
    const place = 10 + 12 * index
    head.writeUInt16LE(tag, place)
    head.writeUInt16LE(type, place + 2)
    head.writeUInt32LE(count, place + 4)
    head.writeUInt32LE(value, place + 8)
  }
  return Buffer.concat(parts)
}

/** GDAL puts names into a description without a look at their quotes, and reads a whole one after these words. */
const onlyNames = bytes =>
  Buffer.from(bytes.toString('latin1').replace(/"|E(?=SRI PE String)/g, "'"), 'latin1')

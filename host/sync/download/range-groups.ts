/*
 * Plans which byte ranges of a file to request for the chunks that are needed. One walk over the
 * chunks in file order merges adjacent needed ones into segments, and a second pass packs the
 * segments into groups under a byte and a segment limit. The split functions cut such groups down
 * for a store that refuses several ranges in one request, or ranges altogether.
 */
import type { ManifestChunk } from '../content-manifest'

/** Consecutive chunks of a file, fetched as one byte range. */
export type RangeSegment = { start: number; bytes: number; chunks: ManifestChunk[] }

/** The ranges that one request asks for. */
export type RangeGroup = { segments: RangeSegment[]; bytes: number; chunks: ManifestChunk[] }

const mostBytes = 128 * 1024 * 1024
const mostSegments = 64

/** Covers the needed chunks of a file with few requests; a repeated chunk is fetched once. */
export function groupChunkRanges(
  chunks: readonly ManifestChunk[],
  needed: ReadonlySet<string>,
  largest = mostBytes,
  segmentLimit = mostSegments,
): RangeGroup[] {
  const segments: RangeSegment[] = []
  const taken = new Set<string>()
  let offset = 0
  for (const chunk of chunks) {
    if (needed.has(chunk.sha256) && !taken.has(chunk.sha256)) {
      taken.add(chunk.sha256)
      const last = segments.at(-1)
      if (last && last.start + last.bytes === offset && last.bytes + chunk.size <= largest) {
        last.bytes += chunk.size
        last.chunks.push(chunk)
      } else {
        // Sizes 10, 20 and 30 with the first and third needed give segments at 0 and 30, then one
        // group of 40 bytes. A chunk above the limit still gets its own segment.
        segments.push({ start: offset, bytes: chunk.size, chunks: [chunk] })
      }
    }
    // Skipped chunks count too, since the offset is a place in the file.
    offset += chunk.size
  }

  const groups: RangeGroup[] = []
  for (const segment of segments) {
    const last = groups.at(-1)
    if (last && last.segments.length < segmentLimit && last.bytes + segment.bytes <= largest) {
      last.segments.push(segment)
      last.bytes += segment.bytes
      last.chunks.push(...segment.chunks)
    } else {
      groups.push(groupOf(segment))
    }
  }
  return groups
}

export function splitBySegment(groups: readonly RangeGroup[]): RangeGroup[] {
  return groups.flatMap(group => group.segments.map(groupOf))
}

export function splitByChunk(groups: readonly RangeGroup[]): RangeGroup[] {
  return groups.flatMap(group =>
    group.segments.flatMap(segment => {
      let start = segment.start
      return segment.chunks.map(chunk => {
        const single = groupOf({ start, bytes: chunk.size, chunks: [chunk] })
        start += chunk.size
        return single
      })
    }),
  )
}

function groupOf(segment: RangeSegment): RangeGroup {
  // Copied, because grouping pushes further chunks into the group's list and must not lengthen the
  // segment's.
  return { segments: [segment], bytes: segment.bytes, chunks: [...segment.chunks] }
}

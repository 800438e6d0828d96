/** One byte range of a pack that holds several of the tiles asked for. */
export interface PackRangeGroup<T> {
  pack: string
  start: number
  /** One past the last byte. */
  end: number
  tiles: { read: T; at: number; length: number }[]
}

/** Merges reads that lie close together in one pack into few ranges. */
export function groupPackRanges<T>(
  reads: T[],
  placeOf: (read: T) => { pack: string; offset: number; length: number },
  { maxGap = 65_536, maxBytes = 8_388_608 } = {},
): PackRangeGroup<T>[] {
  const packs = new Map<string, { read: T; offset: number; length: number }[]>()
  for (const read of reads) {
    const { pack, offset, length } = placeOf(read)
    const inPack = packs.get(pack) ?? []
    packs.set(pack, inPack)
    inPack.push({ read, offset, length })
  }
  const groups: PackRangeGroup<T>[] = []
  for (const [pack, inPack] of packs) {
    inPack.sort((a, b) => a.offset - b.offset || a.length - b.length)
    let group: PackRangeGroup<T> | undefined
    for (const { read, offset, length } of inPack) {
      const end = Math.max(group?.end ?? 0, offset + length)
      if (!group || offset > group.end + maxGap || end - group.start > maxBytes) {
        group = { pack, start: offset, end: offset + length, tiles: [] }
        groups.push(group)
      }
      group.end = Math.max(group.end, offset + length)
      group.tiles.push({ read, at: offset - group.start, length })
    }
  }
  return groups
}

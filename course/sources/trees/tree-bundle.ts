/**
 * The file that brings a course's trees to the game: the species by number, the
 * tiles with their place on the canvas, and the ids of trees that the studio's
 * edits know by another id. Numbers are little-endian.
 */
import { treeSpeciesIds } from '../../catalogs/trees/tree-numbers'
import type { PlacedTileRow } from './tree-tile-row'

const version = 4

/**
 * The reader has no offsets to jump by, so the order of writes is the format: header, species,
 * tiles, then renames. Counts and lengths precede what they measure, and changing any field's size
 * or place shifts all that follows.
 */
export function writeTreeBundle(
  tiles: readonly PlacedTileRow[],
  renames: ReadonlyMap<string, string> | null,
): Uint8Array<ArrayBuffer> {
  const bundle = new ByteWriter()
  bundle.ascii('TGTR')
  bundle.u32(version)
  bundle.u32(tiles.length)
  bundle.u32(treeSpeciesIds.length)
  for (const species of treeSpeciesIds) bundle.text(species)

  for (const { tileY, tileX, affine, trees, osmIds, taxa } of tiles) {
    bundle.i32(tileY)
    bundle.i32(tileX)
    for (const number of affine) bundle.f64(number)
    bundle.u32(trees.length)
    bundle.bytes(trees)
    bundle.u32(osmIds.length)
    osmIds.forEach((id, index) => {
      bundle.text(id)
      // Taxa run parallel to osmIds. A missing one is written as an empty text, two zero bytes, so
      // that the next id is still read from the right place.
      bundle.text(taxa?.[index] ?? '')
    })
  }

  // Ids that map to themselves say nothing and are left out. If none remain, the whole section is
  // omitted and the file ends after its last tile.
  const renamed = [...(renames ?? [])].filter(([id, editedId]) => id !== editedId)
  if (renamed.length > 0) {
    bundle.ascii('TRID')
    bundle.u32(renamed.length)
    for (const [id, editedId] of renamed) {
      bundle.text(id)
      bundle.text(editedId)
    }
  }
  return bundle.joined()
}

/**
 * Collects the pieces in order and copies them once, in joined(). Pieces are held by reference, so
 * an array passed to bytes() must not change before then.
 */
class ByteWriter {
  private readonly encoder = new TextEncoder()
  private readonly parts: Uint8Array[] = []

  bytes(bytes: Uint8Array): void {
    this.parts.push(bytes)
  }

  ascii(text: string): void {
    this.bytes(this.encoder.encode(text))
  }

  /** The length in bytes, then UTF-8. */
  text(text: string): void {
    const bytes = this.encoder.encode(text)
    // The length has 16 bits. Without this check 65536 bytes would be written as length 0 and the
    // reader would lose its place.
    if (bytes.length > 0xffff) throw new Error(`a text of ${bytes.length} bytes is too long`)
    this.number(2, view => view.setUint16(0, bytes.length, true))
    this.bytes(bytes)
  }

  u32(value: number): void {
    this.number(4, view => view.setUint32(0, value, true))
  }

  i32(value: number): void {
    this.number(4, view => view.setInt32(0, value, true))
  }

  f64(value: number): void {
    this.number(8, view => view.setFloat64(0, value, true))
  }

  joined(): Uint8Array<ArrayBuffer> {
    const joined = new Uint8Array(this.parts.reduce((sum, part) => sum + part.length, 0))
    let offset = 0
    for (const part of this.parts) {
      joined.set(part, offset)
      offset += part.length
    }
    return joined
  }

  /**
   * DataView writes big-endian unless told otherwise, so each callback must pass true.
   */
  private number(size: number, write: (view: DataView) => void): void {
    const bytes = new Uint8Array(size)
    write(new DataView(bytes.buffer))
    this.bytes(bytes)
  }
}

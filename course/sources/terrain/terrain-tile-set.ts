import {
  coarsestTerrainLevel,
  type TerrainTileKey,
  terrainColumnCount,
  terrainRowAt,
  terrainRowsPerDegree,
  terrainTileName,
  worldFraction,
} from './terrain-grid'
import {
  type EncodedTerrainTile,
  type HeightRange,
  rangeOfHeights,
  readTerrainTile,
  sampleTerrainGrid,
  type TerrainTile,
  type TerrainTileCodec,
  terrainTileRange,
} from './terrain-tile'

type TileEntry = TerrainTile | { bytes: Uint8Array; codec: TerrainTileCodec }

/** The tile a level answered from last: neighbouring questions mostly hit it again. */
interface LastTile {
  y: number
  columns: number
  x: number
  tile: TerrainTile | undefined
}

/** Decoded, a tile takes ten times the room. A line across a wide canvas meets far fewer. */
const mostDecoded = 300

/** Terrain tiles of several levels as one ground; the finest height at a place counts. */
export class TerrainTileSet {
  readonly byName = new Map<string, TileEntry>()
  /** The levels that heights are taken from, finest first. */
  readonly levels: number[]
  private ranged: HeightRange | null | undefined
  private readonly lastTiles = new Map<number, LastTile>()
  /** Of the encoded tiles, those asked for last, the latest at the end. */
  private readonly decoded = new Map<string, TerrainTile>()

  constructor(tiles: readonly TerrainTile[]) {
    this.levels = this.add(tiles, tile => tile)
  }

  /** A set that keeps its tiles compressed until a height is asked of them. */
  static ofEncoded(tiles: readonly EncodedTerrainTile[], codec: TerrainTileCodec): TerrainTileSet {
    const set = new TerrainTileSet([])
    set.levels.push(...set.add(tiles, ({ bytes }) => ({ bytes, codec })))
    return set
  }

  /** Returns the levels among the given tiles that can be sampled. */
  add<T extends { key: TerrainTileKey }>(tiles: readonly T[], wrap: (tile: T) => TileEntry) {
    for (const tile of tiles) {
      const name = terrainTileName(tile.key)
      if (!this.byName.has(name)) this.byName.set(name, wrap(tile))
    }
    this.ranged = undefined
    this.lastTiles.clear()
    const levels = new Set(tiles.map(tile => tile.key.level))
    return [...levels].filter(level => level <= coarsestTerrainLevel).sort((a, b) => a - b)
  }

  get size(): number {
    return this.byName.size
  }

  get decodedCount(): number {
    const given = [...this.byName.values()].filter(entry => 'heights' in entry)
    return given.length + this.decoded.size
  }

  has(key: TerrainTileKey): boolean {
    return this.byName.has(terrainTileName(key))
  }

  tile(name: string): TerrainTile | undefined {
    const entry = this.byName.get(name)
    if (!entry || 'heights' in entry) return entry
    const tile = this.decoded.get(name) ?? readTerrainTile(entry.bytes, entry.codec)
    this.decoded.delete(name)
    this.decoded.set(name, tile)
    const [oldest] = this.decoded.keys()
    if (this.decoded.size > mostDecoded) this.decoded.delete(oldest!)
    return tile
  }

  /** Metres, or NaN where no tile holds a height. */
  height(lon: number, lat: number): number {
    const fraction = worldFraction(lon)
    for (const level of this.levels) {
      const last = this.lastTileAt(level, fraction, lat)
      if (!last.tile) continue
      const height = sampleTerrainGrid(
        last.tile.heights,
        fraction * last.columns - last.x,
        lat * terrainRowsPerDegree(level) - last.y,
      )
      if (Number.isFinite(height)) return height
    }
    return Number.NaN
  }

  private lastTileAt(level: number, fraction: number, lat: number): LastTile {
    const y = terrainRowAt(level, lat)
    const last = this.lastTiles.get(level)
    const columns = last?.y === y ? last.columns : terrainColumnCount(level, y)
    const x = Math.min(columns - 1, Math.floor(fraction * columns))
    if (last?.y === y && last.x === x) return last
    const next = { y, columns, x, tile: this.tile(terrainTileName({ level, y, x })) }
    this.lastTiles.set(level, next)
    return next
  }

  range(): HeightRange | null {
    if (this.ranged !== undefined) return this.ranged
    let range: HeightRange | null = null
    for (const entry of this.byName.values()) {
      const own =
        'heights' in entry
          ? rangeOfHeights(entry.heights)
          : terrainTileRange(entry.bytes, entry.codec)
      if (!own) continue
      range = range ? { min: Math.min(range.min, own.min), max: Math.max(range.max, own.max) } : own
    }
    this.ranged = range
    return range
  }
}

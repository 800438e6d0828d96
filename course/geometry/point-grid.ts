/** Points filed by square cells, for finding those near a place. */
import { addTo } from '../basics/add-to'
export class PointGrid<Item> {
  private readonly cells = new Map<number, { x: number; y: number; item: Item }[]>()

  /** Queries reach no farther than one cell. */
  constructor(private readonly cellSize: number) {}

  add(x: number, y: number, item: Item): void {
    const key = cellKey(Math.floor(x / this.cellSize), Math.floor(y / this.cellSize))
    addTo(this.cells, key, { x, y, item })
  }

  /** Every point at most the radius away, with its distance. */
  within(x: number, y: number, radius: number): { item: Item; d: number }[] {
    const column = Math.floor(x / this.cellSize)
    const row = Math.floor(y / this.cellSize)
    const found: { item: Item; d: number }[] = []
    for (let cellX = column - 1; cellX <= column + 1; cellX++) {
      for (let cellY = row - 1; cellY <= row + 1; cellY++) {
        for (const point of this.cells.get(cellKey(cellX, cellY)) ?? []) {
          const d = Math.hypot(point.x - x, point.y - y)
          if (d <= radius) found.push({ item: point.item, d })
        }
      }
    }
    return found
  }

  nearest(x: number, y: number, radius: number): { item: Item; d: number } | null {
    let nearest: { item: Item; d: number } | null = null
    for (const found of this.within(x, y, radius)) {
      if (!nearest || found.d < nearest.d) nearest = found
    }
    return nearest
  }
}

/** Unique for every cell on Earth. */
const cellKey = (column: number, row: number) => column * 2 ** 26 + row

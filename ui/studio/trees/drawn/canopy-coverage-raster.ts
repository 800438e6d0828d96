import type { TreeSet } from '../stored/tree-set'

type CellBox = { x0: number; y0: number; x1: number; y1: number }

/** Whole numbers, so that a set taken out again leaves exactly the cover there was. */
const canopyCoverScale = 65_536
const mostAlpha = 200
const green = [34, 139, 34] as const

/** How much of the ground crowns cover, for views from far above. */
export class CanopyCoverageRaster {
  readonly width: number
  readonly rgba: Uint8ClampedArray<ArrayBuffer>
  private readonly cover: Float64Array
  private held = new Set<TreeSet>()

  constructor(
    readonly x0: number,
    readonly y0: number,
    readonly sizeM: number,
    readonly cellM = 2,
  ) {
    this.width = Math.max(1, Math.ceil(sizeM / cellM))
    this.cover = new Float64Array(this.width ** 2)
    this.rgba = new Uint8ClampedArray(4 * this.cover.length)
    for (let cell = 0; cell < this.rgba.length; cell += 4) this.rgba.set(green, cell)
  }

  /** Takes the sets in place of those held before; returns the cells that changed. */
  sync(sets: readonly TreeSet[]): CellBox | null {
    const next = new Set(sets)
    const box: CellBox = { x0: this.width, y0: this.width, x1: -1, y1: -1 }
    for (const set of this.held) if (!next.has(set)) this.splat(set, -1, box)
    for (const set of next) if (!this.held.has(set)) this.splat(set, 1, box)
    this.held = next
    if (box.x1 < 0) return null
    for (let row = box.y0; row <= box.y1; row++) {
      for (let cell = row * this.width + box.x0; cell <= row * this.width + box.x1; cell++) {
        this.rgba[4 * cell + 3] = Math.round(
          Math.min(1, this.cover[cell]! / canopyCoverScale) * mostAlpha,
        )
      }
    }
    return box
  }

  private splat({ count, x, y, crown }: TreeSet, sign: 1 | -1, box: CellBox) {
    const { x0, y0, cellM, width } = this
    for (let index = 0; index < count; index++) {
      const column = Math.floor((x[index]! - x0) / cellM)
      const row = Math.floor((y[index]! - y0) / cellM)
      if (column < 0 || row < 0 || column >= width || row >= width) continue
      const area = (Math.PI * (crown[index]! / 2) ** 2) / cellM ** 2
      this.cover[row * width + column]! += sign * Math.round(area * canopyCoverScale)
      if (column < box.x0) box.x0 = column
      if (column > box.x1) box.x1 = column
      if (row < box.y0) box.y0 = row
      if (row > box.y1) box.y1 = row
    }
  }
}

import type { Line, Point } from '../../../course/geometry/point'

/** Edges filed by square cells: those that may lie within reach of a place, in their order. */
export class EdgeGrid {
  private readonly cells = new Map<number, number[]>()
  private readonly cell: number

  constructor(edges: readonly Line[], reach: number) {
    const lengths = edges.reduce((sum, [a, b]) => sum + Math.hypot(b![0] - a![0], b![1] - a![1]), 0)
    this.cell = Math.max(2 * reach, (2 * lengths) / Math.max(1, edges.length), 0.1)
    for (const [index, [a, b]] of edges.entries()) this.add(index, a!, b!, reach)
  }

  near([x, y]: Point): readonly number[] {
    return this.cells.get(this.key(this.place(x), this.place(y))) ?? []
  }

  private place(value: number) {
    return Math.floor(value / this.cell)
  }

  private key(column: number, row: number) {
    return column * 2 ** 26 + row
  }

  /** Column by column, so that a long slanting edge is not in every cell of its box. */
  private add(edge: number, a: Point, b: Point, reach: number) {
    const [left, right] = a[0] <= b[0] ? [a, b] : [b, a]
    const width = right[0] - left[0]
    const heightAt = (x: number) => {
      const share = width > 0 ? Math.min(1, Math.max(0, (x - left[0]) / width)) : 0
      return left[1] + (right[1] - left[1]) * share
    }
    const end = this.place(right[0] + reach)
    for (let column = this.place(left[0] - reach); column <= end; column++) {
      const from = column * this.cell - reach
      const to = (column + 1) * this.cell + reach
      const [y1, y2] = width > 0 ? [heightAt(from), heightAt(to)] : [left[1], right[1]]
      const last = this.place(Math.max(y1, y2) + reach)
      for (let row = this.place(Math.min(y1, y2) - reach); row <= last; row++) {
        const key = this.key(column, row)
        const held = this.cells.get(key)
        if (held) held.push(edge)
        else this.cells.set(key, [edge])
      }
    }
  }
}

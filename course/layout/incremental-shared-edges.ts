import type { AxisBox, Point } from '../geometry/point'
import { addSharedRing, pointKey, ringKeysOf, type SharedEdgeIndex } from './shared-edges'

type GivenRing = readonly Point[]

/** More changed points than a long draft has; then it is cheaper to take all as changed. */
const mostRemembered = 5000

/**
 * The shared edges of a course that is built again and again. Each build takes in only the rings
 * that are new and lets go of those that are gone; what the index says is that of a fresh one.
 */
export class IncrementalSharedEdges implements SharedEdgeIndex {
  readonly points = new Set<string>()
  readonly neighbours = new Map<string, Point[]>()
  readonly pointRings = new Map<string, number>()
  readonly edgeRings: SharedEdgeIndex['edgeRings'] = new Map()
  /** Rises with every update. */
  version = 0
  #rings = new Map<GivenRing, number>()
  /** By point the version that last changed whether it is shared, or with whom. */
  readonly #changed = new Map<string, number>()
  #allChanged = 0
  /** Answers of `isAsAt`, which is asked for every ring, until the next update. */
  readonly #since = new Map<number, string[]>()

  /** Rings that leave the box are cut at its border, where their points lie in no ring here. */
  update(rings: Iterable<GivenRing>, clipBounds?: AxisBox | null): this {
    this.version++
    this.#since.clear()
    const now = new Map<GivenRing, number>()
    for (const ring of rings) now.set(ring, (now.get(ring) ?? 0) + 1)
    const before = this.#rings
    this.#rings = now
    const touched = new Map<string, Point>()
    for (const [ring, count] of before) {
      for (let extra = count - (now.get(ring) ?? 0); extra > 0; extra--) this.#drop(ring, touched)
    }
    for (const [ring, count] of now) {
      for (let extra = count - (before.get(ring) ?? 0); extra > 0; extra--) {
        addSharedRing(this, ring, (key, point) => touched.set(key, point))
      }
    }
    const isOnBorder = ([x, y]: Point) =>
      !!clipBounds &&
      (x === clipBounds.minX ||
        x === clipBounds.maxX ||
        y === clipBounds.minY ||
        y === clipBounds.maxY)
    for (const [key, point] of touched) {
      this.#changed.set(key, this.version)
      if (isOnBorder(point)) this.#allChanged = this.version
    }
    if (this.#changed.size > mostRemembered) {
      this.#changed.clear()
      this.#allChanged = this.version
    }
    return this
  }

  /** Whether curves that were fitted at that version would come out the same now. */
  isAsAt(version: number, rings: Iterable<GivenRing>): boolean {
    if (version < this.#allChanged) return false
    let since = this.#since.get(version)
    if (!since) {
      since = [...this.#changed.keys()].filter(key => this.#changed.get(key)! > version)
      this.#since.set(version, since)
    }
    if (since.length === 0) return true
    for (const ring of rings) {
      const { points } = ringKeysOf(ring)
      if (since.some(key => points.has(key))) return false
    }
    return true
  }

  #drop(ring: GivenRing, touched: Map<string, Point>) {
    const { points, edges } = ringKeysOf(ring)
    for (const [key, point] of points) {
      const count = this.pointRings.get(key)! - 1
      if (count > 0) this.pointRings.set(key, count)
      else this.pointRings.delete(key)
      if (count !== 1) continue
      this.points.delete(key)
      touched.set(key, point)
    }
    for (const key of edges.keys()) {
      const edge = this.edgeRings.get(key)!
      if (--edge.count === 0) {
        this.edgeRings.delete(key)
      } else if (edge.count === 1) {
        this.#part(edge.a, edge.b, touched)
        this.#part(edge.b, edge.a, touched)
      }
    }
  }

  #part(from: Point, to: Point, touched: Map<string, Point>) {
    const key = pointKey(from)
    const left = this.neighbours.get(key)!.filter(point => pointKey(point) !== pointKey(to))
    if (left.length > 0) this.neighbours.set(key, left)
    else this.neighbours.delete(key)
    touched.set(key, from)
  }
}

/** Where the pictures lie on the canvas, by their middles: a picture may be resized after it moved. */
import type { ImageryOverlay } from '../../map/canvas-assets'

type Place = {
  id: string
  middle: readonly [number, number]
  /** From the corner that the map places a picture by to its middle. */
  reach: readonly [number, number]
}

export type Placed = readonly Place[]

export const placesOf = (overlays: readonly ImageryOverlay[], canvasSize: number): Placed =>
  overlays.map(({ id, offsetX, offsetY, custom, scale = 1, aspect = 1 }) => {
    const width = custom ? scale * canvasSize : 0
    const reach = [width / 2, (width * aspect) / 2] as const
    return { id, middle: [offsetX + reach[0], offsetY + reach[1]], reach }
  })

const sameM = 1e-6

const isSame = (a: Place, b: Place, toleranceM = sameM) =>
  a.middle.every((value, axis) => Math.abs(value - b.middle[axis]!) <= toleranceM)

/**
 * Where those lay that have moved, and where they lie now. Pictures that only one of them has don't
 * count: the map leaves out those that a course lacks.
 */
export function movedPlaces(before: Placed, after: Placed, ids: readonly string[]) {
  const moved = ids.flatMap(id => {
    const [from, to] = [before, after].map(places => places.find(place => place.id === id))
    return from && to && !isSame(from, to) ? [[from, to] as const] : []
  })
  return [moved.map(([from]) => from), moved.map(([, to]) => to)] as const
}

export const areAt = (places: Placed, now: Placed, toleranceM: number): boolean =>
  places.some(place => now.some(one => one.id === place.id && isSame(one, place, toleranceM)))

/** The corners that take the pictures back, of those that are elsewhere now. */
export function placesToRestore(
  wanted: Placed,
  now: Placed,
  toleranceM?: number,
): Pick<ImageryOverlay, 'id' | 'offsetX' | 'offsetY'>[] {
  return wanted.flatMap(place => {
    const current = now.find(({ id }) => id === place.id)
    if (!current || isSame(current, place, toleranceM)) return []
    const [offsetX, offsetY] = place.middle.map((value, axis) => value - current.reach[axis]!)
    return { id: place.id, offsetX: offsetX!, offsetY: offsetY! }
  })
}

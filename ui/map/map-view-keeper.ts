import type { LatLon } from '../../server/types/place'
import { createValueStore } from '../frame/value-store'
import { lonLatToScene, sceneUnitsPerMetre } from './map-scene'
import { fitView, type MapView } from './map-view'

export type MapOpening = {
  origin: LatLon
  /** The origin when null. */
  centre: LatLon | null
  /** Half the side of the ground square that is shown. */
  radiusM: number
}

export type MapSize = { width: number; height: number }

/** What a page around the map may ask of it. */
export type MapViewController = {
  /** Calls the listener at every change of the view; returns its removal. */
  subscribe(listener: () => void): () => void
  /** Against the opening view, as a whole number. */
  zoomPercent(): number
  isInSight(place: LatLon): boolean
  /** Back to the opening view. */
  reset(): void
}

const refitSlackPx = 48

export function openingView({ origin, centre, radiusM }: MapOpening, size: MapSize): MapView {
  const half = radiusM * sceneUnitsPerMetre(origin.lat)
  const [x, y] = lonLatToScene(centre ?? origin, origin)
  const box = { minX: x - half, maxX: x + half, minY: y - half, maxY: y + half }
  return fitView(box, size.width, size.height)
}

const isShown = ({ width, height }: MapSize) => width >= 2 && height >= 2

/** Keeps the view of one map, and decides when it goes back to the opening view. */
export class MapViewKeeper {
  readonly view = createValueStore<MapView>({ panX: 0, panY: 0, zoom: 1 })
  size: MapSize = { width: 0, height: 0 }
  /** From then on only a new fit key or `reset` brings the opening view back. */
  isMovedByUser = false
  isPressed = false
  private opening: MapOpening | null = null
  private fitted: { key: string; size: MapSize } | null = null

  readonly controller: MapViewController = {
    subscribe: listener => this.view.subscribe(() => listener()),
    zoomPercent: () => {
      if (!this.opening || !isShown(this.size)) return 100
      const opening = openingView(this.opening, this.size).zoom
      return Math.round((this.view.get().zoom / Math.max(opening, 1e-12)) * 100)
    },
    isInSight: place => {
      if (!this.opening || !isShown(this.size)) return true
      const { panX, panY, zoom } = this.view.get()
      const [x, y] = lonLatToScene(place, this.opening.origin)
      const { width, height } = this.size
      const [right, down] = [panX + zoom * x, panY + zoom * y]
      return right >= 0 && right <= width && down >= 0 && down <= height
    },
    reset: () => {
      if (!this.opening || !isShown(this.size)) return
      this.fitted = { key: this.fitted?.key ?? '', size: this.size }
      this.view.set(openingView(this.opening, this.size))
    },
  }

  /** Takes what the page asks for and the present size; true when the map shows another view. */
  fit(opening: MapOpening, key: string, size: MapSize): boolean {
    this.opening = opening
    this.size = size
    if (!isShown(size)) return false
    const { fitted } = this
    const isResized =
      fitted !== null &&
      (Math.abs(size.width - fitted.size.width) > refitSlackPx ||
        Math.abs(size.height - fitted.size.height) > refitSlackPx)
    const isDue = !this.isMovedByUser && (!fitted || isResized)
    if (key === fitted?.key && !isDue) return false
    if (this.isPressed) {
      // A map that jumps under a pressed pointer would move what is being dragged.
      if (fitted) this.fitted = { key: fitted.key, size }
      return false
    }
    this.fitted = { key, size }
    this.view.set(openingView(opening, size))
    return true
  }
}

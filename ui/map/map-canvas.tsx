import {
  memo,
  type ReactNode,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'
import { buildConfig } from '../frame/build-config'
import { classNames } from '../kit/class-names'
import type { TileKey } from './imagery-tiles'
import styles from './map-canvas.module.css'
import { coverOf } from './map-cover'
import { lonLatToScene, sceneToLonLat, sceneUnitsPerMetre } from './map-scene'
import {
  imageryDepthBackoff,
  imageryMaxZoom,
  storedTilesCovering,
  type TileLookup,
  worldTilePath,
} from './map-tiles'
import { type MapView, screenToScene, turnAbout, zoomAbout } from './map-view'
import { type MapViewController, MapViewKeeper } from './map-view-keeper'
import { TileLayer } from './tile-layer'
import { type MapPointerCallbacks, useMapGestures } from './use-map-gestures'
import { useMapMotion } from './use-map-motion'

export type StoredTileLayer = {
  key: string
  opacity: number
  urlOf: TileLookup
  /** Metres east and north. */
  shiftM?: { x: number; y: number } | null
}

export type MapScene = {
  /** Scene units per pixel, for strokes and marks that keep their size on screen. */
  px: number
  toScene: (at: LatLon) => Point
}

export type MapCanvasProps = MapPointerCallbacks & {
  /** Where the scene's (0, 0) lies. */
  origin: LatLon
  /** The middle of the opening view; the origin when left out. */
  openingCentre?: LatLon | null
  /** Half the side of the ground square that the opening view shows. */
  openingRadiusM: number
  /** A new value applies the opening view again. */
  fitKey?: string
  /** Aerial pictures of the whole world. */
  imagery?: boolean
  /** Roads and place names over all pictures. */
  labels?: boolean
  /** The course's own pictures. */
  tileLayers?: readonly StoredTileLayer[]
  /** Turns the map clockwise about a place. */
  rotate?: { deg: number; at: LatLon } | null
  zoomButtons?: boolean
  onView?: (controller: MapViewController) => void
  /** Shown over the map, a loading notice for instance. */
  status?: ReactNode
  className?: string
  /** Drawn over the pictures, in scene units. Keep the function: a new one draws all anew. */
  children?: (scene: MapScene) => ReactNode
}

const noLayers: readonly StoredTileLayer[] = []

/** A map to pan and zoom, with pictures below and the page's own drawing above. */
export function MapCanvas(props: MapCanvasProps) {
  const { openingCentre = null, openingRadiusM, fitKey = '', onView, children } = props
  const { imagery = true, labels, tileLayers = noLayers, zoomButtons, status, className } = props
  const { lon, lat } = props.origin
  const origin = useMemo(() => ({ lon, lat }), [lon, lat])
  const [keeper] = useState(() => new MapViewKeeper())
  const box = useRef<HTMLDivElement>(null)
  const imageryLayer = useRef<HTMLDivElement>(null)
  const imageryGroup = useRef<SVGGElement>(null)
  const contentLayer = useRef<HTMLDivElement>(null)

  const { deg = 0, at } = props.rotate ?? {}
  const [centreX, centreY] = at ? lonLatToScene(at, origin) : [0, 0]
  const turn = useMemo(
    () => (deg === 0 ? null : { deg, centre: [centreX, centreY] as Point }),
    [deg, centreX, centreY],
  )
  const turned = turn ? `rotate(${deg} ${centreX} ${centreY})` : undefined

  const [depth, lowerDepth] = useImageryDepth(origin)
  const [cover, setCover] = useState<TileKey[]>([])
  const showTiles = useCallback(
    (view: MapView) => {
      const next = coverOf(view, keeper.size, origin, depth, turn)
      setCover(before => (sameTiles(before, next) ? before : next))
    },
    [keeper, origin, depth, turn],
  )
  const { settled, settleNow } = useMapMotion(
    keeper,
    { imagery: imageryLayer, imageryGroup, content: contentLayer },
    showTiles,
  )

  const { lon: openingLon, lat: openingLat } = openingCentre ?? origin
  const openView = () => {
    const { clientWidth: width, clientHeight: height } = box.current!
    const centre = { lon: openingLon, lat: openingLat }
    const isNew = keeper.fit({ origin, centre, radiusM: openingRadiusM }, fitKey, { width, height })
    if (isNew) settleNow()
    showTiles(keeper.view.get())
  }
  const latestOpenView = useRef(openView)
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what it heeds
  useLayoutEffect(() => {
    latestOpenView.current = openView
    openView()
  }, [origin, openingLon, openingLat, openingRadiusM, fitKey, showTiles])
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => latestOpenView.current())
    observer.observe(box.current!)
    return () => observer.disconnect()
  }, [])
  useLayoutEffect(() => onView?.(keeper.controller), [onView, keeper])

  const zoomAt = useCallback(
    (factor: number, clientX: number, clientY: number) => {
      const view = keeper.view.get()
      const point = screenToScene(frameOf(box.current), view, clientX, clientY)
      if (!point) return
      keeper.isMovedByUser = true
      keeper.view.set(zoomAbout(view, factor, point))
    },
    [keeper],
  )
  useLayoutEffect(() => {
    const { current } = box
    const onWheel = (event: WheelEvent) => {
      event.preventDefault()
      zoomAt(event.deltaY < 0 ? 1.15 : 1 / 1.15, event.clientX, event.clientY)
    }
    // React listens passively, and the page would scroll with the map.
    current?.addEventListener('wheel', onWheel, { passive: false })
    return () => current?.removeEventListener('wheel', onWheel)
  }, [zoomAt])
  const zoomAtCentre = (factor: number) => {
    const { left, top, width, height } = box.current!.getBoundingClientRect()
    zoomAt(factor, left + width / 2, top + height / 2)
  }

  const gestures = useMapGestures(
    keeper,
    ({ clientX, clientY }) => {
      const point = screenToScene(frameOf(box.current), keeper.view.get(), clientX, clientY)
      if (!point) return null
      const [x, y] = turn ? turnAbout(point, turn.centre, -turn.deg) : point
      return sceneToLonLat(x, y, origin)
    },
    props,
  )

  const px = 1 / Math.max(settled.zoom, 1e-9)
  const scene = useMemo(
    (): MapScene => ({ px, toScene: at => lonLatToScene(at, origin) }),
    [px, origin],
  )
  const content = useMemo(() => children?.(scene), [children, scene])

  return (
    <div
      ref={box}
      role="application"
      aria-label="Map"
      className={classNames(styles.map, className)}
      {...gestures}
      onContextMenu={event => event.preventDefault()}
      onDragStart={event => event.preventDefault()}
    >
      <div ref={imageryLayer} className={styles.layer}>
        <svg aria-hidden="true">
          <g ref={imageryGroup}>
            <g transform={turned}>
              {imagery && <WorldTiles layer="imagery" {...{ cover, origin }} onFail={lowerDepth} />}
              {tileLayers.map(layer => (
                <StoredTiles key={layer.key} {...{ layer, cover, origin }} />
              ))}
              {labels && (
                <>
                  <WorldTiles layer="roads" {...{ cover, origin }} />
                  <WorldTiles layer="places" {...{ cover, origin }} />
                </>
              )}
            </g>
          </g>
        </svg>
      </div>
      <div ref={contentLayer} className={classNames(styles.layer, styles.content)}>
        {/* biome-ignore lint/a11y/noSvgWithoutTitle: it would show as a tooltip over the whole map */}
        <svg>
          <g transform={`translate(${settled.panX} ${settled.panY}) scale(${settled.zoom})`}>
            <g transform={turned}>{content}</g>
          </g>
        </svg>
      </div>
      {status && <div className={styles.status}>{status}</div>}
      {zoomButtons && <ZoomButtons onZoom={zoomAtCentre} />}
    </div>
  )
}

/** As an SVG element of the box's size would tell it. */
function frameOf(box: HTMLElement | null) {
  if (!box) return null
  const { left, top, width } = box.getBoundingClientRect()
  return { getScreenCTM: () => (width > 0 ? new DOMMatrix([1, 0, 0, 1, left, top]) : null) }
}

/** How deep there are pictures around an origin; found by failing. */
function useImageryDepth(origin: LatLon) {
  const [found, setFound] = useState({ origin, depth: imageryMaxZoom.esri })
  const depth = found.origin === origin ? found.depth : imageryMaxZoom.esri
  const lower = useCallback(
    (failedLevel: number) =>
      setFound(before => {
        const depth = before.origin === origin ? before.depth : imageryMaxZoom.esri
        return { origin, depth: imageryDepthBackoff(depth, failedLevel) }
      }),
    [origin],
  )
  return [depth, lower] as const
}

function sameTiles(a: readonly TileKey[], b: readonly TileKey[]): boolean {
  // Both cover a box row by row, so the corners tell.
  const same = (a?: TileKey, b?: TileKey) => a?.z === b?.z && a?.x === b?.x && a?.y === b?.y
  return a.length === b.length && same(a[0], b[0]) && same(a.at(-1), b.at(-1))
}

function WorldTiles(props: {
  layer: Parameters<typeof worldTilePath>[0]
  cover: readonly TileKey[]
  origin: LatLon
  onFail?: (level: number) => void
}) {
  const { layer, cover, origin, onFail } = props
  const tiles = useMemo(() => {
    const { worldImageryUrl } = buildConfig
    if (!worldImageryUrl) return []
    return cover.map(tile => ({ tile, url: worldImageryUrl + worldTilePath(layer, tile) }))
  }, [layer, cover])
  const group = <TileLayer tiles={tiles} origin={origin} onFail={onFail} />
  return layer === 'imagery' ? group : <g pointerEvents="none">{group}</g>
}

type StoredTilesProps = { layer: StoredTileLayer; cover: readonly TileKey[]; origin: LatLon }

/** Hundreds of pictures, which what is drawn over them has nothing to do with. */
const StoredTiles = memo(function StoredTiles(props: StoredTilesProps) {
  const { layer, cover, origin } = props
  const { urlOf, opacity, shiftM } = layer
  const tiles = useMemo(() => storedTilesCovering(cover, urlOf), [cover, urlOf])
  const metre = sceneUnitsPerMetre(origin.lat)
  const shift = shiftM ? `translate(${shiftM.x * metre} ${-shiftM.y * metre})` : undefined
  return (
    <g opacity={opacity} pointerEvents="none" transform={shift}>
      <TileLayer tiles={tiles} origin={origin} />
    </g>
  )
})

function ZoomButtons({ onZoom }: { onZoom: (factor: number) => void }) {
  return (
    <div className={styles.zoom} onPointerDown={event => event.stopPropagation()}>
      <button
        type="button"
        aria-label="Zoom in"
        title="Zoom in on the map"
        onClick={() => onZoom(1.5)}
      >
        +
      </button>
      <button
        type="button"
        aria-label="Zoom out"
        title="Zoom out on the map"
        onClick={() => onZoom(1 / 1.5)}
      >
        −
      </button>
    </div>
  )
}

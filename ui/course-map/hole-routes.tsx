/*
 * Draws the line of play of a course's holes onto a map, with the hole's number on the first leg.
 * HoleRoutesLayer makes one metre projection around the layout's centre and one list of green
 * outlines, and hands both to the component of each hole. `holeRoute` picks the points in those
 * metres; they then go back through longitude and latitude into the scene. Tees, pins and greens
 * must share that projection, since their positions are compared with each other.
 */
import { useMemo } from 'react'
import { invertCanvasFit } from '../../course/geometry/canvas-fit'
import type { Point, Ring } from '../../course/geometry/point'
import {
  farthestFrom,
  greenForPin,
  greenFront,
  holeStartPoint,
  type LocalProjection,
  localMetreProjection,
  routeWhite,
} from '../../course/layout/holes/hole-measures'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { HoleElement, LayoutHole, MappedShape } from '../../server/types/directory-course'
import type { LatLon } from '../../server/types/place'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import { sampledOutline } from '../editor/canvas/shape-outline'
import type { MapScene } from '../map/map-canvas'

export type CanvasPlace = Pick<TerrainCanvas, 'fit' | 'canvasSizeMeters' | 'outerSizeMeters'>

/** In local metres. The built course's greens count, also when it has none. */
export function greenOutlines(
  built: readonly LayoutFeature[] | null,
  canvas: CanvasPlace | null,
  shapes: readonly MappedShape[],
  toMetres: LocalProjection['toMetres'],
): Ring[] {
  // Points of built features lie on the canvas, so they need its fit turned round to become
  // longitude and latitude. An empty `built` list is still truthy and gives no greens, while a
  // null one falls through to the mapped shapes.
  const toLonLat = built && canvas && inverseOf(canvas)
  if (toLonLat) {
    // A feature without a renderType counts as a polygon. Fewer than three points enclose no area
    // and are left out.
    return built
      .filter(
        ({ surface, renderType = 'polygon' }) => surface === 'green' && renderType === 'polygon',
      )
      .filter(({ points }) => points.length >= 3)
      .map(green => sampledOutline(green).map(([x, y]) => toMetres(toLonLat(x, y))))
  }
  // The first ring is a polygon's outer edge; inner rings don't matter for where a green begins.
  return shapes
    .filter(({ golf, closed, rings }) => golf === 'green' && closed && (rings[0]?.length ?? 0) >= 3)
    .map(({ rings }) => rings[0]!.map(([lon, lat]) => toMetres({ lon, lat })))
}

function inverseOf({ fit }: CanvasPlace) {
  try {
    return invertCanvasFit(fit)
  } catch {
    // A fit that can't be inverted must not break rendering: null sends `greenOutlines` on to the
    // mapped shapes.
    return null
  }
}

export type RoutedHole = Pick<LayoutHole, 'holeNumber' | 'par'> & {
  elements: readonly Pick<HoleElement, 'kind' | 'lon' | 'lat'>[]
}

/** As much of a course's hole layout as its routes need. */
export type RoutedLayout = {
  center: LatLon
  holes: readonly RoutedHole[]
  canvas?: CanvasPlace | null
}

/** From the back tee by the aim point to the front of the green; null when there is no line. */
export function holeRoute(
  { par, elements }: RoutedHole,
  greens: readonly Ring[],
  toMetres: LocalProjection['toMetres'],
): Point[] | null {
  const places = (kind: string) => elements.filter(one => one.kind === kind).map(toMetres)
  const teeBoxes = places('teeBox')
  const [pin] = places('pin')
  // On a par 3 the aim point is dropped here, before anything uses it, so it affects neither the
  // choice of tee nor the front of the green. Without a pin such a hole has no route.
  const aimPoint = par === 3 ? undefined : places('aimPoint')[0]
  // The back tee is the one farthest from the pin, or from the aim point when there is no pin:
  // with tees at 0 and 20 and the pin at 312, it is the one at 0.
  const backTee = farthestFrom(teeBoxes, pin ?? aimPoint)
  if (!backTee) return null
  const green = pin && greenForPin(pin, greens)
  const start = green && holeStartPoint({ teeBoxes, aimPoint }, green)
  // Where no green or no start is found, the pin is the end. Without a pin too, `end` is undefined
  // and the route stops at the aim point.
  const end = (green && start && greenFront(start, green)) ?? pin
  const route = [backTee, aimPoint, end].filter(point => point !== undefined)
  // One point alone is no line. HoleRoute relies on two or more points whenever the result isn't
  // null.
  return route.length > 1 ? route : null
}

export function HoleRoute({
  hole,
  greens,
  toMetres,
  toLonLat,
  toScene,
  px,
}: LocalProjection & MapScene & { hole: RoutedHole; greens: readonly Ring[] }) {
  // The metres don't depend on `px` or `toScene`, so zooming need not work the route out again as
  // long as `hole`, `greens` and `toMetres` keep their identity.
  const route = useMemo(() => holeRoute(hole, greens, toMetres), [hole, greens, toMetres])
  if (!route) return null
  const points = route.map(point => toScene(toLonLat(point)))
  const [start, next] = points as [Point, Point]
  // Halfway along the first leg, not the whole route: for 0, 200 and 300 the number sits at 100.
  const middle = { x: (start[0] + next[0]) / 2, y: (start[1] + next[1]) / 2 }
  // Joining the points writes each pair as "x,y", the form a polyline takes. SVG paints in
  // document order, so the disc covers the line and the number lies on the disc. Sizes are
  // multiples of `px`, and the group lets pointer events through to what lies beneath.
  return (
    <g data-hole={hole.holeNumber} pointerEvents="none">
      <polyline
        points={points.join(' ')}
        fill="none"
        stroke={routeWhite}
        strokeWidth={1.5 * px}
        strokeDasharray={`${6 * px} ${4 * px}`}
        strokeLinecap="round"
        opacity={0.7}
      />
      <circle
        cx={middle.x}
        cy={middle.y}
        r={9 * px}
        fill="#0f172a"
        fillOpacity={0.9}
        stroke={routeWhite}
        strokeWidth={1.2 * px}
      />
      <text
        {...middle}
        fill={routeWhite}
        fontSize={10 * px}
        fontWeight={700}
        textAnchor="middle"
        dominantBaseline="central"
      >
        {hole.holeNumber}
      </text>
    </g>
  )
}

export type RoutesProps = MapScene & {
  built?: readonly LayoutFeature[] | null
  canvas?: CanvasPlace | null
  shapes: readonly MappedShape[]
  layout: RoutedLayout | null
}

export function HoleRoutesLayer({
  built = null,
  canvas = null,
  shapes,
  layout,
  px,
  toScene,
}: RoutesProps) {
  // Taken out as two numbers so that the memo below compares values; a new but equal `center`
  // object doesn't rebuild the projection.
  const { lon, lat } = layout?.center ?? {}
  const place = canvas ?? layout?.canvas ?? null
  const drawn = useMemo(() => {
    // Compared with undefined, since 0 is a valid longitude and latitude.
    if (lon === undefined || lat === undefined) return null
    const projection = localMetreProjection({ lon, lat })
    // Kept together so that the greens can't be paired with another projection than the one they
    // were measured in.
    return { projection, greens: greenOutlines(built, place, shapes, projection.toMetres) }
  }, [lon, lat, built, place, shapes])
  if (!layout || !drawn) return null
  return layout.holes.map(hole => (
    <HoleRoute
      key={hole.holeNumber}
      {...{ hole, px, toScene }}
      {...drawn.projection}
      greens={drawn.greens}
    />
  ))
}

import { memo, type ReactNode, useMemo, useRef } from 'react'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import type { RoundHole, RoundShot } from '../../../server/types/rounds'
import { Button } from '../../kit/button'
import { type MapShape, shapesWithin } from './hole-map-shapes'
import {
  areaDrawn,
  canZoomIn,
  isZoomedIn,
  type MapPoint,
  middleOf,
  type PlacedHole,
  placeHole,
  zoomAbout,
} from './hole-map-view'
import styles from './hole-shot-map.module.css'
import { useMapView } from './use-map-view'

type HoleShotMapProps = {
  /** In playing order, mulligans included. */
  shots: readonly RoundShot[]
  hole: RoundHole
  features?: readonly LayoutFeature[]
  layers?: readonly LayoutLayer[]
  canvasSizeMeters?: number
  isComplete: boolean
}

export function HoleShotMap(props: HoleShotMapProps) {
  return props.shots.every(({ isMulligan }) => isMulligan) ? null : <ShotMap {...props} />
}

const zoomStep = 1.5

function ShotMap({
  shots,
  hole,
  features,
  layers,
  canvasSizeMeters,
  isComplete,
}: HoleShotMapProps) {
  const placed = useMemo(
    () => placeHole(shots, hole, canvasSizeMeters),
    [shots, hole, canvasSizeMeters],
  )
  const { fitted } = placed
  const isEmpty = placed.shots.length === 0 && !placed.pin
  const drawing = useRef<SVGSVGElement>(null)
  const { size, view, change, scale, handlers } = useMapView(drawing, fitted)
  const shapes = useMemo(
    () => (isEmpty || !size ? [] : shapesWithin(areaDrawn(fitted, size), features, layers)),
    [isEmpty, fitted, size, features, layers],
  )
  const isZoomed = isZoomedIn(view, fitted)
  const zoom = (factor: number) => change(now => zoomAbout(now, fitted, factor, middleOf(now)))

  return (
    <div className={styles.frame}>
      <svg
        ref={drawing}
        role="img"
        aria-label="Hole shot map"
        viewBox={`${view.x} ${view.y} ${view.width} ${view.height}`}
        className={styles.map}
        data-zoomed={isZoomed}
        {...handlers}
      >
        <Ground shapes={shapes} />
        {!isEmpty && <Marks placed={placed} scale={scale} isComplete={isComplete} />}
      </svg>
      <div className={styles.buttons}>
        <Button
          size="sm"
          aria-label="Zoom in"
          title="Zoom in on the map"
          disabled={!canZoomIn(view, fitted)}
          onClick={() => zoom(zoomStep)}
        >
          +
        </Button>
        <Button
          size="sm"
          aria-label="Zoom out"
          title="Zoom out on the map"
          disabled={!isZoomed}
          onClick={() => zoom(1 / zoomStep)}
        >
          −
        </Button>
        <Button
          size="sm"
          title="Show the whole hole"
          disabled={!isZoomed}
          onClick={() => change(() => fitted)}
        >
          Fit
        </Button>
      </div>
    </div>
  )
}

const lineWidth = 2.5
const dashes = `${2 * lineWidth} ${2 * lineWidth}`

/** Its lines keep their width by themselves, so zooming draws no shape again. */
const Ground = memo(function Ground({ shapes }: { shapes: readonly MapShape[] }) {
  return shapes.map(({ id, path, colour, isOutline, width }) => {
    if (isOutline) {
      return (
        <path
          key={id}
          d={path}
          fill="none"
          stroke={colour}
          strokeWidth={lineWidth}
          strokeDasharray={dashes}
          vectorEffect="non-scaling-stroke"
        />
      )
    }
    return width ? (
      <path key={id} d={path} fill="none" stroke={colour} strokeWidth={width} />
    ) : (
      <path key={id} d={path} fill={colour} />
    )
  })
})

const dotRadius = 11
const pinSize = 10
const colours = { shot: '#60a5fa', pin: '#ef4444', outline: '#0f172a' }

function Marks({
  placed: { shots, mulligans, pin },
  scale,
  isComplete,
}: {
  placed: PlacedHole
  scale: number
  isComplete: boolean
}) {
  /** Within it, a unit is a pixel on screen. */
  const mark = (key: string, { x, y }: MapPoint, children: ReactNode) => (
    <g key={key} transform={`translate(${x} ${y}) scale(${scale})`}>
      {children}
    </g>
  )
  const dot = (radius: number, fill: string) => (
    <circle r={radius} fill={fill} stroke={colours.outline} strokeWidth={0.5 * lineWidth} />
  )
  const last = shots.at(-1)
  return (
    <>
      {pin && mark('pin', pin, <Flag />)}
      {mulligans.map(
        ({ shot, start, end }) =>
          end && (
            <g key={shot.id}>
              <Line from={start} to={end} colour={colours.pin} isDashed />
              {mark('end', end, dot(0.5 * dotRadius, colours.pin))}
            </g>
          ),
      )}
      {shots.map(
        ({ shot, start, end }) =>
          end && <Line key={shot.id} from={start} to={end} colour={colours.shot} />,
      )}
      {shots.map(
        ({ shot, end }) =>
          end && shot.penaltyType && mark(shot.id, end, dot(0.6 * dotRadius, colours.pin)),
      )}
      {shots.map(({ shot, start }) =>
        mark(
          shot.id,
          start,
          <>
            {dot(dotRadius, colours.shot)}
            <text className={styles.number} dy="0.35em">
              {shot.shotNumber}
            </text>
          </>,
        ),
      )}
      {!isComplete &&
        last?.end &&
        !last.shot.penaltyType &&
        mark('ball', last.end, dot(0.6 * dotRadius, 'white'))}
    </>
  )
}

function Line({
  from,
  to,
  colour,
  isDashed,
}: {
  from: MapPoint
  to: MapPoint
  colour: string
  isDashed?: boolean
}) {
  return (
    <line
      x1={from.x}
      y1={from.y}
      x2={to.x}
      y2={to.y}
      stroke={colour}
      strokeWidth={lineWidth}
      strokeDasharray={isDashed ? dashes : undefined}
      vectorEffect="non-scaling-stroke"
    />
  )
}

const Flag = () => (
  <g stroke={colours.outline} fill={colours.pin}>
    <path d={`M 0 0 V ${-2 * pinSize}`} strokeWidth={0.7 * lineWidth} />
    <circle r={0.35 * pinSize} strokeWidth={0.5 * lineWidth} />
    <path
      d={`M 0 ${-2 * pinSize} L ${1.4 * pinSize} ${-1.4 * pinSize} L 0 ${-0.8 * pinSize} Z`}
      strokeWidth={0.3 * lineWidth}
    />
  </g>
)

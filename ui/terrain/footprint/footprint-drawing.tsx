import { createContext, memo, type PointerEvent, useContext, useMemo } from 'react'
import { rectangleAround } from '../../../course/catalogs/canvas-plan'
import type { LatLon, Ring } from '../../../server/types/place'
import { CourseMapOverlay } from '../../course-map/course-map-overlay'
import type { RoutesProps } from '../../course-map/hole-routes'
import type { MapScene } from '../../map/map-canvas'
import { footprintColours } from './footprint-colours'
import { type FootprintPlan, footprintSides, sameSides } from './footprint-plan'

export type SurveyCoverage = { rings: readonly Ring[]; chosen: boolean; hovered: boolean }

type FootprintScene = {
  plan: FootprintPlan | null
  fitted: FootprintPlan | null
  showOuter: boolean
  coverage: readonly SurveyCoverage[]
  seen: readonly Ring[]
  horizon: readonly Ring[]
  golf: Omit<RoutesProps, keyof MapScene>
  lat: number
  /** Gets the way from the pointer to the centre. Missing where nothing can be moved. */
  onGrab?: (offset: { x: number; y: number }) => void
}

/** What is shown reaches the drawing past the map, which need not draw itself again. */
export const FootprintSceneContext = createContext<FootprintScene | null>(null)

function ringPath(rings: readonly Ring[], toScene: MapScene['toScene']): string {
  const place = ([lon, lat]: Ring[number]) =>
    toScene({ lon, lat })
      .map(value => value.toFixed(2))
      .join()
  return rings.map(ring => `M${ring.map(place).join('L')}Z`).join('')
}

type ShapeProps = {
  rings: readonly Ring[]
  scene: MapScene
  colour: string
  /** In pixels; without it there is no outline. */
  width?: number
  fill?: number
  opacity?: number
  dash?: [on: number, off: number]
}

const Shape = memo(function Shape(props: ShapeProps) {
  const { rings, scene, colour, width, fill, opacity, dash } = props
  const path = useMemo(() => ringPath(rings, scene.toScene), [rings, scene])
  return (
    <path
      d={path}
      pointerEvents="none"
      fill={fill ? colour : 'none'}
      fillOpacity={fill}
      {...(width && {
        stroke: colour,
        strokeWidth: width * scene.px,
        strokeOpacity: opacity,
        strokeDasharray: dash?.map(length => length * scene.px).join(' '),
      })}
    />
  )
})

const Golf = memo(function Golf(props: {
  golf: FootprintScene['golf']
  lat: number
  scene: MapScene
}) {
  return <CourseMapOverlay {...props.golf} {...props.scene} lat={props.lat} />
})

function Rectangle(props: Omit<ShapeProps, 'rings'> & { at: LatLon; sides: [number, number] }) {
  const { at, sides, ...rest } = props
  const { lat, lon } = at
  const [width, length] = sides
  const rings = useMemo(
    () => [rectangleAround({ lat, lon }, width, length)],
    [lat, lon, width, length],
  )
  return <Shape {...rest} rings={rings} />
}

const sidesOf = (plan: FootprintPlan): [number, number] => {
  const { width, length } = footprintSides(plan)
  return [width, length]
}

const isMoved = (plan: FootprintPlan, fitted: FootprintPlan) =>
  Math.abs(plan.center.lat - fitted.center.lat) > 1e-7 ||
  Math.abs(plan.center.lon - fitted.center.lon) > 1e-7 ||
  !sameSides(plan, fitted)

export function FootprintDrawing({ scene }: { scene: MapScene }) {
  const shown = useContext(FootprintSceneContext)
  if (!shown) return null
  const { plan, fitted, showOuter, coverage, seen, horizon, golf, lat, onGrab } = shown
  const { footprint, surroundings, surveys, saved } = footprintColours
  return (
    <>
      {coverage
        .filter(({ chosen }) => chosen)
        .flatMap(({ rings }) => rings)
        .map((ring, index) => (
          <CoverageRing
            // biome-ignore lint/suspicious/noArrayIndexKey: the rings have nothing else to go by
            key={index}
            {...{ ring, scene }}
            colour={surveys}
          />
        ))}
      <Golf golf={golf} lat={lat} scene={scene} />
      {plan && fitted && isMoved(plan, fitted) && (
        <Rectangle
          at={fitted.center}
          sides={sidesOf(fitted)}
          scene={scene}
          colour={saved}
          width={1.5}
          opacity={0.9}
          dash={dashes}
        />
      )}
      {seen.length > 0 && <Shape rings={seen} scene={scene} colour={surroundings} fill={0.1} />}
      {horizon.length > 0 && (
        <Shape rings={horizon} scene={scene} colour={footprintColours.horizon} width={3} />
      )}
      {plan && showOuter && (
        <Rectangle
          at={plan.center}
          sides={[plan.outerMeters, plan.outerMeters]}
          scene={scene}
          colour={surroundings}
          width={3}
        />
      )}
      {plan && (
        <Rectangle
          at={plan.center}
          sides={sidesOf(plan)}
          scene={scene}
          colour={footprint}
          width={2}
          opacity={0.95}
        />
      )}
      {plan && onGrab && <CentreHandle at={plan.center} scene={scene} onGrab={onGrab} />}
    </>
  )
}

const dashes: [number, number] = [8, 6]

function CoverageRing({ ring, scene, colour }: { ring: Ring; scene: MapScene; colour: string }) {
  const rings = useMemo(() => [ring], [ring])
  return <Shape {...{ rings, scene, colour }} width={1.5} opacity={0.7} fill={0.16} />
}

function CentreHandle(props: {
  at: LatLon
  scene: MapScene
  onGrab: NonNullable<FootprintScene['onGrab']>
}) {
  const { at, scene, onGrab } = props
  const { px } = scene
  const [cx, cy] = scene.toScene(at)
  const grab = (event: PointerEvent<SVGGElement>) => {
    if (event.button !== 0 || !event.isPrimary) return
    // The map would begin to pan.
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    onGrab({
      x: (left + width / 2 - event.clientX) * px,
      y: (top + height / 2 - event.clientY) * px,
    })
  }
  return (
    <g style={{ cursor: 'grab' }} onPointerDown={grab}>
      <title>Drag to move the canvas</title>
      <circle cx={cx} cy={cy} r={22 * px} fill="transparent" pointerEvents="all" />
      <circle
        cx={cx}
        cy={cy}
        r={5 * px}
        fill={footprintColours.footprint}
        stroke="#0f172a"
        strokeWidth={2 * px}
        pointerEvents="none"
      />
    </g>
  )
}

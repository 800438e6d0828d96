/** A map whose host keeps what it hears. */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { Point } from '../../course/geometry/point'
import '../../ui/kit/base.css'
import { MapCanvas, type MapCanvasProps, type MapScene } from '../../ui/map/map-canvas'
import type { MapViewController } from '../../ui/map/map-view-keeper'
import { setPanSpeed } from '../../ui/map/pan-speed'

const origin = { lon: 8.9127, lat: 49.1344 }
const root = createRoot(document.body.appendChild(document.createElement('main')))
document.querySelector('main')!.style.height = '100vh'

let shown = 0
let heard: string[] = []
let view: MapViewController
const hear = (what: string) => () => void heard.push(what)
const reports = {
  onTapAt: hear('tap'),
  onPointerUpAt: hear('up'),
  onView: (controller: MapViewController) => {
    view = controller
  },
}

/** A mark at the origin, and as many shapes around it as asked for. */
const drawing = (shapes: readonly string[], layouts: { count: number }) => {
  const drawn = (
    <g>
      {shapes.map(path => (
        <path key={path} d={path} fill="#3a7" fillOpacity={0.5} stroke="#fff" strokeWidth={0.02} />
      ))}
    </g>
  )
  return ({ px }: MapScene) => {
    layouts.count++
    return (
      <>
        {drawn}
        <circle id="mark" r={5 * px} fill="red" />
      </>
    )
  }
}

let layouts = { count: 0 }
let draw = drawing([], layouts)

const driver = {
  setPanSpeed,
  /** Shows a new map. */
  show(props: Partial<MapCanvasProps>, shapes?: readonly string[]) {
    heard = []
    if (shapes) {
      layouts = { count: 0 }
      draw = drawing(shapes, layouts)
    }
    flushSync(() =>
      root.render(
        <MapCanvas
          key={++shown}
          origin={origin}
          openingRadiusM={500}
          {...reports}
          {...props}
          className="map"
        >
          {draw}
        </MapCanvas>,
      ),
    )
    document.querySelector<HTMLElement>('.map')!.style.height = '100%'
  },
  heard: () => heard,
  layouts: () => layouts.count,
  zoomPercent: () => view.zoomPercent(),
  /** Where the mark is on the screen, in whole pixels. */
  mark(): Point {
    const { x, y, width, height } = document.querySelector('#mark')!.getBoundingClientRect()
    return [Math.round(x + width / 2), Math.round(y + height / 2)]
  },
  /** The levels of the pictures in the page. */
  levels: () =>
    [...document.querySelectorAll('image')].map(({ href }) =>
      Number(/tile\/(\d+)/.exec(href.baseVal)?.[1]),
    ),
}

declare global {
  interface Window {
    map: typeof driver
  }
}

window.map = driver

import { useEffect, useRef, useState } from 'react'
import type { EditableLayout, HoleLayout } from '../../course/layout/records'
import type { CourseSourcesRequest } from '../../course/sources/trace/sources-from-rows'
import { buildConfig } from '../frame/build-config'
import { drawLayout, type LayoutView } from './draw-layout'
import { LayoutBuildDriver } from './layout-build-driver'
import styles from './layout-picture-page.module.css'
import { traceCapturedShapes } from './trace-captured-shapes'

type LargeCourse = CourseSourcesRequest['doc'] & {
  shapes: CourseSourcesRequest['shapes']
  layouts: HoleLayout[]
}

/**
 * For development: the layout of the stand-in server's large course. Drag to move, scroll to
 * zoom; `#x,y,scale` in the address opens a place.
 */
export default function LayoutPicturePage() {
  const { layout, status } = useLargeCourse()
  const canvas = useRef<HTMLCanvasElement>(null)
  const [view, setView] = useState(viewOfAddress)

  useEffect(() => {
    const { current } = canvas
    if (!current || !layout) return
    const draw = () => {
      current.width = current.clientWidth
      current.height = current.clientHeight
      drawLayout(current, layout, view)
    }
    draw()
    addEventListener('resize', draw)
    return () => removeEventListener('resize', draw)
  }, [layout, view])

  return (
    <div className={styles.page}>
      <canvas
        ref={canvas}
        onPointerMove={({ buttons, movementX, movementY }) => {
          if (buttons === 0) return
          setView(({ x, y, scale }) => ({
            x: x - movementX / scale,
            y: y - movementY / scale,
            scale,
          }))
        }}
        onWheel={({ deltaY }) =>
          setView(before => ({ ...before, scale: before.scale * Math.exp(-deltaY / 500) }))
        }
      />
      <output className={styles.status}>{status}</output>
    </div>
  )
}

function viewOfAddress(): LayoutView {
  const [x, y, scale] = location.hash.slice(1).split(',').map(Number)
  return x && y && scale ? { x, y, scale } : { x: 1000, y: 1000, scale: 0.4 }
}

function useLargeCourse(): { layout: EditableLayout | null; status: string } {
  const [state, setState] = useState<{ layout: EditableLayout | null; status: string }>({
    layout: null,
    status: 'Reading the course…',
  })
  useEffect(() => {
    let started = 0
    const driver = new LayoutBuildDriver(({ shapes, error }) => {
      const took = Math.round(performance.now() - started)
      const status = error ?? `${shapes?.features.length} shapes, built in ${took} ms`
      setState({ layout: shapes, status })
    })
    const build = async () => {
      const response = await fetch(`${buildConfig.apiBaseUrl}/dev/large-course`)
      if (!response.ok) throw new Error('This page needs the stand-in server.')
      const { shapes, layouts, ...doc }: LargeCourse = await response.json()
      const { sources } = await traceCapturedShapes(doc, shapes)
      started = performance.now()
      const course = { sources, input: doc.input, layouts, ground: null, yardFences: [] }
      driver.build({ course, edits: [], ground: 'parkland' })
    }
    build().catch(error => setState({ layout: null, status: String(error) }))
    return () => driver.end()
  }, [])
  return state
}

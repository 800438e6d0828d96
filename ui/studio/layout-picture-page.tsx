import { useEffect, useRef, useState } from 'react'
import { drawLayout, type LayoutView } from './draw-layout'
import styles from './layout-picture-page.module.css'
import { useLargeCourse } from './use-large-course'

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

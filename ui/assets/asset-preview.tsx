/*
 * Shows a converted model in a WebGL view that can be turned by dragging, zoomed by buttons and
 * switched between levels of detail. React keeps only the chosen level and a message. The view
 * itself lives in a ref, is opened by an effect for each new model and closed when that model
 * goes. Pointer and button handlers talk to it directly, and do nothing while there is none.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { failureText } from '../frame/failure-text'
import { Button } from '../kit/button'
import styles from './asset-preview.module.css'
import { formatCount } from './asset-words'
import { PreviewView } from './preview-view'

type AssetPreviewProps = {
  previewGlb: Uint8Array<ArrayBuffer>
  /** Of each level of detail, the finest first. */
  lodTriangles: number[]
}

export default function AssetPreview({ previewGlb, lodTriangles }: AssetPreviewProps) {
  const stage = useRef<HTMLDivElement>(null)
  const view = useRef<PreviewView | null>(null)
  // Where the pointer was last seen during a drag, and null between drags. As a ref it can change
  // with each move without a render.
  const held = useRef<{ x: number; y: number } | null>(null)
  // The same number as lod, kept where the effect can read it without depending on it. Choosing a
  // level so doesn't load the model again, and a new model opens at the level last chosen.
  const shownLod = useRef(0)
  const [lod, setLod] = useState(0)
  const [message, setMessage] = useState<string | null>(null)

  useEffect(() => {
    setMessage(null)
    try {
      view.current = new PreviewView(stage.current!, 'Asset preview: drag to turn it')
    } catch {
      setMessage("This computer can't draw the preview (no WebGL).")
      return
    }
    const opened = view.current
    opened.show(shownLod.current)
    opened.load(previewGlb).catch(error => {
      // A load may fail after its view was replaced or closed, and its message would then stand
      // over another model.
      if (view.current === opened) {
        setMessage(`The preview couldn't be drawn: ${failureText(error, 'unknown reason')}`)
      }
    })
    return () => {
      // Cleared before closing, so that a load broken off by close() no longer counts as current
      // and reports nothing.
      view.current = null
      opened.close()
    }
  }, [previewGlb])

  function showLod(index: number) {
    shownLod.current = index
    setLod(index)
    view.current?.show(index)
  }

  function turn({ clientX: x, clientY: y }: PointerEvent) {
    if (!held.current) return
    // Passes on the step since the last move, not since the press: from x 100 to 104 is 4, and the
    // next move counts from 104.
    view.current?.turn(x - held.current.x, y - held.current.y)
    held.current = { x, y }
  }

  const release = () => {
    held.current = null
  }

  return (
    <div className={styles.preview}>
      <div
        ref={stage}
        className={styles.stage}
        onPointerDown={event => {
          // The zoom buttons lie inside the stage. Capturing the pointer for the stage would take
          // the release, and the click with it, away from them.
          if (event.target instanceof Element && event.target.closest('button')) return
          // With the pointer captured, moves and the release still arrive when the drag leaves the
          // stage.
          event.currentTarget.setPointerCapture(event.pointerId)
          held.current = { x: event.clientX, y: event.clientY }
        }}
        onPointerMove={turn}
        onPointerUp={release}
        onPointerCancel={release}
      >
        {message && <p className={styles.message}>{message}</p>}
        <div className={styles.zoom}>
          <Button
            size="sm"
            aria-label="Zoom in"
            title="Move the view closer"
            onClick={() => view.current?.zoomBy(0.8)}
          >
            +
          </Button>
          <Button
            size="sm"
            aria-label="Zoom out"
            title="Move the view further away"
            onClick={() => view.current?.zoomBy(1.25)}
          >
            −
          </Button>
        </div>
      </div>
      <div className={styles.lods}>
        {lodTriangles.map((triangles, index) => (
          <Button
            // biome-ignore lint/suspicious/noArrayIndexKey: a level is known by its place
            key={index}
            size="sm"
            aria-pressed={index === lod}
            title={`Show LOD${index}: ${formatCount(triangles)} triangles, as it is drawn ${index === 0 ? 'up close' : 'further away'}`}
            onClick={() => showLod(index)}
          >
            LOD{index}
          </Button>
        ))}
      </div>
    </div>
  )
}

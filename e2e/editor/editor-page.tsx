/** The map editor with a host that keeps what it hears. Opened by `test-editor.ts`. */
import { createRef } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import type { Point } from '../../course/geometry/point'
import type { SplineEditorHandle, SplineEditorInputs } from '../../ui/editor/editor-inputs'
import type { SplineEditorState } from '../../ui/editor/editor-state'
import { useSplineEditor } from '../../ui/editor/editor-store'
import { SplineEditor } from '../../ui/editor/spline-editor'
import '../../ui/kit/base.css'

/** Reports that the host can be made to listen to. */
const heard = [
  'onFeaturesEdited',
  'onOverlaysChange',
  'onShapesMoved',
  'onToolChange',
  'onUndo',
] as const

let root: Root | undefined
let inputs: SplineEditorInputs
let context: ReturnType<typeof useSplineEditor>
const handle = createRef<SplineEditorHandle>()
let reports: Record<string, unknown[]> = {}

function Probe() {
  context = useSplineEditor()
  return null
}

const driver = {
  handle,
  reports: () => reports,
  close() {
    root?.unmount()
    root = undefined
    reports = {}
    document.body.replaceChildren()
  },
  show(next: Partial<SplineEditorInputs>, listenTo: readonly (typeof heard)[number][] = []) {
    if (!root) {
      inputs = {} as SplineEditorInputs
      root = createRoot(document.body.appendChild(document.createElement('main')))
      document.querySelector('main')!.style.height = '100vh'
    }
    const callbacks = Object.fromEntries(
      listenTo.map(name => [name, (report: unknown) => (reports[name] ??= []).push(report)]),
    )
    inputs = { ...inputs, ...next, ...callbacks }
    flushSync(() =>
      root!.render(<SplineEditor ref={handle} {...inputs} mapLayer={() => <Probe />} />),
    )
  },
  state: (): SplineEditorState => context.getState(),
  dispatch: (...actions: Parameters<typeof context.dispatch>) => context.dispatch(...actions),
  /** Where a place of the canvas is on the screen. */
  onScreen([x, y]: Point): Point {
    const surface = document.querySelector<SVGSVGElement>('[aria-label="Course map"]')!
    const { panX, panY, zoom } = context.viewport.get()
    const place = new DOMPoint(x * zoom + panX, y * zoom + panY)
    const point = place.matrixTransform(surface.getScreenCTM()!)
    return [point.x, point.y]
  },
}

export type EditorDriver = typeof driver

declare global {
  interface Window {
    editor: EditorDriver
  }
}

window.editor = driver

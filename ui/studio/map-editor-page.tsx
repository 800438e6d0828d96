import { useMemo } from 'react'
import type { EditableLayout } from '../../course/layout/records'
import { SplineEditor } from '../editor/spline-editor'
import type { CourseCanvasAssets } from '../map/canvas-assets'
import styles from './layout-picture-page.module.css'
import { useLargeCourse } from './use-large-course'

/**
 * For development: the map editor on the stand-in server's large course. Nothing is saved.
 * `?steps` shows it as a step of the studio does.
 */
export default function MapEditorPage() {
  const { layout, frame, status } = useLargeCourse()
  if (!layout || !frame) return <output className={styles.status}>{status}</output>
  return (
    <div className={styles.page}>
      <Editor layout={layout} canvasSize={frame.canvasSize} />
    </div>
  )
}

function Editor({ layout, canvasSize }: { layout: EditableLayout; canvasSize: number }) {
  const assets = useMemo(() => plainCanvas(canvasSize), [canvasSize])
  const document = useMemo(
    () => ({ features: layout.features, layers: layout.layers, holeLayouts: layout.layouts }),
    [layout],
  )
  const steps = useMemo(() => stepsOf(layout), [layout])
  const inSteps = new URLSearchParams(location.search).has('steps')
  return (
    <SplineEditor
      assets={assets}
      document={document}
      regionSelect
      guided={inSteps}
      stepGroups={inSteps ? steps : undefined}
      history={{ canUndo: true, canRedo: true }}
    />
  )
}

const plainCanvas = (canvasSizeMeters: number): CourseCanvasAssets => ({
  canvasSizeMeters,
  files: {
    rawHeightmap: null,
    hillshade: null,
    googleOverlay: null,
    googleOverlayOuter: null,
    bingOverlay: null,
    bingOverlayOuter: null,
  },
  minMax: null,
})

const stepsOf = ({ layers }: EditableLayout) =>
  layers.map(({ id, name, featureIds }) => ({ id, label: name, featureIds, shown: true }))

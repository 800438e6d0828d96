import { type Ref, useState } from 'react'
import type { SplineEditorHandle, SplineEditorInputs } from '../../editor/editor-inputs'
import { SplineEditor } from '../../editor/spline-editor'
import type { ImageryOverlay } from '../../map/canvas-assets'
import { useCourseCanvasAssets } from '../../map/course-canvas-assets'
import type { ReadyCourseEditorDoc } from './course-editor-doc'
import type { CourseMapEditor } from './course-map-editor'
import styles from './course-map-host.module.css'

type Props = Omit<SplineEditorInputs, 'assets' | 'initialData'> & {
  course: CourseMapEditor
  doc: ReadyCourseEditorDoc
  editorRef?: Ref<SplineEditorHandle>
  /** As the map opens. */
  overlays: readonly ImageryOverlay[]
}

/** The map editor as the steps of the guide use it: the draft keeps the edits and their history. */
export function CourseMapHost({ course, doc, editorRef, overlays, ...inputs }: Props) {
  const assets = useCourseCanvasAssets(doc)
  const [initialData] = useState(() => ({
    overlays: [...overlays],
    layers: [],
    features: [],
    holeLayouts: [],
  }))
  const { canUndo, canRedo, undoWhat, redoWhat } = course
  if (!assets) return <MapLoading />
  return (
    <div className={styles.map}>
      <SplineEditor
        key={doc.courseId}
        ref={editorRef}
        assets={assets}
        initialData={initialData}
        guided
        courseTitle={doc.input.title || 'Course'}
        showImportButton={false}
        showSaveButton={false}
        regionSelect={!inputs.imageryOnly}
        onUndo={course.undo}
        onRedo={course.redo}
        history={{ canUndo, canRedo, undoWhat, redoWhat }}
        {...inputs}
      />
    </div>
  )
}

export const MapLoading = () => (
  <p role="status" className={styles.loading}>
    Loading the map…
  </p>
)

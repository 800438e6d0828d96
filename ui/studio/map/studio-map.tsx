import { memo, type RefObject, useEffect, useRef, useState } from 'react'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import type {
  EditorHistoryInput,
  SplineEditorHandle,
  SplineEditorInputs,
} from '../../editor/editor-inputs'
import { courseView } from '../../editor/editor-store'
import { canvasSizeOf, viewSquareOf } from '../../editor/initial-state'
import { SplineEditor } from '../../editor/spline-editor'
import { createValueStore } from '../../frame/value-store'
import { StepLoading } from '../../kit/busy-note'
import type { CourseCanvasAssets, ImageryOverlay } from '../../map/canvas-assets'
import { useCourseCanvasAssets } from '../../map/course-canvas-assets'
import { isHillshadeAddress } from '../../map/hillshade'
import type { ReadyCourseEditorDoc } from './course-editor-doc'
import styles from './studio-map.module.css'

type Props = Omit<SplineEditorInputs, 'assets' | 'initialData' | 'history'> & {
  history: MapHistoryButtons
  doc: ReadyCourseEditorDoc
  editorRef?: RefObject<SplineEditorHandle | null>
  /** As the map opens. */
  overlays: readonly ImageryOverlay[]
}

export type MapHistoryButtons = EditorHistoryInput & { undo(): void; redo(): void }

/**
 * The map editor as the steps of the guide use it: the draft keeps the edits and their history. The
 * whole editor is drawn again when anything it is given changes, so give it the same objects.
 */
export const StudioMap = memo(function StudioMap(props: Props) {
  const assets = useCourseCanvasAssets(props.doc)
  if (!assets) return <MapLoading />
  const { hillshade } = assets.files
  // One that is yet to be made names its ground; a server's address is signed anew each time.
  const shaded = isHillshadeAddress(hillshade) ? hillshade : !!hillshade
  const pictures = [shaded, !!assets.imagery].join()
  return <OpenMap key={pictures} {...props} assets={assets} />
})

/**
 * The same while one place is shown, so that the next step opens where this one was left. The first
 * opens on the course, without its surroundings.
 */
const viewportOf = memoizeLatest(
  (_courseId: string, _lon: number, _lat: number, size: number, extent: number) =>
    createValueStore(courseView(size, extent)),
)

/**
 * Opened anew when the terrain was rebuilt, or when pictures have arrived that could not be read
 * before, with all of them where they are by then.
 */
function OpenMap(props: Props & { assets: CourseCanvasAssets }) {
  const { history, doc, editorRef, overlays, ...inputs } = props
  const { extent } = viewSquareOf(inputs.assets)
  const { center } = doc.frame
  const viewport = viewportOf(doc.courseId, ...center, canvasSizeOf(inputs.assets), extent)
  const [initialData] = useState(() => ({
    overlays: [...overlays],
    layers: [],
    features: [],
    holeLayouts: [],
  }))
  const ownRef = useRef<SplineEditorHandle>(null)
  const editor = editorRef ?? ownRef
  // It opens with the course's own pictures alone. Those that players added may have come before it.
  useEffect(() => {
    editor.current?.setCustomOverlays(initialData.overlays.filter(({ custom }) => custom))
  }, [editor, initialData])
  return (
    <div className={styles.map}>
      <SplineEditor
        key={doc.courseId}
        viewport={viewport}
        ref={editor}
        initialData={initialData}
        guided
        courseTitle={doc.input.title || 'Course'}
        showImportButton={false}
        showSaveButton={false}
        regionSelect={!inputs.imageryOnly}
        onUndo={history.undo}
        onRedo={history.redo}
        history={history}
        {...inputs}
      />
    </div>
  )
}

export const MapLoading = () => <StepLoading what="Loading the map…" />

import { useRef, useState } from 'react'
import type { TerrainCanvas } from '../../../server/types/terrain-canvas'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import { Notice } from '../../kit/notice'
import { canvasForFrame } from '../../map/frame-fit'
import { hillshadeKeyOf } from '../../map/hillshade'
import { StudioSidebar } from '../../map/studio-sidebar'
import { isReady, type ReadyCourse } from '../map/course-map-editor'
import { MapLoading, StudioMap } from '../map/studio-map'
import type { StepBodyProps } from '../step-body-props'
import { alignCanopyOverlayId } from '../trees/planting/canopy-trees'
import { AlignLayers } from './align-layers'
import { canopyLayerId, isShapeLayer } from './align-looks'
import styles from './align-step.module.css'
import { layerControls } from './layer-controls'
import { useAlignDocument } from './use-align-document'
import { useAlignMoves } from './use-align-moves'
import { useAlignPictures } from './use-align-pictures'
import { type LayerLooks, useLayerLooks } from './use-layer-looks'
import { useShapeOffsets } from './use-shape-offsets'

const canopyLayerIds = [alignCanopyOverlayId]

/** Lines up the pictures, the map's shapes and the canopy's trees with the shaded ground. */
export default function AlignStepPage({ course, directoryId }: StepBodyProps) {
  const looks = useLayerLooks()
  if (!isReady(course)) return <MapLoading />
  const { frame, canvas } = course.doc
  if (!canvas) {
    return (
      <p role="status" className={styles.none}>
        This course has no shaded ground to align to yet: its terrain was built before the imagery
        was. Rebuild the terrain, then come back.
      </p>
    )
  }
  // Rebuilt terrain has pictures and places of its own: moves of those before mean nothing there. Only
  // what is shown and unlocked stays, as the player may be about to drag it.
  const ground = hillshadeKeyOf(canvasForFrame(frame, canvas) ?? canvas)
  return (
    <AlignStep key={ground} courseId={directoryId} course={course} canvas={canvas} looks={looks} />
  )
}

type Props = { courseId: string; course: ReadyCourse; canvas: TerrainCanvas; looks: LayerLooks }

function AlignStep({ courseId, course, canvas, looks }: Props) {
  const { frame } = course.doc
  const { unlocked } = looks
  const editor = useRef<SplineEditorHandle>(null)
  const [error, setError] = useState<string | null>(null)

  const offsets = useShapeOffsets(courseId, frame, course.align)
  const document = useAlignDocument(course, offsets, looks)
  const pictures = useAlignPictures(course, editor, looks)
  const moves = useAlignMoves(frame, canvas, editor, pictures, offsets)
  const layers = layerControls(looks, editor, document, pictures.imagery)

  return (
    <div className={styles.step}>
      <div className={styles.map}>
        {error && <Notice tone="danger">{error}</Notice>}
        {document ? (
          <StudioMap
            imageryOnly
            history={moves.history}
            doc={course.doc}
            editorRef={editor}
            overlays={pictures.shown}
            document={document}
            movedLayerIds={unlocked === canopyLayerId ? canopyLayerIds : undefined}
            onShapesMoved={
              isShapeLayer(unlocked) ? drag => moves.moveShapes(unlocked, drag) : undefined
            }
            onOverlaysChange={moves.onOverlaysChange}
          />
        ) : (
          <MapLoading />
        )}
      </div>
      <StudioSidebar
        id="studio-align-layers"
        label="Layers"
        side="right"
        tour="align-layers"
        className={styles.layers}
      >
        <AlignLayers
          courseId={courseId}
          course={course}
          canvas={canvas}
          images={pictures.images}
          offsets={offsets}
          looks={looks}
          onPatch={layers.patch}
          onLock={layers.lock}
          onPictureSet={(unitId, change) => pictures.changeImages(new Map([[unitId, change]]))}
          onError={setError}
        />
      </StudioSidebar>
    </div>
  )
}

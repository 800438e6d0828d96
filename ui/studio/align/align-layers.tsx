import { useRef } from 'react'
import type { Frame } from '../../../course/geometry/frame'
import type { ImageryKey, TerrainCanvas } from '../../../server/types/terrain-canvas'
import { failureText } from '../../frame/failure-text'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { overlayOffsetFor, overlayOffsetsOf } from '../../map/imagery-overlays'
import { noHillshadeHint } from '../../map/overlay-layers'
import { OverlayLayersPanel, type OverlayRow } from '../../map/overlay-layers-panel'
import {
  longestReferenceImageLabel,
  type PlacedReferenceImage,
  type ReferenceImage,
  referenceImageTypes,
  referenceImageWidthLimits,
} from '../../map/reference-images'
import type { ReadyCourse } from '../map/course-map-editor'
import { offsetText } from './align-changes'
import { canopyLayerId, type LayerPatch, shapesLayerId } from './align-looks'
import styles from './align-step.module.css'
import { SliderRow } from './slider-row'
import { useReferenceImageUpload } from './upload-picture'
import type { LayerLooks } from './use-layer-looks'
import type { ShapeOffsets } from './use-shape-offsets'

type Props = {
  courseId: string
  course: ReadyCourse
  canvas: TerrainCanvas
  images: readonly PlacedReferenceImage[]
  offsets: ShapeOffsets
  looks: LayerLooks
  onPatch(id: string, patch: LayerPatch): void
  onLock(id: string, locked: boolean): void
  onPictureSet(unitId: string, change: Partial<ReferenceImage>): void
  onError(message: string | null): void
}

export function AlignLayers(props: Props) {
  const { courseId, course, canvas, images, offsets, looks } = props
  const { onPatch, onLock, onPictureSet, onError } = props
  const { doc, align, apply } = course
  const { frame } = doc
  const fileInput = useRef<HTMLInputElement>(null)
  const upload = useReferenceImageUpload(courseId)

  const row = (id: string, label: string, more: Partial<OverlayRow> = {}): OverlayRow => ({
    id,
    label,
    ...looks.lookOf(id),
    locked: id !== looks.unlocked,
    ...more,
  })
  const drafted = overlayOffsetsOf(Object.fromEntries(align.overlays))
  const placed = { ...canvas, overlayOffsets: { ...canvas.overlayOffsets, ...drafted } }
  const badgeOf = (key: ImageryKey) => offsetText(overlayOffsetFor(placed, key))
  const rows = [
    ...images.map(({ unitId, image }) => {
      const id = `reference-${unitId}`
      const set = (change: Partial<ReferenceImage>) => onPictureSet(unitId, change)
      const remove = () => {
        if (looks.unlocked === id) onLock(id, true)
        apply([{ op: 'remove', unitId }])
      }
      const extra = (
        <PictureFields image={image} canvasSize={frame.canvasSize} onSet={set} onRemove={remove} />
      )
      return row(id, image.label, { extra })
    }),
    row(shapesLayerId, 'OpenStreetMap', {
      badge: offsetText(offsets.now.shapes),
      title:
        "OpenStreetMap's golf shapes (greens, tees, fairways, bunkers, water), moved onto the shaded lidar ground: the footprint's survey offset",
    }),
    row(canopyLayerId, 'Canopy trees', {
      badge: offsetText(offsets.now.canopy),
      ...(!offsets.hasCanopy && { hint: 'none stored yet' }),
      title:
        "The trees from the canopy map, moved onto the trees in the pictures: the course's canopy offset",
    }),
    row('bingOverlay', 'Bing', { badge: badgeOf('bingInner') }),
    row('googleOverlay', 'Google', { badge: badgeOf('googleInner') }),
    row('hillshade', 'Shaded ground (lidar)', {
      locked: undefined,
      hint: noHillshadeHint(canvas),
    }),
  ]

  const importReferencePicture = async (file: File) => {
    onError(null)
    try {
      const stored = await upload.mutateAsync(file)
      const unitId = crypto.randomUUID()
      const value = newPicture(file.name, frame, stored)
      apply([{ op: 'add', unitId, slot: 'referenceImages', after: null, value, pointLists: [] }])
      onLock(`reference-${unitId}`, false)
    } catch (error) {
      onError(failureText(error, String(error)))
    }
  }
  return (
    <OverlayLayersPanel
      title="Layers"
      rows={rows}
      note="Unlock one to drag it onto the shading; everything locked stays put."
      onPatch={onPatch}
      onLock={onLock}
      actions={
        <div className={styles.import} data-tour="align-import">
          <input
            ref={fileInput}
            type="file"
            hidden
            aria-label="A picture to add"
            accept={referenceImageTypes.join()}
            onChange={event => {
              const [file] = event.target.files ?? []
              event.target.value = ''
              if (file) void importReferencePicture(file)
            }}
          />
          <Button
            size="sm"
            disabled={upload.isPending}
            title="Import an overlay: a picture of the course (a course map, an old aerial; PNG, JPEG or WebP, up to 25 MB) to place over the shading"
            onClick={() => fileInput.current?.click()}
          >
            {upload.isPending ? 'Uploading…' : 'Import overlay'}
          </Button>
        </div>
      }
    />
  )
}

/** Half as wide as the course, in its middle. */
export function newPicture(
  fileName: string,
  { center, canvasSize }: Pick<Frame, 'center' | 'canvasSize'>,
  stored: Pick<ReferenceImage, 'key' | 'aspect'>,
): ReferenceImage {
  const { min, max } = referenceImageWidthLimits
  return {
    ...stored,
    label:
      fileName
        .replace(/\.[^.]*$/, '')
        .trim()
        .slice(0, longestReferenceImageLabel) || 'Picture',
    center: [...center],
    widthM: Math.round(Math.min(max, Math.max(min, canvasSize / 2))),
    rotationDeg: 0,
  }
}

type PictureProps = {
  image: ReferenceImage
  canvasSize: number
  onSet(change: Partial<ReferenceImage>): void
  onRemove(): void
}

function PictureFields({ image, canvasSize, onSet, onRemove }: PictureProps) {
  const { label, widthM, rotationDeg } = image
  const { min, max } = referenceImageWidthLimits
  return (
    <div className={styles.picture}>
      <SliderRow
        label="Size"
        title={`How wide ${label} is on the ground`}
        value={widthM}
        min={min}
        max={Math.min(max, 3 * canvasSize)}
        step={10}
        words={metres => `${Math.round(metres)} m`}
        onSet={size => onSet({ widthM: size })}
      />
      <SliderRow
        label="Turn"
        title={`How far ${label} is turned`}
        value={rotationDeg > 180 ? rotationDeg - 360 : rotationDeg}
        min={-180}
        max={180}
        step={1}
        words={degrees => `${Math.round(degrees)}°`}
        onSet={degrees => onSet({ rotationDeg: (degrees + 360) % 360 })}
      />
      <Button size="sm" title={`Take ${label} off the course`} onClick={onFirstClick(onRemove)}>
        Remove
      </Button>
    </div>
  )
}

import {
  type Dispatch,
  type SetStateAction,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { SourceEdit } from '../../../course/sources/document/document'
import type { MetreOffset, TerrainCanvas } from '../../../server/types/terrain-canvas'
import { useDraft } from '../../draft/use-draft'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import { Notice } from '../../kit/notice'
import type { ImageryOverlay } from '../../map/canvas-assets'
import { canvasForFrame } from '../../map/frame-fit'
import { hillshadeKeyOf } from '../../map/hillshade'
import { canvasImageryOverlays, overlayOffsetsOf } from '../../map/imagery-overlays'
import {
  movedReferenceImages,
  type ReferenceImage,
  referenceImageOverlays,
} from '../../map/reference-images'
import { StudioSidebar } from '../../map/studio-sidebar'
import type { ReadyCourseEditorDoc } from '../map/course-editor-doc'
import { MapLoading, StudioMap } from '../map/studio-map'
import { useReferenceImages } from '../map/use-map-pictures'
import type { StepBodyProps } from '../step-body-props'
import {
  alignCanopyOverlayId,
  canopyTreesFromTiles,
  useCanopyOffset,
} from '../trees/planting/canopy-trees'
import {
  canopyChange,
  isSameOffset,
  movedOffset,
  overlayChanges,
  surveyChange,
} from './align-changes'
import { alignDocument, shiftBetween } from './align-document'
import { AlignLayers } from './align-layers'
import {
  alignLayerDefaults,
  canopyLayerId,
  type LayerPatch,
  overlayIdsOf,
  shapesLayerId,
} from './align-looks'
import styles from './align-step.module.css'
import { areAt, movedPlaces, type Placed, placesOf, placesToRestore } from './picture-places'

type Move =
  | { kind: 'pictures'; from: Placed; to: Placed }
  | { kind: 'canopy' | 'shapes'; from: MetreOffset; to: MetreOffset }

const notMoved: MetreOffset = { x: 0, y: 0 }
const nothing = () => {}
const canopyLayerIds = [alignCanopyOverlayId]
/** The draft keeps whole centimetres. */
const draftedToM = 0.01

/** Lines up the pictures, the map's shapes and the canopy's trees with the shaded ground. */
export default function AlignStepPage(props: StepBodyProps) {
  const [looks, setLooks] = useState<Looks>(new Map())
  const [unlocked, setUnlocked] = useState<string | null>(null)
  const { doc, shapes } = props.course
  if (!doc || !shapes) return <MapLoading />
  if (!doc.canvas) {
    return (
      <p role="status" className={styles.none}>
        This course has no shaded ground to align to yet: its terrain was built before the imagery
        was. Rebuild the terrain, then come back.
      </p>
    )
  }
  // Rebuilt terrain has pictures and places of its own: moves of those before mean nothing there. Only
  // what is shown and unlocked stays, as the player may be about to drag it.
  const ground = hillshadeKeyOf(canvasForFrame(doc.frame, doc.canvas) ?? doc.canvas)
  const layers = { looks, setLooks, unlocked, setUnlocked }
  return <AlignStep key={ground} {...props} {...layers} doc={doc} canvas={doc.canvas} />
}

type Looks = ReadonlyMap<string, typeof alignLayerDefaults.shapes>

type Props = StepBodyProps & {
  doc: ReadyCourseEditorDoc
  canvas: TerrainCanvas
  looks: Looks
  setLooks: Dispatch<SetStateAction<Looks>>
  unlocked: string | null
  setUnlocked(id: string | null): void
}

function AlignStep(props: Props) {
  const { course, directoryId, doc, canvas, looks, setLooks, unlocked, setUnlocked } = props
  const { frame } = doc
  const editor = useRef<SplineEditorHandle>(null)
  const { align } = course
  const { setSurveyOffset, setCanopyOffset, setOverlayOffset } = useDraft(draft => ({
    setSurveyOffset: draft.setSurveyOffset,
    setCanopyOffset: draft.setCanopyOffset,
    setOverlayOffset: draft.setOverlayOffset,
  }))
  const [error, setError] = useState<string | null>(null)
  const lookOf = useCallback(
    (id: string) =>
      looks.get(id) ??
      alignLayerDefaults[id as keyof typeof alignLayerDefaults] ??
      alignLayerDefaults.picture,
    [looks],
  )

  const stored = frame.osmShiftMeters
  const survey = align.survey?.offset ?? stored ?? notMoved
  const { data: canopyData } = useCanopyOffset(directoryId)
  const laid = canopyData?.laid ?? notMoved
  const player = canopyData?.player ?? null
  const canopy = align.canopy?.offset ?? laid

  const tiles = course.treeTiles?.tiles
  const canopyTrees = useMemo(
    () => (tiles ? canopyTreesFromTiles(tiles, frame) : []),
    [tiles, frame],
  )
  const [shapesLook, canopyLook] = [lookOf(shapesLayerId), lookOf(canopyLayerId)]
  const built = useMemo(
    () =>
      course.stored &&
      alignDocument(
        course.stored,
        { shift: shiftBetween(survey, stored ?? notMoved), look: shapesLook },
        { trees: canopyTrees, shift: shiftBetween(canopy, laid), look: canopyLook },
      ),
    [course.stored, survey, stored, shapesLook, canopyTrees, canopy, laid, canopyLook],
  )
  // After a submit the course is built anew, and the map stays meanwhile.
  const [document, setDocument] = useState(built)
  if (built && built !== document) setDocument(built)

  const { images, urls } = useReferenceImages(course)
  const pictures = useMemo(
    () =>
      referenceImageOverlays(frame, images, urls, { movable: true }).map(overlay => ({
        ...overlay,
        ...lookOf(overlay.id),
        locked: overlay.id !== unlocked,
      })),
    [frame, images, urls, lookOf, unlocked],
  )
  useEffect(() => editor.current?.setCustomOverlays(pictures), [pictures])
  const imagery = useMemo(() => {
    const drafted = overlayOffsetsOf(Object.fromEntries(align.overlays))
    return canvasImageryOverlays(frame, canvas, new Set(), { movable: true, drafted })
  }, [frame, canvas, align.overlays])
  // The list can be used before the map is there, which then opens as the list says.
  const opening = imagery.map(overlay => {
    const id = overlay.id.replace(/Outer$/, '')
    const { visible, opacity } = lookOf(id)
    const isShown = visible && id === overlay.id
    return { ...overlay, visible: isShown, opacity, locked: id !== unlocked }
  })

  /**
   * The moves since the step was opened, to take back. The draft's own notes can't do it: moves of a
   * player's pictures are edits of the map, whose latest is always undone first, and that may be a
   * picture added or removed since. Here the move alone goes back, as a new edit.
   */
  const [moves, setMoves] = useState<readonly Move[]>([])
  const push = (move: Move) => setMoves(before => [...before, move])
  const placed = useRef<Placed>(placesOf(imagery, frame.canvasSize))
  const isRestoring = useRef(false)
  const { apply, latest } = course
  /** What else was just changed of a picture, and isn't shown yet, stays. */
  const changePictures = (changes: ReadonlyMap<string, Partial<ReferenceImage>>) => {
    const units = latest().sources?.units ?? []
    apply(
      units.flatMap(({ id: unitId, value }): SourceEdit[] => {
        const change = changes.get(unitId)
        return change ? [{ op: 'unit', unitId, value: { ...(value as object), ...change } }] : []
      }),
    )
  }
  const onOverlaysChange = (overlays: ImageryOverlay[]) => {
    const before = placed.current
    placed.current = placesOf(overlays, frame.canvasSize)
    const moved = movedReferenceImages(frame, images, overlays)
    // Pictures of players also report what the draft has just changed about them.
    const ids = [
      ...imagery.map(({ id }) => id),
      ...moved.map(({ unitId }) => `reference-${unitId}`),
    ]
    const [from, to] = movedPlaces(before, placed.current, ids)
    if (from.length === 0) return
    if (isRestoring.current) isRestoring.current = false
    else push({ kind: 'pictures', from, to })
    for (const [overlay, change] of overlayChanges(frame, canvas, overlays)) {
      setOverlayOffset(overlay, change)
    }
    changePictures(new Map(moved.map(({ unitId, image: { center } }) => [unitId, { center }])))
  }

  const restore = useCallback((places: Placed, toleranceM?: number) => {
    const elsewhere = placesToRestore(places, placed.current, toleranceM)
    if (elsewhere.length === 0 || !editor.current) return
    isRestoring.current = true
    editor.current.restoreOverlays(elsewhere)
  }, [])
  // A picture whose move is taken out of the draft's list goes back on the map, too.
  useEffect(() => {
    const places = placesOf(imagery, frame.canvasSize)
    if (editor.current) restore(places, draftedToM)
    else placed.current = places
  }, [imagery, frame, restore])

  const moveShapes = (kind: 'canopy' | 'shapes', offset: MetreOffset) =>
    kind === 'canopy'
      ? setCanopyOffset(canopyChange(offset, player, laid))
      : setSurveyOffset(surveyChange(offset, stored))
  const onShapesMoved = (drag: MetreOffset) => {
    const kind = unlocked === canopyLayerId ? 'canopy' : 'shapes'
    const from = kind === 'canopy' ? canopy : survey
    const to = movedOffset(from, drag)
    push({ kind, from, to })
    moveShapes(kind, to)
  }
  const shown = placesOf([...imagery, ...pictures], frame.canvasSize)
  /** Not one that was taken out of the draft's list, nor of a picture that was removed since. */
  const lastMove = moves.findLast(({ kind, to }) =>
    kind === 'pictures'
      ? areAt(to, shown, draftedToM)
      : isSameOffset(to, kind === 'canopy' ? canopy : survey),
  )
  const undo = () => {
    if (!lastMove) return
    setMoves(moves.slice(0, moves.indexOf(lastMove)))
    if (lastMove.kind === 'pictures') restore(lastMove.from)
    else moveShapes(lastMove.kind, lastMove.from)
  }
  const latestUndo = useRef(undo)
  useEffect(() => {
    latestUndo.current = undo
  })
  const canUndo = lastMove !== undefined
  const history = useMemo(
    () => ({
      undo: () => latestUndo.current(),
      redo: nothing,
      canUndo,
      canRedo: false,
      undoWhat: 'the last move',
    }),
    [canUndo],
  )

  const patch = (id: string, change: LayerPatch) => {
    setLooks(before => new Map(before).set(id, { ...lookOf(id), ...change }))
    const isCanopy = id === canopyLayerId
    if (isCanopy || id === shapesLayerId) {
      // The map keeps how its layers are shown, whatever a new document says.
      const layerIds = document?.layers
        .map(layer => layer.id)
        .filter(layerId => canopyLayerIds.includes(layerId) === isCanopy)
      editor.current?.setShapes({ ...change, layerIds })
    }
    const ids = overlayIdsOf(id)
    const [inner] = ids
    if (!inner) return
    if (change.visible !== undefined) editor.current?.setOverlaysVisible([inner], change.visible)
    if (change.opacity !== undefined) editor.current?.setOverlaysOpacity(ids, change.opacity)
  }
  const lock = (id: string | null) => {
    // All of them: after an upload, another may be unlocked than when it began.
    const pictureIds = imagery.map(overlay => overlay.id)
    editor.current?.setOverlaysLocked(pictureIds, true)
    if (id) {
      editor.current?.setOverlaysLocked(overlayIdsOf(id), false)
      if (!lookOf(id).visible) patch(id, { visible: true })
    }
    setUnlocked(id)
  }

  const isLayoutMoved = unlocked === shapesLayerId || unlocked === canopyLayerId
  return (
    <div className={styles.step}>
      <div className={styles.map}>
        {error && <Notice tone="danger">{error}</Notice>}
        {document ? (
          <StudioMap
            imageryOnly
            history={history}
            doc={doc}
            editorRef={editor}
            overlays={[...opening, ...pictures]}
            document={document}
            movedLayerIds={unlocked === canopyLayerId ? canopyLayerIds : undefined}
            onShapesMoved={isLayoutMoved ? onShapesMoved : undefined}
            onOverlaysChange={onOverlaysChange}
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
          courseId={directoryId}
          frame={frame}
          canvas={canvas}
          overlays={align.overlays}
          images={images}
          survey={survey}
          canopy={canopy}
          hasCanopy={canopyData?.stored !== false}
          unlocked={unlocked}
          lookOf={lookOf}
          onPatch={patch}
          onLock={(id, locked) => lock(locked ? null : id)}
          apply={apply}
          onPictureSet={(unitId, change) => changePictures(new Map([[unitId, change]]))}
          onError={setError}
        />
      </StudioSidebar>
    </div>
  )
}

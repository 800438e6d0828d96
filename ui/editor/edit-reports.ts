/**
 * Tells the host of edits, and takes in the documents that it hands over. One that comes during a drag was made
 * without that edit, and the shape would jump back. So it waits: when the drag ends, the edit is reported
 * first, and then laid over the newest document.
 */
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { ImageryOverlay } from '../map/canvas-assets'
import type { EditorBodyInputs, FeatureEdits } from './editor-inputs'
import type { EditorDocument } from './editor-state'
import type { SplineEditorContextValue } from './editor-store'

type Store = Pick<SplineEditorContextValue, 'getState' | 'dispatch' | 'subscribe'>
type Callbacks = Pick<EditorBodyInputs, 'onFeaturesEdited' | 'onOverlaysChange'>

export class EditReports {
  private features: LayoutFeature[]
  private overlays: ImageryOverlay[]
  private document: EditorDocument | null = null
  private heldDocument: EditorDocument | null = null
  private heldOverlays: readonly ImageryOverlay[] | null = null
  private isDue = false
  private run: ReturnType<typeof setTimeout> | null = null

  constructor(
    private readonly store: Store,
    private readonly callbacks: () => Callbacks,
  ) {
    this.features = store.getState().features
    this.overlays = store.getState().overlays
  }

  /** Returns the end, which still reports what was under way. */
  start(): () => void {
    const stop = this.store.subscribe(() => {
      if (this.isDue) return
      this.isDue = true
      // What one press or click dispatches is one edit to the host.
      queueMicrotask(() => {
        this.isDue = false
        this.flush()
      })
    })
    return () => {
      stop()
      if (this.store.getState().dragTarget) this.store.dispatch({ type: 'END_DRAG' })
      this.endRun()
      this.flush()
    }
  }

  /**
   * The edit is part of a run, which goes on while edits follow within the pause. The host gets the
   * whole run as one edit, with one undo.
   */
  continueRun(pauseMs: number) {
    if (this.run) clearTimeout(this.run)
    this.run = setTimeout(() => this.endRun(), pauseMs)
  }

  endRun() {
    if (!this.run) return
    clearTimeout(this.run)
    this.run = null
    this.flush()
  }

  replaceDocument(document: EditorDocument) {
    this.document = document
    this.heldDocument = document
    this.flush()
  }

  restoreDocument() {
    if (this.document) this.replaceDocument(this.document)
  }

  setCustomOverlays(overlays: readonly ImageryOverlay[]) {
    this.heldOverlays = overlays
    this.flush()
  }

  flush() {
    const state = this.store.getState()
    if (state.dragTarget || this.run) return
    const edits = compareFeatures(this.features, state.features)
    const moved = movedOverlays(this.overlays, state.overlays)
    const isOverlayEdit = state.overlays !== this.overlays
    this.features = state.features
    this.overlays = state.overlays
    const { heldDocument, heldOverlays } = this
    this.heldDocument = null
    this.heldOverlays = null

    const { onFeaturesEdited, onOverlaysChange } = this.callbacks()
    if (edits) onFeaturesEdited?.(edits)
    if (isOverlayEdit) onOverlaysChange?.(state.overlays)
    if (heldDocument) {
      const document = edits ? withEdits(heldDocument, edits) : heldDocument
      this.store.dispatch({ type: 'REPLACE_DOCUMENT', ...document })
      this.features = this.store.getState().features
    }
    if (heldOverlays) {
      const overlays = heldOverlays.map(overlay => ({ ...overlay, ...moved.get(overlay.id) }))
      this.store.dispatch({ type: 'SET_CUSTOM_OVERLAYS', overlays })
    }
  }
}

/** Nothing when both hold the same records. */
export function compareFeatures(
  before: readonly LayoutFeature[],
  after: readonly LayoutFeature[],
): FeatureEdits | undefined {
  if (before === after) return undefined
  const edits: FeatureEdits = { changed: [], added: [], removed: [] }
  if (before.length === after.length && after.every(({ id }, index) => id === before[index]!.id)) {
    edits.changed = after.filter((shape, index) => shape !== before[index])
  } else {
    const gone = new Map(before.map(shape => [shape.id, shape]))
    for (const shape of after) {
      const old = gone.get(shape.id)
      gone.delete(shape.id)
      if (!old) edits.added.push(shape)
      else if (old !== shape) edits.changed.push(shape)
    }
    edits.removed = [...gone.keys()]
  }
  return Object.values(edits).some(list => list.length > 0) ? edits : undefined
}

function withEdits(document: EditorDocument, edits: FeatureEdits): EditorDocument {
  const changed = new Map(edits.changed.map(shape => [shape.id, shape]))
  const removed = new Set(edits.removed)
  const known = new Set(document.features.map(({ id }) => id))
  const added = edits.added.filter(({ id }) => !known.has(id))
  return {
    ...document,
    features: [
      ...document.features
        .filter(({ id }) => !removed.has(id))
        .map(shape => changed.get(shape.id) ?? shape),
      ...added,
    ],
    layers: document.layers.map(layer => {
      const ids = added.filter(({ layerId }) => layerId === layer.id).map(({ id }) => id)
      const isTouched = ids.length > 0 || layer.featureIds.some(id => removed.has(id))
      if (!isTouched) return layer
      return { ...layer, featureIds: [...layer.featureIds.filter(id => !removed.has(id)), ...ids] }
    }),
  }
}

type Place = Pick<ImageryOverlay, 'offsetX' | 'offsetY'>

/** Where the pictures are that moved since the last report. */
function movedOverlays(
  before: readonly ImageryOverlay[],
  after: readonly ImageryOverlay[],
): Map<string, Place> {
  const moved = new Map<string, Place>()
  if (before === after) return moved
  const places = new Map(before.map(overlay => [overlay.id, overlay]))
  for (const { id, offsetX, offsetY } of after) {
    const old = places.get(id)
    if (old && (old.offsetX !== offsetX || old.offsetY !== offsetY)) {
      moved.set(id, { offsetX, offsetY })
    }
  }
  return moved
}

/** Knows whether the document differs from the one that was last saved, and saves it. */
import type { EditorBodyInputs, SplineEditorHandle } from './editor-inputs'
import type { SplineDocument, SplineEditorState } from './editor-state'
import type { SplineEditorContextValue } from './editor-store'
import { emptyDocument, savedDocumentOf } from './saved-document'

type Store = Pick<SplineEditorContextValue, 'getState' | 'subscribe'>
type Inputs = Pick<EditorBodyInputs, 'guided' | 'onSave'>

/**
 * A moment of the document. Its saved form is only written when it is asked for: a large course
 * takes longer to write than one frame lasts.
 */
interface Moment {
  state: SplineEditorState
  /** Every drag counts as a change, even one that moved nothing. */
  drags: number
}

const savedParts = ['overlays', 'layers', 'features', 'holeLayouts', 'courseStyle'] as const

const isSame = (a: Moment, b: Moment) =>
  a.drags === b.drags && savedParts.every(part => a.state[part] === b.state[part])

export class DocumentSaving {
  private now: Moment
  private baseline: Moment | null = null
  private isInFlight = false

  constructor(
    private readonly store: Store,
    private readonly inputs: () => Inputs,
    private readonly show: (shown: { isSaving?: boolean; error?: string | null }) => void,
  ) {
    this.now = { state: store.getState(), drags: 0 }
    this.takeBaseline()
  }

  start(): () => void {
    let before = this.store.getState()
    const follow = (state: SplineEditorState) => {
      if (!state.dragTarget) {
        this.now = { state, drags: this.now.drags + (before.dragTarget ? 1 : 0) }
        this.takeBaseline()
      }
      before = state
    }
    follow(before)
    return this.store.subscribe(follow)
  }

  /** The document as first shown, with its default look. */
  private takeBaseline() {
    const { treePreset, treeMix, housePreset } = this.now.state.courseStyle
    if (!this.baseline && treePreset && treeMix && housePreset) this.baseline = this.now
  }

  isDirty(): boolean {
    return !this.inputs().guided && !!this.baseline && !isSame(this.now, this.baseline)
  }

  pendingShapeChanges(): ReturnType<SplineEditorHandle['pendingShapeChanges']> {
    const changes = { added: 0, changed: 0, removed: 0 }
    if (!this.isDirty()) return changes
    const saved = new Map(this.baseline!.state.features.map(shape => [shape.id, shape]))
    for (const { id, points, surface } of this.now.state.features) {
      const old = saved.get(id)
      saved.delete(id)
      if (!old) changes.added++
      else if (old.points !== points || old.surface !== surface) changes.changed++
    }
    changes.removed = saved.size
    return changes
  }

  async save({ force = false, rethrow = false } = {}): Promise<void> {
    const { onSave, guided } = this.inputs()
    if (!onSave || this.isInFlight) return
    if (!force && this.baseline && !this.isDirty()) return
    const saved = this.now
    const document: SplineDocument = guided ? emptyDocument : savedDocumentOf(saved.state)
    this.isInFlight = true
    this.show({ isSaving: true })
    try {
      await onSave(document)
      this.baseline = saved
      this.show({ error: null })
    } catch (error) {
      console.error('Failed to save:', error)
      this.show({
        error: error instanceof Error ? error.message : 'Failed to save. Please try again.',
      })
      if (rethrow) throw error
    } finally {
      this.isInFlight = false
      this.show({ isSaving: false })
    }
  }
}

/** Nodes of one shape picked with Ctrl, beside the selected one. */
import type { PickedPoints } from './editor-screen'
import type { EditorSelection, SplineEditorState } from './editor-state'

type Picked = PickedPoints | null

/** A newly selected node is picked alone; nodes that no longer exist drop out. */
export function followSelection(
  picked: Picked,
  before: SplineEditorState,
  { selection, features }: SplineEditorState,
): Picked {
  if (selection.type !== 'point') return null
  const { featureId, pointIndex } = selection
  const alone = { featureId, indices: [pointIndex] }
  if (selection !== before.selection || !picked) return alone
  if (features === before.features) return picked
  const shape = features.find(({ id }) => id === picked.featureId)
  const indices = picked.indices.filter(index => index < (shape?.points.length ?? 0))
  if (indices.length === picked.indices.length) return picked
  return indices.length > 0 ? { ...picked, indices } : alone
}

/** Adds the node or takes it off; the first such press on a shape starts from its selected node. */
export function togglePicked(
  picked: Picked,
  selection: EditorSelection,
  featureId: string,
  index: number,
): Picked {
  if (picked?.featureId !== featureId) {
    const isOwn = selection.type === 'point' && selection.featureId === featureId
    const indices = isOwn ? [selection.pointIndex, index] : [index]
    return { featureId, indices: [...new Set(indices)] }
  }
  const indices = picked.indices.includes(index)
    ? picked.indices.filter(other => other !== index)
    : [...picked.indices, index]
  return indices.length > 0 ? { featureId, indices } : null
}

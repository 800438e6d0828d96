/** The selected shapes, and the ways in which panels change them. */
import { useMemo } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { FeatureUpdates } from '../editor-state'
import { useEditorState, useRestingEditorState, useSplineEditor } from '../editor-store'
import { selectedIds } from '../reducer/reducer-parts'

export interface SelectedShapes {
  /** In the order in which they were selected. */
  ids: readonly string[]
  /** In the document's order. */
  shapes: readonly LayoutFeature[]
  update: (updates: FeatureUpdates, continues?: boolean) => void
  /** One undo step for all of them. */
  updateEach: (change: (shape: LayoutFeature) => FeatureUpdates) => void
}

export function useSelectedShapes(): SelectedShapes {
  const { dispatch, getState } = useSplineEditor()
  const selection = useEditorState(state => state.selection)
  const features = useRestingEditorState(state => state.features)
  return useMemo(() => {
    const ids = selectedIds(selection)
    const wanted = new Set(ids)
    const [featureId, ...others] = ids
    return {
      ids,
      shapes: features.filter(({ id }) => wanted.has(id)),
      update(updates, continues) {
        if (featureId === undefined) return
        const coalesce = !!continues
        if (others.length === 0) dispatch({ type: 'UPDATE_FEATURE', featureId, updates, coalesce })
        else dispatch({ type: 'UPDATE_FEATURES', featureIds: ids, updates, coalesce })
      },
      updateEach(change) {
        // As they are now: a field may report later than it was drawn.
        const present = getState().features.filter(({ id }) => wanted.has(id))
        dispatch({
          type: 'UPDATE_FEATURES_BATCH',
          featureUpdates: present.map(shape => ({ featureId: shape.id, updates: change(shape) })),
        })
      },
    }
  }, [dispatch, getState, selection, features])
}

/** The value that all shapes share. */
export function commonValue<Value>(
  shapes: readonly LayoutFeature[],
  read: (shape: LayoutFeature) => Value,
): Value | undefined {
  const [first, ...others] = shapes
  if (!first) return undefined
  const value = read(first)
  return others.every(shape => read(shape) === value) ? value : undefined
}

export const renderTypeOf = ({ renderType = 'polygon' }: LayoutFeature) => renderType

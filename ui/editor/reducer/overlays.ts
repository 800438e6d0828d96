/*
 * Edits the pictures laid over the map, mostly by merging a few fields into those with the given
 * ids. Only the reordering is an undo step of its own. The list of custom overlays is replaced as
 * a whole, while the others stay in place.
 */
import type { ImageryOverlay } from '../../map/canvas-assets'
import type { SplineEditorState } from '../editor-state'
import { type ReducerTable, reordered, withoutStep } from './reducer-parts'

const changeOverlays = (
  state: SplineEditorState,
  ids: readonly string[],
  change: (overlay: ImageryOverlay) => Partial<ImageryOverlay>,
): SplineEditorState => ({
  ...state,
  overlays: state.overlays.map(overlay =>
    ids.includes(overlay.id) ? { ...overlay, ...change(overlay) } : overlay,
  ),
})

export const overlayReducers = {
  SET_OVERLAY_VISIBILITY: withoutStep((state, { overlayId, visible }) =>
    changeOverlays(state, [overlayId], () => ({ visible })),
  ),
  SET_OVERLAY_LOCKED: withoutStep((state, { overlayId, locked }) =>
    changeOverlays(state, [overlayId], () => ({ locked })),
  ),
  SET_OVERLAY_OPACITY: withoutStep((state, { overlayId, opacity }) =>
    changeOverlays(state, [overlayId], () => ({ opacity })),
  ),
  MOVE_OVERLAY: withoutStep((state, { overlayIds, deltaX, deltaY }) => {
    // Without this, an empty move would still make a new state and a new list.
    if (overlayIds.length === 0) return state
    return changeOverlays(state, overlayIds, ({ offsetX, offsetY }) => ({
      offsetX: offsetX + deltaX,
      offsetY: offsetY + deltaY,
    }))
  }),
  SET_CUSTOM_OVERLAYS: withoutStep((state, { overlays }) => {
    // Custom overlays that are already here, by id, so that the new list can take over how they
    // are shown.
    const present = new Map(
      state.overlays.filter(({ custom }) => custom).map(overlay => [overlay.id, overlay]),
    )
    const custom = overlays.map(overlay => {
      // Visibility and opacity survive the replacement; the other fields come from the action. An
      // overlay with a new id brings its own.
      const { visible, opacity } = present.get(overlay.id) ?? overlay
      return { ...overlay, visible, opacity }
    })
    // Custom overlays missing from the action are dropped, and those given stand after all the
    // others, in the order of the action.
    return { ...state, overlays: [...state.overlays.filter(({ custom }) => !custom), ...custom] }
  }),
  REORDER_OVERLAYS(state, { fromIndex, toIndex }) {
    const overlays = reordered(state.overlays, fromIndex, toIndex)
    return overlays ? { ...state, overlays } : state
  },
} satisfies ReducerTable<
  | 'SET_OVERLAY_VISIBILITY'
  | 'SET_OVERLAY_LOCKED'
  | 'SET_OVERLAY_OPACITY'
  | 'MOVE_OVERLAY'
  | 'SET_CUSTOM_OVERLAYS'
  | 'REORDER_OVERLAYS'
>

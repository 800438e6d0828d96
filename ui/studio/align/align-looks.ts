/** The rows of the course's own layers: its shapes, and the trees of the canopy map. */
export const shapesLayerId = 'shapes'
export const canopyLayerId = 'canopy'

export type ShapeLayerId = typeof shapesLayerId | typeof canopyLayerId

export const isShapeLayer = (rowId: string | null): rowId is ShapeLayerId =>
  rowId === shapesLayerId || rowId === canopyLayerId

/** How the layers of the Align imagery step are shown at first, by row. */
export const alignLayerDefaults = {
  [shapesLayerId]: { visible: true, opacity: 0.5 },
  [canopyLayerId]: { visible: true, opacity: 0.8 },
  bingOverlay: { visible: false, opacity: 0.5 },
  googleOverlay: { visible: true, opacity: 0.5 },
  hillshade: { visible: true, opacity: 1 },
  /** Pictures that players added. */
  picture: { visible: true, opacity: 0.7 },
}

export type LayerPatch = { visible?: boolean; opacity?: number }

/** The pictures on the map that a row stands for, the inner one first. */
export function overlayIdsOf(rowId: string): string[] {
  if (isShapeLayer(rowId)) return []
  const hasOuter = rowId === 'bingOverlay' || rowId === 'googleOverlay'
  return hasOuter ? [rowId, `${rowId}Outer`] : [rowId]
}

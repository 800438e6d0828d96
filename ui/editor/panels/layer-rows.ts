/** Which of a layer's shapes are listed: what is drawn on top stands first. */
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'

const layerRowWindow = 150

export interface ShapeRow {
  shape: LayoutFeature
  /** Its place in the layer's own list, which runs the other way. */
  index: number
}

/** A window about the shape in focus: thousands of rows would take long to lay out. */
export function layerRows(
  { featureIds }: Pick<LayoutLayer, 'featureIds'>,
  shapes: ReadonlyMap<string, LayoutFeature>,
  focusId: string | undefined,
): { rows: ShapeRow[]; above: number; below: number } {
  const all = featureIds
    .flatMap((id, index): ShapeRow[] => {
      const shape = shapes.get(id)
      return shape ? [{ shape, index }] : []
    })
    .reverse()
  const focus = Math.max(
    0,
    all.findIndex(({ shape }) => shape.id === focusId),
  )
  const start = Math.max(0, Math.min(focus - layerRowWindow / 2, all.length - layerRowWindow))
  const rows = all.slice(start, start + layerRowWindow)
  return { rows, above: start, below: all.length - start - rows.length }
}

/** Every shape from one to the other as the list shows them, folded layers included. */
export function shapesBetween(
  layers: readonly Pick<LayoutLayer, 'featureIds'>[],
  from: string,
  to: string,
): string[] | undefined {
  const order = layers.toReversed().flatMap(({ featureIds }) => featureIds.toReversed())
  const [a, b] = [order.indexOf(from), order.indexOf(to)]
  return a < 0 || b < 0 ? undefined : order.slice(Math.min(a, b), Math.max(a, b) + 1)
}

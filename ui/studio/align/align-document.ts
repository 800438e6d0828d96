/** What the map shows while a course is aligned: its golf and water, and the trees of the canopy map. */
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import type { MetreOffset } from '../../../server/types/terrain-canvas'
import type { EditorDocument } from '../../editor/editor-state'
import { type CanopyTree, canopyTreeShapes } from '../trees/planting/canopy-trees'

const alignSurfaces: ReadonlySet<string> = new Set([
  'green',
  'fringe',
  'tee',
  'fairway',
  'sand',
  'lake',
  'river',
])

/** By how far from its stored place a layer is shown; y grows south here. */
type Shift = MetreOffset

export const shiftBetween = (shown: MetreOffset, stored: MetreOffset): Shift => ({
  x: shown.x - stored.x,
  y: stored.y - shown.y,
})

export type LayerLook = { visible: boolean; opacity: number }

/** The trees move with the map's shapes, and by their own shift besides. */
export function alignDocument(
  stored: LayoutDocument,
  shapes: { shift: Shift; look: LayerLook },
  canopy: { trees: readonly CanopyTree[]; shift: Shift; look: LayerLook },
): EditorDocument {
  const features = stored.features
    .filter(({ surface }) => alignSurfaces.has(surface))
    .map(feature => shifted(feature, shapes.shift))
  const shown = new Set(features.map(({ id }) => id))
  const layers = stored.layers.flatMap(layer => {
    const featureIds = layer.featureIds.filter(id => shown.has(id))
    return featureIds.length > 0 ? [{ ...layer, featureIds, ...shapes.look }] : []
  })
  const treeShift = { x: shapes.shift.x + canopy.shift.x, y: shapes.shift.y + canopy.shift.y }
  const trees = canopyTreeShapes(canopy.trees, treeShift, canopy.look.opacity)
  const all = [...features, ...trees.features]
  return {
    features: all,
    layers: [...layers, { ...trees.layer, visible: canopy.look.visible }],
    holeLayouts: stored.layouts,
    lockedFeatureIds: all.map(({ id }) => id),
  }
}

function shifted(feature: LayoutFeature, { x: dx, y: dy }: Shift): LayoutFeature {
  if (dx === 0 && dy === 0) return feature
  const move = ([x, y]: [number, number]): [number, number] => [x + dx, y + dy]
  const { points, bezierControls } = feature
  return {
    ...feature,
    points: points.map(move),
    ...(bezierControls && { bezierControls: bezierControls.map(entry => entry.map(move)) }),
  }
}

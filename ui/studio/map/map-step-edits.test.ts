import { expect, test } from 'vitest'
import { layerKinds } from '../../../course/catalogs/surfaces/layer-kinds'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/records'
import { toBezierFeature } from '../../editor/bezier/to-bezier-feature'
import { shape, square } from '../../editor/shapes.fixture'
import { shapesAfterEdit } from './map-step-edits'

const built = shape('house', { surface: 'houses', points: square(10, [0, 0]) })

const outlineAfter = (change: Partial<LayoutFeature>, drafted = built) => {
  const layout: LayoutDocument = {
    features: [drafted],
    layers: [],
    layouts: [],
    sources: new Map([
      [built.id, { pointsId: 'p', unitIds: ['u'], role: 'building-footprint', editable: true }],
    ]),
  }
  const changed = [{ ...toBezierFeature(drafted), ...change }]
  const brush = { objectType: 'bench', spacingM: 4, snap: false }
  const edits = { changed, added: [], removed: [] }
  const [after] = shapesAfterEdit(
    layout,
    edits,
    { own: new Set([built.id]), kinds: layerKinds },
    brush,
    [built],
  )
  return { points: after!.points, curve: after!.bezierControls }
}

test('a house with another type, or back in its place, keeps its straight walls', () => {
  const own = { points: built.points, curve: undefined }
  expect(outlineAfter({ houseType: 'apartments' })).toEqual(own)
  const moved = { ...built, points: square(10, [5, 0]) }
  expect(outlineAfter(toBezierFeature(built), moved)).toEqual(own)
  expect(outlineAfter({ points: square(10, [7, 0]) }).curve).toBeDefined()
})

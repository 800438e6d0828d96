import { expect, test } from 'vitest'
import { guideSteps, stepById } from '../../../course/draft/steps/studio-steps'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import { toBezierFeature } from '../../editor/bezier/to-bezier-feature'
import type { FeatureEdits } from '../../editor/editor-inputs'
import { shape, square } from '../../editor/shapes.fixture'
import { shapesAfterEdit, shapesOfUnits, sortGesture } from './map-step-edits'

const built = shape('house', { surface: 'houses', points: square(10, [0, 0]) })
const opening = shape('opening', { surface: 'rough' })

function editedIn(step: string, edits: Partial<FeatureEdits>, drafted = built): LayoutFeature[] {
  const source = { pointsId: 'p', unitIds: ['u'], editable: true }
  const layout: LayoutDocument = {
    features: [drafted, opening],
    layers: [],
    layouts: [],
    sources: new Map([
      [built.id, { ...source, role: 'building-footprint' }],
      [opening.id, { ...source, role: 'golf-island' }],
    ]),
  }
  return shapesAfterEdit(
    layout,
    { changed: [], added: [], removed: [], ...edits },
    { steps: guideSteps, step: stepById(step)! },
    { objectType: 'bench', spacingM: 4, snap: false },
    [{ ...built, surface: drafted.surface }],
  )
}

const area = { ...built, surface: 'fairway' }
const outlineAfter = (change: Partial<LayoutFeature>, drafted = area) => {
  const changed = [{ ...toBezierFeature(drafted), ...change }]
  const [after] = editedIn('golf', { changed }, drafted)
  return { points: after!.points, curve: after!.bezierControls }
}

test('an area with another type, or back in its place, keeps its straight edges', () => {
  const own = { points: built.points, curve: undefined }
  expect(outlineAfter({ surface: 'green' })).toEqual(own)
  const moved = { ...area, points: square(10, [5, 0]) }
  expect(outlineAfter(toBezierFeature(area), moved)).toEqual(own)
  expect(outlineAfter({ points: square(10, [7, 0]) }).curve).toBeDefined()
})

test("a step changes the shapes that it lists, a fairway's rough openings among them", () => {
  const removed = [built.id, opening.id]
  expect(editedIn('golf', { removed })).toEqual([built])
  expect(editedIn('houses', { removed })).toEqual([opening])
})

test('a row of objects follows the curve that was drawn', () => {
  const row = shape('row', {
    surface: 'library_object_row',
    renderType: 'line',
    points: [
      [0, 0],
      [8, 0],
    ],
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: [
      [
        [0, 8],
        [8, 8],
      ],
    ],
  })
  const objects = editedIn('houses', { added: [row] }).slice(2)
  expect(objects.map(({ points }) => Math.round(points[0]![1]))).toEqual([0, 4, 6, 4])
})

test('a river that is split stays whole, as its parts could not be stored', () => {
  const river = { ...built, surface: 'river' }
  const added = ['one', 'other'].map(id => ({ ...river, id }))
  expect(editedIn('golf', { added, removed: [river.id] }, river)).toEqual([river, opening])
})

test('a gesture goes to the tree areas, or to what a shape has become since it was drawn', () => {
  const unit = { id: 'green-unit', slot: 'osmGolf.greens' as const, value: { $pts: 'p' } }
  const green = shape('green', { surface: 'green' })
  const source = { pointsId: 'p', unitIds: [unit.id], editable: true, role: 'golf-green' }
  const layout = {
    features: [green],
    layers: [],
    layouts: [],
    sources: new Map([['green', source]]),
  }
  const area = shape('area', { surface: 'trees' })
  const wood = { ...area, id: 'wood' }
  const moved = { ...green, id: 'as-drawn', points: square(20) }
  const sort = (step: string, edits: Partial<FeatureEdits>) =>
    sortGesture(
      { changed: [], added: [], removed: [], ...edits },
      {
        sources: {
          version: 1,
          context: {},
          units: [unit],
          pointLists: [{ id: 'p', points: green.points }],
        },
        layout,
        steps: guideSteps,
        step: stepById(step)!,
        brush: { objectType: 'bench', spacingM: 4, snap: false },
        treeAreas: step === 'trees' ? [area] : [],
        drawnUnits: new Map([['as-drawn', unit.id]]),
      },
    )
  expect(sort('golf', { changed: [moved] })).toMatchObject({
    changes: [{ op: 'points', pointsId: 'p', points: moved.points }],
  })
  // A submit has given it another name meanwhile.
  expect(sort('golf', { changed: [{ ...moved, id: 'submitted' }] }).refusal).toContain('read anew')
  const river = shape('copy', { surface: 'river' })
  expect(sort('golf', { added: [river] }).refusal).toContain('can be copied')
  expect(sort('golf', { added: [wood] }).treeAreas.drawn).toEqual([wood])
  expect(sort('trees', { changed: [area, moved], added: [wood], removed: ['area'] })).toMatchObject(
    {
      changes: [],
      treeAreas: { drawn: [wood], changed: [area], removed: ['area'] },
    },
  )
})

test('a copied model is one of its own, and found again on the map', () => {
  const osmTags = { 'teskgolf:custom_asset': 'yes', assetId: 'a', contentHash: 'h', key: 'k' }
  const original = shape('model', {
    surface: 'houses',
    renderType: 'point',
    points: [[7, 8]],
    osmTags,
  })
  const source = { pointsId: null, unitIds: ['own'], editable: true, role: 'landmark' }
  const layout = {
    features: [original],
    layers: [],
    layouts: [],
    sources: new Map([['model', source]]),
  }
  const { changes, unitOfShape } = sortGesture(
    { changed: [], added: [{ ...original, id: 'copy' }], removed: [] },
    {
      sources: { version: 1, context: {}, units: [], pointLists: [] },
      layout,
      steps: guideSteps,
      step: stepById('houses')!,
      brush: { objectType: 'bench', spacingM: 4, snap: false },
      treeAreas: [],
      drawnUnits: new Map(),
    },
  )
  const unit = unitOfShape.get('copy')!
  const value = { type: 'customAsset', point: [7, 8], tags: { assetId: 'a', contentHash: 'h' } }
  expect(changes).toMatchObject([{ op: 'add', unitId: unit, slot: 'osmCtx.landmarks', value }])
  expect(changes).not.toHaveProperty('0.value.tags.key', 'k')
  const sources = new Map([...layout.sources, ['drawn', { ...source, unitIds: [unit] }]])
  expect(shapesOfUnits({ sources }, new Set([unit]))).toEqual(['drawn'])
})

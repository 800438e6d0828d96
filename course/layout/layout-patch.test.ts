import fc from 'fast-check'
import { expect, test } from 'vitest'
import type {
  FeatureSource,
  HoleLayout,
  LayoutDocument,
  LayoutFeature,
  LayoutLayer,
} from './layout-document'
import { LayoutDiffer, mergeBuildPatch } from './layout-patch'

const feature = (id: string, x = 0, name = id): LayoutFeature => ({
  id,
  name,
  surface: 'green',
  color: '#0f0',
  points: [[x, 0]],
  visible: true,
  layerId: 'layer:Greens#1',
  curveEnabled: false,
})

const drawn = (pointsId: string): FeatureSource => ({
  pointsId,
  unitIds: [],
  role: 'golf-area',
  editable: true,
})

const layersNamed = (...names: string[]): LayoutLayer[] =>
  names.map(name => ({
    id: `layer:${name}#1`,
    name,
    visible: true,
    opacity: 1,
    locked: false,
    featureIds: [],
  }))

const holeLayout = (holeNumber: number): HoleLayout => ({
  holeNumber,
  par: 4,
  handicapIndex: 0,
  teeBoxes: [],
  aimPoint: null,
  pins: [],
})

const layout = (
  features: LayoutFeature[],
  sourced = features.map(({ id }) => id),
): LayoutDocument => ({
  features,
  layers: [],
  layouts: [],
  sources: new Map(sourced.map(id => [id, drawn(id)])),
})

test('merging every patch gives the layout, whatever was added, moved, changed or removed', () => {
  const entry = fc.record({ id: fc.constantFrom(...'abcdefgh'), x: fc.nat(2), users: fc.nat(1) })
  const anyLayout = fc
    .tuple(fc.uniqueArray(entry, { selector: ({ id }) => id }), fc.nat(1), fc.nat(1))
    .map(([entries, layers, holes]): LayoutDocument => {
      // Whether a shape has a source is part of its id, so it never changes for one id.
      const sources = entries
        .filter(({ id }) => id < 'f')
        .map(({ id, users }) => [id, { ...drawn(id), unitIds: ['a', 'b'].slice(users) }] as const)
      return {
        features: entries.map(({ id, x }) => feature(id, x)),
        sources: new Map(sources),
        layers: layersNamed('Greens', 'Tees').slice(layers),
        layouts: [1, 2].slice(holes).map(holeLayout),
      }
    })
  fc.assert(
    fc.property(fc.array(anyLayout), layouts => {
      const differ = new LayoutDiffer()
      let merged: LayoutDocument | undefined
      for (const next of layouts) {
        merged = mergeBuildPatch(merged, structuredClone(differ.diff(next)))
        expect(merged).toEqual(next)
      }
    }),
  )
})

test('a patch holds no more than what changed', () => {
  const differ = new LayoutDiffer()
  const [a, b, c] = [feature('a'), feature('b'), feature('c')]
  expect(differ.diff(layout([a, c]))).toMatchObject({ order: ['a', 'c'], layers: [], layouts: [] })
  const nothing = { features: [], order: null, sources: [], layers: null, layouts: null }
  expect(differ.diff(layout([feature('a', 0, 'renamed'), c]))).toEqual(nothing)
  expect(differ.diff(layout([a, b, c]))).toEqual({
    ...nothing,
    features: [b],
    sources: [['b', drawn('b')]],
    orderEdit: { removed: [], inserted: [[1, 'b']] },
  })
  expect(differ.diff(layout([b, a, c]))).toEqual({ ...nothing, order: ['b', 'a', 'c'] })
  const oneSourceLess = differ.diff(layout([b, a, c], ['a', 'b']))
  expect(oneSourceLess).toEqual({ ...nothing, orderEdit: { removed: [], inserted: [] } })
})

test('a patch for another layout is refused', () => {
  const differ = new LayoutDiffer()
  differ.diff(layout([feature('a')]))
  const patch = differ.diff(layout([feature('b'), feature('a')]))
  expect(() => mergeBuildPatch(null, { ...patch, features: [] })).toThrow(
    "A build told only what changed names a shape the one before it didn't have: b",
  )
})

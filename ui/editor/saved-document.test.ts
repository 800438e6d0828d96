/*
 * Checks how editor state is built from canvas assets and from a stored document, and what is
 * written back. The small builders below fill in complete records, so a test names just the fields
 * it is about. The cases cover the surroundings of the canvas, satellite tiles, a full round trip,
 * loading of partial or older data, which holes are stored, and the change of old surface names to
 * present ones.
 */
import { describe, expect, test } from 'vitest'
import type { HoleLayout, LayoutFeature } from '../../course/layout/layout-document'
import type { ImageryTile } from '../map/canvas-assets'
import type { SplineDocument } from './editor-state'
import { initialEditorState, outerImageryOverlays, viewSquareOf } from './initial-state'
import { loadEditorState, migrateLegacySurface, savedDocumentOf } from './saved-document'
import { canvasAssets, editorWith, layer, shape } from './shapes.fixture'

/**
 * An empty document, with the parts under test put in.
 */
const saved = (more: Partial<SplineDocument>): SplineDocument => ({
  overlays: [],
  layers: [],
  features: [],
  holeLayouts: [],
  ...more,
})

const picture = (id: string, more = {}) => ({
  id,
  visible: true,
  opacity: 1,
  locked: false,
  offsetX: 0,
  offsetY: 0,
  ...more,
})

/**
 * The defaults matter: par 4 and a handicap index equal to the number make a hole that counts as
 * untouched when saving.
 */
const hole = (holeNumber: number, more = {}): HoleLayout => ({
  holeNumber,
  par: 4,
  handicapIndex: holeNumber,
  teeBoxes: [],
  aimPoint: null,
  pins: [],
  ...more,
})

test('the surroundings lie round the canvas, with their pictures', () => {
  const files = { ...canvasAssets().files, googleOverlayOuter: 'g', bingOverlayOuter: 'b' }
  const assets = (outerSizeMeters: number) =>
    canvasAssets({ canvasSizeMeters: 2000, outerSizeMeters, files })
  // The larger square is centred on the canvas: (2000 - 5000) / 2 gives the origin of -1500, and
  // 5000 / 2000 the picture scale of 2.5.
  expect(viewSquareOf(assets(5000))).toEqual({ origin: -1500, extent: 5000 })
  expect(outerImageryOverlays(assets(5000))).toMatchObject([
    { id: 'bingOverlayOuter', visible: false, offsetX: -1500, scale: 2.5 },
    { id: 'googleOverlayOuter', visible: true, offsetY: -1500, scale: 2.5 },
  ])
  // An outer size equal to the canvas, or one that is no number, means no surroundings: the view
  // is the canvas and there are no outer pictures.
  for (const size of [2000, Number.NaN]) {
    expect(viewSquareOf(assets(size))).toEqual({ origin: 0, extent: 2000 })
    expect(outerImageryOverlays(assets(size))).toEqual([])
  }
})

test('tiles make the satellite picture visible without a file', () => {
  const tiles = [{ url: 't', zoom: 18, affine: [0, 0, 1, 0, 0, 1] } satisfies ImageryTile]
  // Relies on the satellite picture being the last overlay of a new state.
  const google = (assets = canvasAssets()) => initialEditorState(assets).overlays.at(-1)!
  expect(google().visible).toBe(false)
  expect(google(canvasAssets({ imagery: { googleOverlay: tiles } }))).toMatchObject({
    visible: true,
    tiles,
  })
})

test('a stored document comes back as it was saved', () => {
  const editor = editorWith([
    shape('a', { opacity: 0.5, osmTags: { golf: 'fairway' }, nodeTypes: ['auto'] }),
  ]).do({ type: 'SET_COURSE_STYLE', style: { treePreset: 'links' } })
  const document = savedDocumentOf(editor.state)
  // Node types are editor state and aren't written to the document.
  expect(document.features[0]).not.toHaveProperty('nodeTypes')
  // Going through JSON proves that the document survives as plain text, not just as objects in
  // memory.
  const again = savedDocumentOf(
    loadEditorState(canvasAssets(), JSON.parse(JSON.stringify(document))),
  )
  // Features are matched loosely, so loading may add fields to them. The rest of the document must
  // be equal, which is why the features are emptied for the second check.
  expect(again.features).toMatchObject(document.features)
  expect({ ...again, features: [] }).toEqual({ ...document, features: [] })
})

describe('loading', () => {
  test('keeps the order of the pictures, and drops a custom one that was never stored', () => {
    const overlays = [
      picture('googleOverlay', { opacity: 0.3 }),
      picture('hillshade'),
      picture('plan', { custom: true, s3Uri: 's3://plan' }),
      picture('lost', { custom: true }),
    ]
    // The last argument gives the addresses of custom pictures by overlay id.
    const load = (urls = {}) => loadEditorState(canvasAssets(), saved({ overlays }), false, urls)
    // The stored pictures keep their order, and `bingOverlay`, which the document lacks, comes
    // before them. The custom `lost` has no `s3Uri` and is dropped.
    expect(load().overlays.map(({ id }) => id)).toEqual([
      'bingOverlay',
      'googleOverlay',
      'hillshade',
      'plan',
    ])
    // A stored custom picture stays in the list even when no address is known for it yet.
    expect(load().overlays.at(-1)!.url).toBeNull()
    expect(load({ plan: 'p' }).overlays.at(-1)!.url).toBe('p')
  })

  test('takes the holes there are, and an older single pin', () => {
    const pin = { id: 'p', type: 'pin' as const, x: 1, y: 2 }
    // Hole 1 has the older single `pin`, which must come back as the only entry of `pins`. Hole 2
    // is stored as well but must not be loaded.
    const holeLayouts = [{ ...hole(1), pin }, hole(2, { par: 3 })]
    const { holeLayouts: loaded } = loadEditorState(canvasAssets(), saved({ holeLayouts }), true)
    expect(loaded).toEqual([hole(1, { pins: [pin] })])
  })

  test('starts on the first layer when there is no default one', () => {
    const load = (layers = [layer('water'), layer('golf')]) =>
      loadEditorState(canvasAssets(), saved({ layers })).activeLayerId
    // Neither layer has the id `default`, so the first is active. With no layers stored at all,
    // `default` is the active id.
    expect(load()).toBe('water')
    expect(load([])).toBe('default')
  })
})

test('only holes that differ from an untouched one are stored', () => {
  const state = editorWith([]).state
  // Hole 2 has nothing but a play line, which is not enough to store it; the women's par of hole 3
  // is.
  const holeLayouts = [hole(1), hole(2, { playLine: [[0, 0]] }), hole(3, { parWomen: 5 })]
  expect(savedDocumentOf({ ...state, holeLayouts }).holeLayouts).toEqual([hole(3, { parWomen: 5 })])
})

// Each row holds a name, the old fields and the expected result. The result lists only the fields
// to change, so a shape that is already up to date gives an empty object. Whether a shape is a
// line can decide the outcome: a line of gravel becomes a path, while an area of gravel keeps its
// surface.
test.each<[string, Partial<LayoutFeature>, Partial<LayoutFeature>]>([
  [
    'a line of steps',
    { surface: 'path', pathType: 'steps', renderType: 'line' },
    { surface: 'steps', stepsType: 'steps' },
  ],
  ['an area of steps', { surface: 'path', pathType: 'steps' }, { pathType: 'concrete' }],
  ['a footway', { surface: 'path', pathType: 'footway' }, { pathType: 'concrete' }],
  ['asphalt', { surface: 'asphalt' }, { surface: 'path', pathType: 'asphalt' }],
  ['an area of gravel', { surface: 'gravel' }, { surface: 'gravel' }],
  [
    'a line of gravel',
    { surface: 'gravel', renderType: 'line' },
    { surface: 'path', pathType: 'gravel' },
  ],
  ['a plain road', { surface: 'road' }, { surface: 'road', roadType: 'road' }],
  ['a motorway of today', { surface: 'road', roadType: 'motorway' }, {}],
])('%s from before the surface families reads as today', (_, before, after) => {
  expect(migrateLegacySurface(shape('a', before))).toEqual(after)
})

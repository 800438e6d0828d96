/*
 * Checks how a layout is clipped, drawn as SVG and packed into the binary shapes file. Small
 * inputs are compared with exact bytes, parsed records and error messages. The clipping test reads
 * coordinates back out of the drawn elements. The last test runs a chain of edits through the
 * memory that the module keeps between calls, and compares each result with one written from newly
 * parsed elements.
 */
import { expect, test } from 'vitest'
import type { LayoutFeature, LayoutLayer } from '../layout/layout-document'
import { writeLayoutSvg } from './layout-svg'
import { buildLayoutShapesFile, clippedLayoutLayers, playedLayoutFiles } from './played-layout'
import { parseLayoutElement, parsePathData, writeShapesFile } from './shapes-file'

/**
 * A right triangle with sides of 10. The quotes and the ü in its name bring escaping and a letter
 * of two bytes into the drawings.
 */
const shape = (id: string, fields: Partial<LayoutFeature>): LayoutFeature => ({
  id,
  name: `Shape "${id}" ü`,
  surface: 'fairway',
  color: '00c423',
  visible: true,
  layerId: 'golf',
  curveEnabled: false,
  points: [
    [0, 0],
    [10, 0],
    [10, 10],
  ],
  ...fields,
})

const layer = (id: string, ...shapes: LayoutFeature[]): LayoutLayer => ({
  id,
  name: `Layer ${id}`,
  visible: true,
  opacity: 1,
  locked: false,
  featureIds: shapes.map(({ id }) => id),
})

test('a small file, byte by byte', () => {
  const greens = {
    name: 'Greens',
    id: 'greens',
    shapes: [parseLayoutElement('<path id="Green_1" fill="#5f8a3a" d="M 1.5 2 L 3 4 Z" />')],
  }
  const bytes = writeShapesFile({ canvasSize: 1000, layers: [greens] })
  // One length byte and three zeros are enough here, as the texts are ASCII and shorter than 256.
  const text = (value: string) => [value.length, 0, 0, 0, ...Buffer.from(value)]
  const u32 = (...values: number[]) => values.flatMap(value => [value, 0, 0, 0])
  // The text table comes before the canvas size. The path holds three ops with the codes 0, 1 and
  // 4, then four numbers: 150 and 200, and for the second point the differences 300 - 150 and 400
  // - 200.
  expect([...bytes]).toEqual([
    ...Buffer.from('TGSH'),
    ...u32(1, 6),
    ...['Greens', 'greens', 'id', 'Green_1', 'fill', '#5f8a3a'].flatMap(text),
    ...new Uint8Array(Float64Array.of(1000).buffer),
    ...u32(1, 0, 1, 1),
    ...[0, 2, 0, ...u32(2, 3, 4, 5)],
    ...[...u32(3), 0, 1, 4, ...u32(4, 150, 200, 150, 200)],
  ])
  // 12 bytes of start, 56 of texts, 12 for the canvas size and layer count, and 58 for the layer.
  expect(bytes).toHaveLength(138)
  expect(writeShapesFile({ canvasSize: 1, layers: [] })).toHaveLength(24)
})

test('elements keep their order, entities and halves of a centimetre', () => {
  // Only the five named entities are decoded, so `&#38;` stays as it is. On a circle, `d` is an
  // attribute like the others.
  expect(parseLayoutElement(' <circle a="1 &amp; &#38;" d="x" b:c="&lt;" />\n')).toEqual({
    tag: 'circle',
    attributes: [
      ['a', '1 & &#38;'],
      ['d', 'x'],
      ['b:c', '<'],
    ],
  })
  // Halves round upwards: 0.5 cm becomes 1 and -0.5 cm becomes 0.
  const { coordsCm } = parsePathData('M 0.005 -0.005')
  expect(coordsCm).toEqual([1, 0])
  expect(parseLayoutElement('<path id="a" />').path).toEqual({ ops: [], coordsCm: [] })
})

// In `M 1,2 3,4` the M takes two numbers, and the 3 is then read as an op: a second pair needs its
// own letter.
test.each([
  ['<rect />', "a layout element the shapes file can't hold: <rect />"],
  [
    '<path id="a" transform="x" />',
    'a layout element with a transform the shapes file can\'t hold: <path id="a" transform="x" />',
  ],
  [
    '<path id="a" /><path b="c" />',
    "a layout element with markup the shapes file can't hold: /><path",
  ],
  ["<path id='a' />", "a layout element with markup the shapes file can't hold: id='a'"],
  ['<path d="M 1,2 3,4" />', "a path op the shapes file can't hold: 3"],
  ['<path d="m 1 2" />', "a path op the shapes file can't hold: m"],
  ['<path d="M 1" />', "a path number the shapes file can't read in M 1"],
])('%s is refused', (markup, message) => {
  expect(() => parseLayoutElement(markup)).toThrow(new Error(message))
})

//  ┌────────┐ 2 m around the canvas
//  │  in  ┌─┼──┐
//  │      │ │  │ over the edge      far away: gone
//  └──────┴─┴──┘
test('shapes are cut at the outer canvas, and some never', () => {
  const square = (x: number, size = 10): LayoutFeature['points'] => [
    [x, 0],
    [x + size, 0],
    [x + size, size],
    [x, size],
  ]
  // With a canvas of 100 and an outer one of 120, the box ends at 100 + 10 + 2 = 112. So `over`,
  // from 107 to 117, crosses the edge.
  const shapes = [
    shape('in', { points: square(80), curveEnabled: true }),
    shape('over', { points: square(107), curveEnabled: true, curveMode: 'bezier' }),
    shape('away', { points: square(300) }),
    shape('house', { points: square(300), surface: 'houses' }),
  ]
  // The second layer holds only the shape that lies far outside, so the whole layer is dropped.
  const layers = [layer('golf', ...shapes), layer('gone', shapes[2]!)]
  const [golf, ...others] = clippedLayoutLayers({ features: shapes, layers }, 100, 120)
  expect(others).toEqual([])
  const corners = golf!.elements.map(element =>
    Math.max(...[...element.matchAll(/[ML] (\S+) /g)].map(([, x]) => Number(x))),
  )
  // The shape inside keeps its curve, which bulges past 90. The one over the edge ends at the box,
  // and the house is left whole although it lies outside. `away` gives no element at all.
  expect(corners).toEqual([90.63, 112, 310])
})

test('after edits in any order, both files are those of a fresh start', () => {
  const house = shape('h', { surface: 'houses', layerId: 'houses', houseMesh: 'SM_<1>' })
  let features = [shape('a', {}), shape('b', { name: 'b' }), house]
  // The footprint is listed in its layer but missing from the features, so that layer has nothing
  // to draw.
  const layersOf = (golf: LayoutFeature[]) => [
    layer('golf', ...golf),
    layer('houses', house),
    layer('empty', shape('footprint', { surface: 'house_footprint' })),
  ]
  // Each step builds on the features of the one before: swap two shapes, give two the same name,
  // add one in front, then leave the golf layer without shapes.
  const steps = [
    () => [features[1]!, features[0]!, house],
    () => [shape('a', { name: 'b' }), features[0]!, house],
    () => [shape('c', {}), ...features],
    () => [house],
  ]
  for (const step of steps) {
    features = step()
    const golf = features.filter(({ layerId }) => layerId === 'golf')
    const layers = clippedLayoutLayers({ features, layers: layersOf(golf) }, 50)
    const written = playedLayoutFiles(layers, 50)
    expect(new TextDecoder().decode(written.svg)).toBe(writeLayoutSvg(layers, 50))
    const parsed = layers.map(({ elements, ...named }) => ({
      ...named,
      shapes: elements.map(parseLayoutElement),
    }))
    // The elements are parsed anew here, so these records share nothing with those that
    // `playedLayoutFiles` remembers.
    expect(written.shapes).toEqual(writeShapesFile({ canvasSize: 50, layers: parsed }))
    expect(buildLayoutShapesFile({ features, layers: layersOf(golf) }, 50)).toEqual(written.shapes)
  }
  const { svg } = playedLayoutFiles([], 50)
  expect(new TextDecoder().decode(svg)).toBe(writeLayoutSvg([], 50))
})

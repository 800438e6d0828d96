/*
 * Pins down the exact text of the drawing, since the elements are compared as whole strings, with
 * attribute order and rounding. A small shape is varied by a few fields and passed to
 * `layoutSvgElement`, with one layer of opacity 0.5. Further tests cover settings that are left
 * out as usual, shaping saved with the outline, escaping, and the grouping of shapes into layers.
 */
import { expect, test } from 'vitest'
import { flattenDefaults, readFlattenAttribute } from '../layout/ground/ground-passes'
import type { LayoutFeature, LayoutLayer } from '../layout/layout-document'
import { setRingLook } from '../sources/document/shape-provenance'
import { layoutSvgElement, layoutSvgLayers, writeLayoutSvg } from './layout-svg'

/**
 * Three corners, whose mean is (20/3, 10/3). The landmark case expects its circle there, at 6.67
 * and 3.33.
 */
const square: LayoutFeature['points'] = [
  [0, 0],
  [10, 0],
  [10, 10],
]
const squarePath = 'd="M 0.00 0.00 L 10.00 0.00 L 10.00 10.00 Z"'
/**
 * Without the closing Z, because a line is left open while an area is closed.
 */
const linePath = 'd="M 0.00 0.00 L 10.00 0.00 L 10.00 10.00"'

const shape = (fields: Partial<LayoutFeature>): LayoutFeature => ({
  id: 's',
  name: 'Shape 1',
  surface: 'fairway',
  color: '00c423',
  points: square,
  visible: true,
  layerId: 'golf',
  curveEnabled: false,
  ...fields,
})
/**
 * The layer's 0.5 is multiplied by the shape's own opacity: a shape of 0.5 is written as 0.25, and
 * one without an opacity as 0.5.
 */
const element = (fields: Partial<LayoutFeature>) =>
  layoutSvgElement(shape(fields), new Map([['golf', 0.5]]))

test.each<[what: string, Partial<LayoutFeature>, text: string | null]>([
  [
    'a fairway',
    { showLine: false, opacity: 0.5 },
    `      <path id="Shape_1" fill="#00c423" fill-opacity="0.25" ${squarePath} />`,
  ],
  [
    'a river with its widths and hidden line',
    { surface: 'river', renderType: 'line', showLine: false, widthSamples: [[1, 2, 3.456]] },
    `      <path id="Shape_1" data-show-line="false" data-widths="1.00,2.00,3.46" fill="none" stroke="#00c423" stroke-opacity="0.5" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" ${linePath} />`,
  ],
  [
    'a landmark, by another name in the game',
    {
      name: 'OsmLandmark_12:fountain_live1',
      renderType: 'point',
      surface: 'trees',
      osmRef: 'node/1',
    },
    '      <circle id="OsmLandmark_12_fountain_live1" data-surface="landmark" data-render-type="point" data-landmark-type="fountain" data-osm-ref="node/1" cx="6.67" cy="3.33" r="2.5" fill="#00c423" fill-opacity="0.5" />',
  ],
  [
    'a building named by its type',
    { surface: 'houses', name: 'OsmHouse_3:garage:x', buildingRow: { id: 'row' } },
    `      <path id="OsmHouse_3_garage_x" data-surface="houses" data-render-type="polygon" data-house-type="garage" data-building-row="row" fill="#00c423" fill-opacity="0.5" ${squarePath} />`,
  ],
  [
    'a parking ramp, without its tags',
    { surface: 'parking_ramp', osmRef: 'way/1' },
    `      <path id="Shape_1" data-surface="concrete" data-parking-ramp="true" fill="#bababa" fill-opacity="0.5" ${squarePath} />`,
  ],
  ['a house footprint', { surface: 'house_footprint' }, null],
  ['a line of one point', { renderType: 'line', points: [[0, 0]] }, null],
  ['a dot without a point', { renderType: 'point', points: [] }, null],
])('the element of %s', (_, fields, text) => expect(element(fields)).toBe(text))

test('only what differs from the usual settings is written', () => {
  // Starts from the full defaults, so that only the given fields can differ from them.
  const tee = (flatten: Partial<typeof flattenDefaults>) =>
    element({ surface: 'tee', flatten: { ...flattenDefaults, ...flatten } })
  expect(tee({})).not.toContain('data-flatten')
  // The one changed field is written alone, with its quotes escaped for the attribute.
  expect(tee({ blendDistanceMeters: 3 })).toContain(
    ' data-flatten="{&quot;BlendDistanceMeters&quot;:3}"',
  )
  // Reading goes the other way: fields that the text lacks come back from the defaults.
  expect(readFlattenAttribute('{"BlendDistanceMeters":3,"Enabled":true}', 'tee')).toEqual({
    ...flattenDefaults,
    blendDistanceMeters: 3,
  })
  // Text that only repeats a default counts as no setting at all.
  expect(readFlattenAttribute('{"Enabled":true}', 'tee')).toBeUndefined()
  expect(element({ surface: 'trees', treeType: 'mix:' })).not.toContain('data-tree-type')
  // A cover of 1.5 is held to 1, and a desert without a stated ground is bare.
  expect(element({ surface: 'desert', plantCover: 1.5 })).toContain(
    ' data-ground-class="bare" data-plant-cover="1.0000"',
  )
})

test('shaping saved on the map row goes before the shape’s own', () => {
  // The points are copied first, so that the look does not end up on the `square` that the other
  // tests share.
  const points = setRingLook([...square], { shaping: { 'data-dig-profile': '{"A":1}' } })
  expect(element({ points })).toContain(' data-dig-profile="{&quot;A&quot;:1}"')
})

test('a shape of another player cannot write into the drawing', () => {
  const text = element({
    color: '#"/><x',
    surface: 'hazard',
    hazardType: '"a"',
    osmTags: { name: "Pete's <b>" },
  })
  // The two are the element's own opening and closing brackets. A third would mean that a value of
  // the shape got through unescaped.
  expect(text?.match(/[<>]/g)).toHaveLength(2)
  expect(text).toContain('stroke="#&quot;/&gt;&lt;x"')
})

test('the document has a group for every layer with shapes', () => {
  const layer = (name: string, featureIds: string[]): LayoutLayer => ({
    id: 'golf',
    name,
    visible: false,
    opacity: 1,
    locked: false,
    featureIds,
  })
  // No shape has the id `gone`, so it is dropped from the first layer and leaves `Empty` without a
  // group. `Bare` has a shape that draws nothing, so its group stays with a blank line inside.
  const layers = layoutSvgLayers(
    [layer('Tees & Greens', ['s', 'gone']), layer('Empty', ['gone']), layer('Bare', ['f'])],
    [shape({ name: 'A', opacity: 1 }), shape({ id: 'f', surface: 'house_footprint' })],
  )
  // The first two lines, the XML declaration and the `svg` tag, are skipped.
  expect(writeLayoutSvg(layers, 100).split('\n').slice(2)).toEqual([
    '  <g inkscape:label="Overlays" inkscape:groupmode="layer" id="overlays">',
    '  ',
    '  </g>',
    '  <g inkscape:label="Tees &amp; Greens" inkscape:groupmode="layer" id="tees___greens">',
    `      <path id="A" fill="#00c423" fill-opacity="1" ${squarePath} />`,
    '  </g>',
    '  <g inkscape:label="Bare" inkscape:groupmode="layer" id="bare">',
    '',
    '  </g>',
    '</svg>',
  ])
  // Joining no layers gives an empty text, which shows as a blank line before the end.
  expect(writeLayoutSvg([], 100)).toMatch(/ {2}<\/g>\n\n<\/svg>$/)
})

// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { digProfileDefaults } from '../../../course/catalogs/surfaces/dig-profile'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { openScreen } from '../../kit/test-screen'
import type { FeatureUpdates } from '../editor-state'
import { normaliseYaw } from '../shape-transforms'
import { shape, square } from '../shapes.fixture'
import { BuildingRoofEditor } from './building-roof-editor'
import { kindFieldReset, surfaceRename } from './kind-fields'
import { layerRows, shapesBetween } from './layer-rows'
import { NumberStepper } from './number-stepper'
import { clampPlacementScale } from './placed-object-fields'
import { selectionPhrase, surfaceNounSingular } from './selection-words'
import { shapeListRows } from './shape-list-rows'
import { ShapePropertiesPanel } from './shape-properties-panel'
import { ShapesList } from './shapes-list'
import { surfaceSelectOptions } from './surface-options'

/** The panel over shapes that take its changes. */
async function openProperties(...shapes: LayoutFeature[]) {
  const edited = new Map(shapes.map(one => [one.id, one]))
  const updateEach = (change: (one: LayoutFeature) => FeatureUpdates) => {
    for (const [id, one] of edited) edited.set(id, { ...one, ...change(one) })
  }
  const panel = () => {
    const features = [...edited.values()]
    return (
      <ShapePropertiesPanel
        feature={features[0]!}
        features={features}
        update={updates => updateEach(() => updates)}
        updateEach={updateEach}
      />
    )
  }
  const screen = await openScreen(panel())
  return {
    ...screen,
    shapes: () => [...edited.values()],
    redraw: () => screen.show(panel()),
    async enter(name: string, text: string) {
      const input = screen.find(`[aria-label="${name}"]`)
      await screen.focus(input)
      await screen.type(input, text)
      await screen.press('Enter')
      await screen.show(panel())
    },
  }
}

test('one field of a bunker changes in all of them, and nothing else does', async () => {
  const own = { ...digProfileDefaults.bunker, bankDepthCm: 99 }
  const sand = { surface: 'sand' }
  const panel = await openProperties(shape('a', sand), shape('b', { ...sand, digProfile: own }))
  expect(panel.text()).toContain('Mixed')
  expect(panel.find('[aria-label="Bank: Depth (cm)"]')).toHaveProperty('placeholder', 'Multiple')
  await panel.enter('Lip: Width (cm)', '-5')
  expect(panel.shapes().map(({ digProfile }) => digProfile)).toEqual([
    { ...digProfileDefaults.bunker, lipWidthCm: 0 },
    { ...own, lipWidthCm: 0 },
  ])
  await panel.click(panel.button('Reset'))
  expect(panel.shapes().every(({ digProfile }) => !digProfile)).toBe(true)
})

test('what was typed is kept when another shape takes the place of the field', async () => {
  const tee = { surface: 'tee' }
  const panel = await openProperties(shape('a', tee))
  const input = panel.find('[aria-label="Blend distance (m)"]')
  await panel.focus(input)
  await panel.type(input, '7')
  await panel.show(<ShapePropertiesPanel feature={shape('b', tee)} update={() => {}} />)
  expect(panel.shapes()[0]!.flatten).toMatchObject({ enabled: true, blendDistanceMeters: 7 })
})

test('only a hidden line is stored', async () => {
  const panel = await openProperties(
    shape('a', { surface: 'lake', showLine: false }),
    shape('b', { surface: 'lake' }),
  )
  const line = [...document.querySelectorAll('label')].find(one => one.textContent === 'Line')!
  await panel.click(line.querySelector('input')!)
  expect(panel.shapes().map(({ showLine }) => showLine)).toEqual([undefined, undefined])
  await panel.redraw()
  await panel.click(line.querySelector('input')!)
  expect(panel.shapes().map(({ showLine }) => showLine)).toEqual([false, false])
})

test.each([
  { to: 'road', from: { renderType: 'line', roadType: 'motorway' }, gives: { strokeWidth: 14 } },
  { to: 'fence', from: { fenceType: 'vinyl' }, gives: { renderType: 'line', strokeWidth: 1 } },
  {
    to: 'trees',
    from: { points: square(10).slice(0, 2) },
    gives: { renderType: 'point', points: [[0, 0]] },
  },
  { to: 'houses', from: {}, gives: { renderType: 'line', curveEnabled: false } },
  { to: 'green', from: { flatten: {} }, gives: { flatten: undefined, color: '#8efeb4' } },
] as const)('a shape that becomes $to takes on what it needs', ({ to, from, gives }) => {
  const updates = kindFieldReset(to, shape('a', from as unknown as Partial<LayoutFeature>))
  expect(updates).toMatchObject(gives)
})

test('a new surface keeps the number of the name', () => {
  expect(surfaceRename('semi_rough', 'Green_3')).toBe('SemiRough_3')
  expect(surfaceRename('sand', 'Fairway 12')).toBe('Sand')
})

test('shapes are called by their own names', () => {
  const bench = { 'teskgolf:custom_asset': 'yes', assetId: 'a', contentHash: 'h' }
  const placed = shape('a', { renderType: 'point', osmTags: bench })
  expect(selectionPhrase('houses', [placed, placed])).toBe('These 2 custom assets')
  expect(selectionPhrase('steps', [shape('a')])).toBe('This flight of steps')
  expect(['sand', 'grass', 'lake'].map(surfaceNounSingular)).toEqual(['bunker', 'grass', 'lake'])
  const offered = surfaceSelectOptions('point', 'cart_path').flatMap(({ options }) =>
    options.map(({ label }) => label),
  )
  expect(offered).toEqual(['Cart Path', 'Trees', 'Buildings'])
})

test('turns and sizes stay in their range', () => {
  expect([180, 190, -200].map(normaliseYaw)).toEqual([-180, -170, 160])
  expect(clampPlacementScale(110)).toBe(100)
  expect(clampPlacementScale(0.25 / 1.1, { min: 0.25, max: 4 })).toBe(0.25)
})

test('a long layer lists a window about the selected shape', () => {
  const shapes = new Map(
    Array.from({ length: 400 }, (_, index) => [`${index}`, shape(`${index}`)] as const),
  )
  const layer = { featureIds: [...shapes.keys()] }
  const near = layerRows(layer, shapes, '99')
  expect([near.above, near.rows[75]!.shape.id, near.below]).toEqual([225, '99', 25])
  expect(layerRows(layer, shapes, undefined)).toMatchObject({ above: 0, below: 250 })
  const layers = [{ featureIds: ['a', 'b'] }, { featureIds: ['c'] }, { featureIds: ['d', 'e'] }]
  expect(shapesBetween(layers, 'd', 'b')).toEqual(['d', 'c', 'b'])
})

test('finding looks at names, kinds, groups and sources, and into folded groups', () => {
  const list = {
    ids: [],
    titles: new Map([['a', 'Hole 7']]),
    groups: [
      { id: 'g', label: 'Greens', ids: ['a', 'b'] },
      { id: 't', label: 'Tees', ids: ['c'] },
    ],
    origin: (id: string) => (id === 'b' ? 'OpenStreetMap' : 'Drawn in Greenloft'),
    kindWords: (id: string) => (id === 'c' ? 'Bunker sand trap' : undefined),
    folded: new Set(['g']),
  }
  const found = (find: string) =>
    shapeListRows({ ...list, find }).map(row => (row.kind === 'group' ? row.group.label : row.id))
  expect(found('')).toEqual(['Greens', 'Tees', 'c'])
  expect(found('green')).toEqual(['Greens', 'a', 'b'])
  expect(found('green 7')).toEqual(['Greens', 'a'])
  expect(found('osm')).toEqual(['Greens', 'b'])
  expect(found('street')).toEqual([])
  expect(found('Bunkers')).toEqual(['Tees', 'c'])
})

test('a list that was folded away comes back with its search', async () => {
  const none = new Set<string>()
  const act = () => {}
  const screen = await openScreen(
    <ShapesList
      ids={['a', 'b']}
      titles={new Map([['a', 'Green 7']])}
      hidden={none}
      selected={none}
      onSelect={act}
      onShow={act}
    />,
  )
  await screen.type(screen.find('[type=search]'), 'green')
  await screen.click(screen.button('Collapse'))
  await screen.click(screen.button('Expand'))
  expect(screen.find('[type=search]')).toHaveProperty('value', 'green')
})

test('bearings go round, heights stop at their ends', async () => {
  const set: number[] = []
  const stepper = { onSet: (value: number) => set.push(value), unit: '', title: 'T' }
  const screen = await openScreen(
    <>
      <NumberStepper {...stepper} label="Faces" value={345} step={15} min={0} max={360} wrap />
      <NumberStepper {...stepper} label="Height" value={2} step={0.5} min={2} max={300} />
    </>,
  )
  await screen.click(screen.find('[aria-label="Faces up"]'))
  expect(screen.find('[aria-label="Height down"]')).toHaveProperty('disabled', true)
  const input = screen.find('input[aria-label="Height"]')
  for (const text of ['12,5', '1', 'x', '']) {
    await screen.focus(input)
    await screen.type(input, text)
    await screen.press('Enter')
  }
  // 1 becomes the height that it has already.
  expect(set).toEqual([0, 12.5])
})

test('setting a roof value drops the measured roof', async () => {
  const building = shape('a', {
    surface: 'houses',
    osmTags: { 'roof:shape': 'gabled', 'roof:height': '3' },
    roofFaces: [{ points: square(10), heights: [1, 1, 1, 1] }],
  })
  const changes: FeatureUpdates[] = []
  const screen = await openScreen(
    <BuildingRoofEditor shape={building} update={updates => changes.push(updates)} />,
  )
  expect(screen.text()).toContain('The roof is built as the survey measured it.')
  await screen.click(screen.find('[aria-label="Pitch up"]'))
  expect(changes).toEqual([
    { osmTags: { 'roof:shape': 'gabled', 'roof:angle': '35' }, roofFaces: undefined },
  ])
})

test('a height that was just set is told as set by a player, not as measured', async () => {
  const osmTags = { height: '6', 'roof:shape': 'flat' }
  const buildingRow = { id: 'a', measured: ['height' as const, 'roof:shape' as const] }
  const building = shape('a', { surface: 'houses', osmTags, buildingRow })
  const storedTags = { ...osmTags, height: '5' }
  const screen = await openScreen(
    <BuildingRoofEditor shape={building} storedTags={storedTags} update={() => {}} />,
  )
  expect(screen.text()).toMatch(/Roof\s*measured.*Height\s*set by a player/s)
})

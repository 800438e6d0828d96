import { describe, expect, test } from 'vitest'
import type { Point } from '../course/geometry/point'
import type { EditorDocument } from '../ui/editor/editor-state'
import { layer, shape, square } from '../ui/editor/shapes.fixture'
import { openTestEditors, testEditor } from './editor/test-editor'

openTestEditors()

//      300   400       600   700
//  300  ┌─────┐         ┌─────┐
//       │  a  │         │  b  │
//  400  └─────┘         └─────┘
const a = shape('a', { points: square(100, [300, 300]) })
const b = shape('b', { points: square(100, [600, 300]) })
const inA: Point = [350, 350]
const inB: Point = [650, 350]
const nowhere: Point = [500, 700]

const course = (...features: (typeof a)[]): EditorDocument => ({
  features,
  layers: [layer('golf', ...features.map(({ id }) => id))],
})
const both = course(a, b)

describe('dragging a shape', () => {
  test('is one edit to the host and one step to undo', async () => {
    const editor = await testEditor(both)
    await editor.drag(inA, [350, 500])
    expect(await editor.place('a')).toEqual([300, 450])
    expect(await editor.edits()).toEqual([{ changed: ['a'], added: [], removed: [] }])
    await editor.undo()
    expect(await editor.place('a')).toEqual([300, 300])
  })

  test('begins only when the pointer has left the place of the press', async () => {
    const editor = await testEditor(both)
    await editor.drag(inA, [356, 350])
    expect(await editor.place('a')).toEqual([300, 300])
    expect(await editor.edits()).toEqual([])
    // Now that it is selected, less is enough.
    await editor.drag(inA, [356, 350])
    expect(await editor.place('a')).toEqual([306, 300])
  })

  test('moves all that is selected, on one axis while Ctrl is held', async () => {
    const editor = await testEditor(both)
    await editor.click(inA)
    await editor.holding('Control', () => editor.click(inB))
    await editor.press(inB)
    await editor.holding('Control', () => editor.move([650, 420], [670, 450]))
    await editor.release()
    expect([await editor.place('a'), await editor.place('b')]).toEqual([
      [300, 400],
      [600, 400],
    ])
    // A press without a drag leaves only the pressed one selected.
    await editor.click([650, 450])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'b' })
  })

  test('takes several selected shapes along, also from beside a corner', async () => {
    const editor = await testEditor(both)
    await editor.type('Control+a')
    await editor.drag([303, 303], [303, 403])
    expect([await editor.place('a'), await editor.place('b')]).toEqual([
      [300, 400],
      [600, 400],
    ])
  })

  test('counts up to where it was let go, however fast', async () => {
    const editor = await testEditor(both)
    await editor.press(inA)
    const target = await editor.page.evaluate(() => window.editor.onScreen([350, 600]))
    await editor.page.mouse.move(...target)
    await editor.page.mouse.up()
    expect(await editor.place('a')).toEqual([300, 550])
  })
})

describe('what the host hands over in the middle of a drag', () => {
  test('waits, and takes no edit away', async () => {
    const editor = await testEditor(both)
    const c = shape('c', { points: square(50, [100, 100]) })
    await editor.press(inA)
    await editor.move([350, 450])
    await editor.show({ document: course(a, b, c) })
    await editor.move([350, 500])
    expect(await editor.place('a')).toEqual([300, 450])
    await editor.release()
    expect(await editor.edits()).toEqual([{ changed: ['a'], added: [], removed: [] }])
    expect(await editor.place('a')).toEqual([300, 450])
    expect(await editor.place('c')).toEqual([100, 100])
    // The next edit is told against the document that came in.
    await editor.drag([120, 120], [120, 220])
    expect((await editor.edits()).slice(1)).toEqual([{ changed: ['c'], added: [], removed: [] }])
  })

  test('leaves a picture where it was dragged to', async () => {
    const plan = {
      id: 'reference-1',
      url: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=',
      visible: true,
      opacity: 1,
      locked: false,
      offsetX: 400,
      offsetY: 600,
      scale: 0.2,
      custom: true,
    }
    const editor = await testEditor(both, {}, ['onOverlaysChange'])
    const give = () =>
      editor.page.evaluate(
        overlay => window.editor.handle.current!.setCustomOverlays([overlay]),
        plan,
      )
    await give()
    await editor.press([450, 650])
    await editor.move([500, 700])
    await give()
    await editor.move([550, 700])
    await editor.release()
    const { overlays } = await editor.state()
    expect(overlays.at(-1)).toMatchObject({
      offsetX: expect.closeTo(500),
      offsetY: expect.closeTo(650),
    })
  })
})

describe('drawing', () => {
  test('an area closes on its first point and shows which shape it became', async () => {
    const editor = await testEditor(both)
    await editor.type('p')
    for (const at of square(100, [300, 600])) await editor.click(at)
    // Too slow for a double click.
    await editor.click([300, 700])
    await editor.click([303, 603])
    const [edit] = await editor.edits()
    expect(edit!.added).toHaveLength(1)
    const drawn = await editor.shape(edit!.added[0]!)
    expect(drawn).toMatchObject({ name: 'Fairway_1', layerId: 'golf', curveMode: 'bezier' })
    expect(drawn!.points).toHaveLength(4)
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: edit!.added[0] })

    // Its corners can be put right at once, and that starts no other shape.
    await editor.drag([300, 600], [250, 550])
    expect(await editor.place(edit!.added[0]!)).toEqual([250, 550])
    expect((await editor.state()).activePoints).toEqual([])
  })

  test('a drag takes the map on to the next place, and a click that slips sets its point', async () => {
    const editor = await testEditor(both)
    const points = async () => (await editor.state()).activePoints.length
    await editor.type('p')
    await editor.click([300, 600])
    await editor.press([400, 600])
    await editor.move([405, 600])
    // The line to the pointer stays in sight.
    expect((await editor.state()).dragTarget).toBeNull()
    await editor.release()
    expect(await points()).toBe(2)
    await editor.drag([500, 600], [600, 700])
    expect(await points()).toBe(2)
    await editor.click([300, 600])
    expect(await points()).toBe(3)
    // The next drag may begin there at once, as a double click would.
    await editor.page.mouse.down({ clickCount: 2 })
    await editor.move([350, 650], [400, 700])
    await editor.page.mouse.up({ clickCount: 2 })
    expect(await points()).toBe(3)
  })

  test('Backspace and undo drop a point, a double click finishes and Escape gives up', async () => {
    const editor = await testEditor(both, { drawSurface: 'fence' }, ['onFeaturesEdited', 'onUndo'])
    await editor.type('p')
    await editor.click([200, 700])
    for (const key of ['Backspace', 'Control+z']) {
      await editor.click([300, 700])
      await editor.type(key)
    }
    await editor.click([400, 700])
    await editor.click([500, 700], { clickCount: 2 })
    const id = (await editor.edits())[0]!.added[0]!
    expect((await editor.shape(id))!.points.map(([x]) => Math.round(x))).toEqual([200, 400, 500])
    expect(await editor.reports('onUndo')).toEqual([])
    await editor.click([600, 700])
    await editor.type('Escape', 'Enter')
    expect((await editor.state()).activePoints).toEqual([])
    expect(await editor.edits()).toHaveLength(1)
  })
})

describe('nodes', () => {
  test('are moved, put in with Shift and taken out again', async () => {
    const editor = await testEditor(both)
    await editor.drag([300, 300], [280, 250])
    expect(await editor.place('a')).toEqual([280, 250])
    await editor.holding('Shift', () => editor.click([400, 350]))
    expect(await editor.selection()).toEqual({ type: 'point', featureId: 'a', pointIndex: 2 })
    await editor.type('Delete')
    expect((await editor.shape('a'))!.points).toHaveLength(4)
  })

  test('stay where they are when a drag begins there with the tool that plants trees', async () => {
    const drawKinds = [{ surface: 'trees', label: 'Tree', renderType: 'point' as const }]
    const editor = await testEditor(both, { drawKinds })
    await editor.type('p')
    // As the list of shapes does.
    await editor.page.evaluate(() =>
      window.editor.dispatch({ type: 'SELECT_FEATURE', featureId: 'a' }),
    )
    await editor.drag([300, 300], [350, 350])
    expect(await editor.place('a')).toEqual([300, 300])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'a' })
  })

  test('have handles that bend the outline', async () => {
    const editor = await testEditor(both)
    // The first click shows the shape's nodes.
    await editor.click(inA)
    await editor.click([400, 300])
    await editor.type('Shift+S')
    // The lines to its handles begin there.
    await editor.click([400, 300])
    expect(await editor.selection()).toEqual({ type: 'point', featureId: 'a', pointIndex: 1 })
    const before = (await editor.shape('a'))!.bezierControls![1]![0]!
    await editor.drag(before, [before[0] + 40, before[1]])
    const after = (await editor.shape('a'))!
    expect(after.bezierControls![1]![0]![0]).toBeCloseTo(before[0] + 40, 0)
    expect(after.nodeTypes![1]).toBe('smooth')
  })
})

describe('selecting', () => {
  test('a click takes the whole shape, beside a node that is not shown and after one that is', async () => {
    const editor = await testEditor(both)
    const wholeA = { type: 'feature', featureId: 'a' }
    await editor.click([398, 302])
    expect(await editor.selection()).toEqual(wholeA)
    await editor.click([400, 300])
    expect(await editor.selection()).toEqual({ ...wholeA, type: 'point', pointIndex: 1 })
    await editor.click(inA)
    expect(await editor.selection()).toEqual(wholeA)
  })

  test('a shape too small to show its nodes is dragged whole', async () => {
    const bunker = shape('bunker', { surface: 'sand', points: square(10, [350, 350]) })
    const editor = await testEditor(course(a, bunker))
    await editor.drag([351, 351], [381, 351])
    const { points } = (await editor.shape('bunker'))!
    expect(points.map(([x]) => Math.round(x))).toEqual([380, 390, 390, 380])
  })

  test('ground that is dragged alone pans the map, also when it is selected', async () => {
    const ground = shape('ground', { surface: 'rough', points: square(400, [200, 200]) })
    const editor = await testEditor(course(ground))
    await editor.click([400, 400])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'ground' })
    await editor.drag([400, 400], [450, 400])
    expect(await editor.edits()).toEqual([])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'ground' })
  })

  test('a box takes what it touches, and Shift takes it off', async () => {
    const editor = await testEditor(both, { regionSelect: true })
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([250, 250], [650, 350])
    expect(await editor.selection()).toEqual({ type: 'features', featureIds: ['a', 'b'] })
    await editor.holding('Shift', () => editor.drag([340, 340], [360, 360]))
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'b' })
    expect(await editor.edits()).toEqual([])
  })

  test('a box round a bunker leaves out the green beside it and the ground beneath', async () => {
    const bunker = shape('bunker', { surface: 'sand', points: square(40, [380, 330]) })
    const ground = shape('ground', { surface: 'rough', points: square(600, [200, 200]) })
    const editor = await testEditor(course(ground, a, bunker), { regionSelect: true })
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([370, 320], [430, 380])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'bunker' })
  })

  test('a box round a green leaves out the bunker that it cuts through', async () => {
    const bunker = shape('bunker', { surface: 'sand', points: square(20, [395, 340]) })
    const editor = await testEditor(course(a, bunker), { regionSelect: true })
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([290, 290], [410, 410])
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'a' })
  })

  test('a box round several tees takes the last one, too, though a little of it sticks out', async () => {
    const tees = [300, 330, 360].map(x =>
      shape(`tee ${x}`, { surface: 'tee', points: square(20, [x, 300]) }),
    )
    const editor = await testEditor(course(...tees), { regionSelect: true })
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([290, 290], [378, 330])
    expect(await editor.selection()).toEqual({
      type: 'features',
      featureIds: tees.map(({ id }) => id),
    })
  })

  test('a box or a stroke along a fairway takes it, and not only the tee that lies wholly inside', async () => {
    const tee = shape('tee', { surface: 'tee', points: square(10, [245, 345]) })
    const ground = shape('ground', { surface: 'rough', points: square(600, [200, 200]) })
    const editor = await testEditor(course(ground, a, tee), { regionSelect: true })
    const fairwayAndTee = { type: 'features', featureIds: ['a', 'tee'] }
    await editor.page.getByRole('button', { name: 'Paint' }).click()
    await editor.drag([250, 350], [350, 350])
    expect(await editor.selection()).toEqual(fairwayAndTee)
    await editor.type('Escape')
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([240, 310], [410, 410])
    expect(await editor.selection()).toEqual(fairwayAndTee)
  })

  test('a stroke over a bunker, or round it, takes that alone', async () => {
    const bunker = shape('bunker', { surface: 'sand', points: square(10, [345, 345]) })
    const editor = await testEditor(course(a, bunker), { regionSelect: true })
    await editor.page.getByRole('button', { name: 'Paint' }).click()
    await editor.drag([340, 350], [360, 350])
    const bunkerAlone = { type: 'feature', featureId: 'bunker' }
    expect(await editor.selection()).toEqual(bunkerAlone)
    await editor.type('Escape')
    await editor.press([340, 340])
    await editor.move([360, 340], [360, 360], [340, 360], [340, 340])
    await editor.release()
    expect(await editor.selection()).toEqual(bunkerAlone)
  })

  test('a box that begins on a corner of the selected shape leaves the shape alone', async () => {
    const editor = await testEditor(both, { regionSelect: true })
    await editor.click(inA)
    await editor.page.getByRole('button', { name: 'Box' }).click()
    await editor.drag([300, 300], [650, 350])
    expect(await editor.selection()).toEqual({ type: 'features', featureIds: ['a', 'b'] })
    expect(await editor.edits()).toEqual([])
  })

  test('a line is taken before the area under it, and a locked shape never', async () => {
    const path = shape('path', {
      renderType: 'line',
      surface: 'path',
      points: [
        [300, 350],
        [400, 350],
      ],
    })
    const editor = await testEditor({ ...course(path, a, b), lockedFeatureIds: ['b'] })
    await editor.click(inA)
    expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'path' })
    await editor.drag(inB, nowhere)
    expect(await editor.place('b')).toEqual([600, 300])
  })
})

test('a shape that other courses share is deleted only after a question', async () => {
  const triangle = shape('t', { points: square(100, [300, 300]).slice(1) })
  const document = {
    ...course(triangle, b),
    sharedFeatures: { t: ['Old Links', 'Moor Park'] },
  }
  const editor = await testEditor(document)
  const question = editor.page.getByRole('alertdialog')
  // A green takes its fringe along.
  await editor.page.evaluate(document => {
    window.editor.show({ document: { ...document, companions: new Map([['b', ['t']]]) } })
  }, document)
  await editor.click(inB)
  await editor.type('Delete')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await editor.click([400, 300])
  await editor.type('Delete')
  await expect.poll(() => question.textContent()).toContain('Moor Park, Old Links')
  // Keys do not reach the map behind the question.
  await editor.type('Control+a', 'Delete')
  await question.getByRole('button', { name: 'Cancel' }).click()
  expect((await editor.state()).features).toHaveLength(2)
  await editor.type('Delete')
  await question.getByRole('button', { name: 'Delete it' }).click()
  expect(await editor.edits()).toEqual([{ changed: [], added: [], removed: ['t'] }])
})

test('the whole layout slides under the hand and is told once', async () => {
  const editor = await testEditor(both, {}, ['onShapesMoved'])
  await editor.drag(nowhere, [540, 680])
  expect(await editor.reports('onShapesMoved')).toEqual([
    { x: expect.closeTo(40, 0), y: expect.closeTo(-20, 0) },
  ])
  expect(await editor.place('a')).toEqual([340, 280])
  await editor.drag(nowhere, nowhere)
  expect(await editor.reports('onShapesMoved')).toHaveLength(1)
})

test('arrow keys nudge by pixels, and one undo takes back the run', async () => {
  const editor = await testEditor(both)
  await editor.click(inA)
  await editor.type('Shift+ArrowRight', 'Shift+ArrowRight', 'ArrowDown')
  const [x, y] = (await editor.shape('a'))!.points[0]!
  expect(x).toBeGreaterThan(318)
  expect(y).toBeGreaterThan(300)
  await editor.undo()
  expect(await editor.place('a')).toEqual([300, 300])
  // The host has one step to take back, too: the run, and then its undoing.
  expect(await editor.edits()).toHaveLength(2)
})

test('a letter means its own with Ctrl and Shift, and else chooses a tool whatever is held', async () => {
  const editor = await testEditor(both)
  const toolAfter = async (key: string) => (await (await editor.type(key)).state()).activeTool
  expect(await toolAfter('Alt+p')).toBe('spline')
  expect(await toolAfter('Control+v')).toBe('select')
  await editor.click(inA)
  await editor.type('Shift+A')
  expect(await editor.selection()).toEqual({ type: 'feature', featureId: 'a' })
  await editor.type('Control+a', 'Delete', 'Control+z', 'Control+Shift+Z')
  expect((await editor.state()).features).toEqual([])
  await editor.type('Control+z', 'Control+y')
  expect((await editor.state()).features).toEqual([])
})

test('the wheel keeps the place under the pointer, and the right button pans', async () => {
  const editor = await testEditor(both)
  const where = () => editor.page.evaluate(() => window.editor.onScreen([350, 350]))
  const before = await where()
  await editor.move(inA)
  for (let notch = 0; notch < 3; notch++) await editor.page.mouse.wheel(0, -100)
  await expect.poll(async () => (await where())[0]).toBeCloseTo(before[0], 0)
  await editor.press(inA, 'right')
  await editor.page.mouse.move(before[0] + 90, before[1], { steps: 3 })
  await editor.release('right')
  expect((await where())[0]).toBeCloseTo(before[0] + 90, 0)
  expect(await editor.selection()).toEqual({ type: 'none' })
  await editor.type('0')
  expect((await where())[0]).toBeCloseTo(before[0], 0)
})

test('the imagery is sharp after a jump to a shape', async () => {
  const wide = shape('wide', { points: square(250, [375, 375]) })
  const editor = await testEditor({ features: [wide], layers: [layer('golf', 'wide')] })
  await editor.page.evaluate(() => {
    const side = 256
    const stripes = document.createElement('canvas')
    stripes.width = side
    stripes.height = side
    const context = stripes.getContext('2d')!
    for (let x = 0; x < side; x += 2) context.fillRect(x, 0, 1, side)
    const url = stripes.toDataURL()
    const tiles = Array.from({ length: 64 }, (_, index) => {
      const [column, row] = [index % 8, Math.floor(index / 8)]
      const affine = [column * 125, row * 125, 125, 0, 0, 125] as const
      return { url: `${url}#${index}`, zoom: 18, affine: [...affine] as [...typeof affine] }
    })
    const place = { offsetX: 0, offsetY: 0, locked: true, visible: true, opacity: 1 }
    window.editor.handle.current!.setCustomOverlays([
      { id: 'stripes', custom: true, url: null, tiles, ...place },
    ])
  })
  /** Between the darkest and the lightest of a few pixels. */
  const contrast = () =>
    editor.page.evaluate(() => {
      const canvas = document.querySelector('canvas')!
      const [x, y] = [Math.round(canvas.width / 2), Math.round(canvas.height / 8)]
      const { data } = canvas.getContext('2d')!.getImageData(x, y, 40, 1)
      const darkness = data.filter((_, index) => index % 4 === 3)
      return Math.max(...darkness) - Math.min(...darkness)
    })
  await expect
    .poll(() => editor.page.evaluate(() => document.querySelector('canvas')!.dataset.tiles))
    .toBe('64')
  await editor.page.evaluate(() => window.editor.handle.current!.showFeature('wide'))
  await expect.poll(contrast).toBeGreaterThan(100)
})

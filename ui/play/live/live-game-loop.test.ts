// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lookChoicesFor } from '../../../course/catalogs/look/course-look'
import { emptyMapHistory } from '../../../course/draft/changes/map-history'
import { foldTreeEdits } from '../../../course/draft/plants/fold-tree-edits'
import { treeEditsOf, treeLookupAfterEdits } from '../../../course/draft/plants/tree-tile-edits'
import { pinKey } from '../../../course/layout/holes/hole-anchors'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import { canvasToGame } from '../../../course/live/game-edits/game-edit'
import { addedElementKey } from '../../../course/live/live-layout'
import { shapeNameKey } from '../../../course/live/svg-elements'
import { canvasProjectorOf, canvasUnprojectorOf } from '../../../course/sources/trace/canvas-datum'
import { directoryApi } from '../../frame/api/server'
import { foldTreeAreaOps } from '../../studio/trees/stored/drawn-tree-areas'
import { gameHost } from './game-host.fixture'
import { createLiveGameLoop } from './live-game-loop'
import { courseId, openStudio, savedShaping } from './studio.fixture'

function randomNumbers(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const loaded = { ground: { blocks: [] }, rocks: [], treeAreas: [], canopyLaid: null, isRead: true }

async function openLink({ packageMs = (): number => 0 } = {}) {
  const studio = await openStudio()
  const host = gameHost(studio.facts)
  vi.stubGlobal('qz', host.bridge)
  vi.spyOn(directoryApi, 'waitForRuntimePackage').mockImplementation(async () => {
    await new Promise(resolve => setTimeout(resolve, packageMs()))
    return { ready: true, downloadUrl: 'https://package' } as never
  })
  const link = createLiveGameLoop(courseId, studio.readDraft)
  const show = () => link.update({ ...loaded, course: studio.course() })
  show()
  const stop = link.start()
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  async function openGame() {
    void link.open()
    for (let waited = 0; !link.state.get().standing; waited++) {
      if (waited > 100) throw new Error(`not open: ${JSON.stringify(link.state.get())}`)
      await pass(1000)
    }
  }
  return { studio, host, link, show, stop, pass, openGame }
}

const [firstMarker = '', secondMarker = ''] = lookChoicesFor('teeMarker')
const lonLatOf = (facts: Awaited<ReturnType<typeof openStudio>>['facts'], x: number, y: number) => {
  const [lon, lat] = canvasUnprojectorOf(facts.projection)(x, y)
  return { lon, lat }
}

test('a course opens in the game with its draft, and an edit is there a moment later', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  expect(host.game().faults).toEqual([])
  expect(host.game().course().holes).toHaveLength(2)
  const shapes = host
    .game()
    .course()
    .shapes.layers.flatMap(({ shapes }) => shapes)
  const shaped = shapes.filter(({ attributes }) => attributes['data-smooth'])
  expect(shaped.map(({ attributes }) => attributes)).toEqual([
    expect.objectContaining({ ...savedShaping, id: expect.stringContaining('Green') }),
  ])
  await pass(2000)
  host.written.length = 0

  studio
    .readDraft()
    .putSlot('layout', [
      { op: 'layoutAdd', kind: 'dropZone', holeNumber: 1, at: lonLatOf(studio.facts, 300, 400) },
    ])
  show()
  await pass(1500)
  expect(host.game().course().holes[0]!.dropZones).toMatchObject([
    { id: addedElementKey(0), x: expect.closeTo(300, 3) },
  ])
  expect(host.written).toEqual(['.json', '.dat', '.svg'])
  expect(link.state.get().applied).toMatchObject({ state: 'applied' })

  host.written.length = 0
  studio.course().setLook({ teeMarker: secondMarker })
  show()
  await pass(1500)
  expect(host.written).toEqual(['.look.json'])
  expect(host.game().course().look.teeMarker).toBe(secondMarker)
  stop()
})

test('trees without a species of their own follow the tree style in the game', async () => {
  const { studio, host, link, pass, openGame, stop } = await openLink()
  const treeTiles = { blocks: [], tiles: [] }
  const show = () => link.update({ ...loaded, course: { ...studio.course(), treeTiles } })
  await openGame()
  const worldLocation = [...canvasToGame([300, 300], 1000), 0]
  host.game().edit({ kind: 'add', category: 'Trees', worldLocation })
  await pass(1000)
  show()
  await pass(2000)
  host.written.length = 0
  studio.course().setLook({ treePreset: 'mojave' })
  show()
  await pass(1500)
  expect(host.written).toContain('.studio_trees.dat')
  stop()
})

test('what is built in the game stands where it was put, also on a map that was lined up since', async () => {
  const { studio, host, show, pass, openGame, stop } = await openLink()
  studio.readDraft().setSurveyOffset({ op: 'surveyOffset', offset: { x: 12, y: -3 }, from: null })
  show()
  await openGame()
  const footprint = [
    [300, 300],
    [320, 300],
    [320, 310],
  ]
  const { canvasSize } = host.game().course().shapes
  host.game().edit({
    kind: 'building',
    op: 'add',
    key: crypto.randomUUID(),
    mesh: 'SM_House_BiLevel',
    footprint: footprint.map(([x, y]) => canvasToGame([x!, y!], canvasSize)),
  })
  await pass(1000)
  show()
  await pass(2000)
  const { layers } = host.game().course().shapes
  const built = layers
    .flatMap(({ shapes }) => shapes)
    .find(({ attributes }) => attributes['data-house-mesh'] === 'SM_House_BiLevel')
  expect(built?.path?.points).toEqual(footprint)
  stop()
})

test('a look that could not be written goes to the game with the next change', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  await pass(2000)
  const error = 'The file is in use'
  vi.stubGlobal('qz', { ...host.bridge, writeRuntimeLiveLook: async () => ({ ok: false, error }) })
  studio.course().setLook({ teeMarker: secondMarker })
  show()
  await pass(1500)
  expect(link.state.get().error).toBe(error)
  vi.stubGlobal('qz', host.bridge)
  show()
  await pass(1500)
  expect(host.game().course().look.teeMarker).toBe(secondMarker)
  expect(link.state.get().error).toBeNull()
  stop()
})

test('while a submitted course is read again, game and studio wait for it', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  await pass(2000)
  host.written.length = 0
  const { stored: _builtAnew, ...course } = studio.course()
  link.update({ ...loaded, course, isRead: false })
  studio
    .readDraft()
    .putSlot('layout', [
      { op: 'layoutAdd', kind: 'dropZone', holeNumber: 1, at: lonLatOf(studio.facts, 300, 400) },
    ])
  host.game().edit({ kind: 'courseLook', field: 'teeMarker', value: secondMarker })
  await pass(5000)
  expect([host.written, host.game().answers()]).toEqual([[], [{ seq: 1, taken: false }]])
  show()
  await pass(2000)
  expect(host.game().answers()).toEqual([{ seq: 1, taken: true }])
  expect(host.game().course().holes[0]!.dropZones).toHaveLength(1)
  stop()
})

test("the game's edits wait for a server that is away, which is asked now and then", async () => {
  const { host, pass, openGame, stop } = await openLink()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  const server = vi.mocked(directoryApi.waitForRuntimePackage)
  const answer = server.getMockImplementation()!
  server.mockImplementation(async () => Promise.reject(new Error('HTTP 502')))
  await openGame()
  const worldLocation = [...canvasToGame([300, 300], 1000), 0]
  host.game().edit({ kind: 'add', category: 'Trees', worldLocation })
  await pass(60_000)
  expect(server.mock.calls.length).toBeLessThan(20)
  server.mockImplementation(answer)
  await pass(15_000)
  expect(host.game().answers()).toEqual([{ seq: 1, taken: true }])
  stop()
})

/** The game has the course open, and its page in the studio was left. */
async function leaveStudioInGame() {
  const opened = await openLink()
  await opened.openGame()
  await opened.pass(2000)
  opened.stop()
  return opened
}

test('a studio that is opened beside the game writes nothing before it has the whole course', async () => {
  const { studio, host, link, show, pass } = await leaveStudioInGame()
  host.written.length = 0

  const { shapes: _shapes, sources: _sources, stored: _stored, ...unread } = studio.course()
  link.update({ ...loaded, course: unread })
  const stopAgain = link.start()
  await pass(5000)
  expect(host.written).toEqual([])
  show()
  await pass(2000)
  expect(host.game().course().look).toMatchObject({ 'bunkers.style': expect.any(String) })
  stopAgain()
})

test("the last edits of a game that closed while no page of the course was open aren't lost", async () => {
  const { studio, host, link, pass } = await leaveStudioInGame()
  const worldLocation = [...canvasToGame([300, 300], 1000), 0]
  host.game().edit({ kind: 'add', category: 'Trees', worldLocation })
  host.game().edit({ kind: 'courseLook', field: 'teeMarker', value: secondMarker })
  host.endGame()
  const stopAgain = link.start()
  await pass(5000)
  const { map, look } = studio.readDraft()
  expect([map.batches.length, look.get('teeMarker')?.value]).toEqual([1, secondMarker])
  stopAgain()
})

test('a game that is opened again at once begins with all that was done in the last one', async () => {
  const { studio, host, link, pass, openGame } = await leaveStudioInGame()
  const values = [20, 30, 40, 50, 60]
  for (const value of values) {
    host.game().edit({ kind: 'groundSetting', key: 'bunkers.lipCm', value })
  }
  host.endGame()
  const stopAgain = link.start()
  await pass(300)
  await openGame()
  expect(studio.readDraft().map.batches).toMatchObject(values.map(value => [{ value: { value } }]))
  stopAgain()
})

test('a game that is opened again after a submit begins with what was done since in the last one', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  await pass(2000)
  const { stored: _readAnew, ...course } = studio.course()
  link.update({ ...loaded, course, isRead: false })
  host.game().edit({ kind: 'courseLook', field: 'teeMarker', value: secondMarker })
  host.endGame()
  await pass(2000)
  void link.open()
  await pass(5000)
  expect(host.isRunning()).toBe(false)
  for (const _rendered of ['the course', 'the edit']) {
    show()
    await pass(300)
  }
  await openGame()
  expect(host.game().course().look.teeMarker).toBe(secondMarker)
  stop()
})

test('what was moved in the game during a submit is moved under the numbers that the holes got by it', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  const at = lonLatOf(studio.facts, 300, 400)
  const added = { op: 'layoutAdd', kind: 'teeBox', holeNumber: 1, label: 'Own', at } as const
  studio.readDraft().putSlot('layout', [added])
  show()
  await pass(2000)

  const { stored, shapes: _unread, ...course } = studio.course()
  link.update({ ...loaded, course, isRead: false })
  const move = (elementKey: string) =>
    host.game().edit({ kind: 'moveElement', elementKey, canvasX: 310, canvasY: 410 })
  const [first, second] = stored!.layouts
  const [pin] = first!.pins
  move(pinKey(1, pin!))
  move(addedElementKey(0))
  await pass(1000)
  // The page is left meanwhile.
  stop()
  studio.readDraft().putSlot('layout', [])
  const tee = { ...first!.teeBoxes[0]!, id: 'own', label: 'Own', x: 300, y: 400 }
  const layouts = [
    { ...second!, holeNumber: 1 },
    { ...first!, holeNumber: 2, teeBoxes: [...first!.teeBoxes, tee] },
  ]
  const read = { ...stored!, layouts }
  const stopAgain = link.start()
  await pass(500)
  link.update({ ...loaded, course: { ...studio.course(), shapes: read, stored: read } })
  await pass(2000)
  expect(studio.readDraft().slot('layout')).toMatchObject([
    { key: pinKey(2, pin!), holeNumber: 2 },
    { key: 'tee-2-Own', holeNumber: 2 },
  ])
  stopAgain()
})

test('a page that opens beside the game takes each edit once', async () => {
  const { studio, host, link, pass } = await leaveStudioInGame()
  const worldLocation = [...canvasToGame([300, 300], 1000), 0]
  host.game().edit({ kind: 'add', category: 'Trees', worldLocation })
  const wait = () => new Promise(resolve => setTimeout(resolve, 300))
  const { getGameEditSession, takeGameEdits } = host.bridge
  vi.stubGlobal('qz', {
    ...host.bridge,
    getGameEditSession: (id: string) => wait().then(() => getGameEditSession(id)),
    takeGameEdits: (...taken: Parameters<typeof takeGameEdits>) =>
      wait()
        .then(wait)
        .then(() => takeGameEdits(...taken)),
  })
  const stopAgain = link.start()
  await pass(5000)
  expect(studio.readDraft().map.batches).toHaveLength(1)
  stopAgain()
})

//  ┌──────┐ The game names an area without saying where it is, and draws rings that
//  │ ♣  ♣ │ don't repeat their first point.
//  └──────┘
test('an area that the game drew is planted anew and cleared', async () => {
  const { studio, host, show, pass, openGame, stop } = await openLink()
  await openGame()
  const treesAfter = async (kind: string, fields: object) => {
    host.game().edit({ kind, ...fields })
    await pass(1000)
    show()
    return foldTreeEdits(treeEditsOf(studio.course().layerChanges)).added.size
  }
  const corners = [300, 400, 400, 300].map((x, index) => [x, index < 2 ? 300 : 400])
  const dense = await treesAfter('treeArea', { ref: '7', spacingM: 10, polygons: [[corners]] })
  expect(dense).toBeGreaterThan(80)
  const wide = await treesAfter('treeArea', { areaId: '7', spacingM: 20 })
  expect(wide).toBeLessThan(dense / 2)
  expect(wide).toBeGreaterThan(15)
  expect(await treesAfter('treeAreaRemove', { areaId: '7' })).toBe(0)
  expect(host.game().answers().at(-1)).toEqual({ seq: 3, taken: true })
  stop()
})

test('a game that was started again names its areas anew, and the draft keeps the earlier ones', async () => {
  const { studio, host, show, pass, openGame, stop } = await openLink()
  const draw = async (x: number, fields: object = { ref: '7' }) => {
    const corners = [x, x + 50, x + 50, x].map((at, index) => [at, index < 2 ? 300 : 350])
    host.game().edit({ kind: 'treeArea', spacingM: 10, polygons: [[corners]], ...fields })
    await pass(1000)
    show()
  }
  const west = () =>
    foldTreeAreaOps([], treeEditsOf(studio.course().layerChanges)).map(({ polygons }) => {
      const [lon, lat] = polygons[0]![0]![0]!
      return Math.round(canvasProjectorOf(studio.facts.projection, false)(lon, lat)[0])
    })
  await openGame()
  await draw(300)
  await draw(310)
  expect(west()).toEqual([310])

  host.endGame()
  await pass(3000)
  await openGame()
  host.game().edit({ kind: 'courseLook', field: 'teeMarker', value: secondMarker })
  await draw(500)
  expect(west()).toEqual([310, 500])
  await draw(600, { areaId: '7' })
  expect(west()).toEqual([310, 600])
  host.game().edit({ kind: 'treeAreaRemove', areaId: '7' })
  await pass(1000)
  expect(west()).toEqual([310])
  stop()
})

test('the game goes on editing an area of its own that was submitted', async () => {
  const { studio, host, link, show, pass, openGame, stop } = await openLink()
  await openGame()
  const corners = [300, 400, 400, 300].map((x, index) => [x, index < 2 ? 300 : 400])
  host.game().edit({ kind: 'treeArea', ref: '7', spacingM: 10, polygons: [[corners]] })
  await pass(1000)
  show()
  const [drawn] = foldTreeAreaOps([], treeEditsOf(studio.course().layerChanges))
  studio.readDraft().setMap(() => emptyMapHistory)
  const treeAreas = [
    { ...drawn!, id: 'elsewhere', polygons: [] },
    { ...drawn!, id: 'stored' },
  ]
  link.update({ ...loaded, treeAreas, course: studio.course() })

  host.game().edit({ kind: 'treeArea', areaId: '7', spacingM: 20 })
  host.game().edit({ kind: 'treeAreaRemove', areaId: '7' })
  host.game().edit({ kind: 'treeAreaRemove', areaId: '8' })
  await pass(2000)
  const { polygons: was } = drawn!
  expect(treeEditsOf(studio.course().layerChanges)).toMatchObject([
    { op: 'area', areaId: 'stored', spacingM: 20, was },
    { op: 'areaRemove', areaId: 'stored', was },
  ])
  expect(host.game().answers()[3]?.reason).toBe(
    "That area of trees isn't one of the map's any more",
  )
  stop()
})

test('a bunker that is new in the draft takes a style of its own from the game', async () => {
  const { studio, host, show, pass, openGame, stop } = await openLink()
  await openGame()
  const points = [300, 320, 320, 300].map((x, index) => [x, index < 2 ? 300 : 320])
  studio.course().apply([
    {
      op: 'add',
      unitId: 'new-bunker',
      slot: 'osmGolf.bunkers',
      value: { $pts: 'new-sand' },
      pointLists: [{ id: 'new-sand', points: points as [number, number][] }],
    },
  ])
  show()
  await pass(2000)
  const known = new Set(studio.course().stored!.features.map(({ name }) => shapeNameKey(name)))
  const [bunker] = host
    .game()
    .course()
    .shapes.layers.flatMap(({ shapes }) => shapes)
    .flatMap(({ attributes: { id } }) => (id && !known.has(id) ? [id] : []))
  const setting = { key: 'bunkers.style', value: 'links', shapeIds: [bunker] }
  host.game().edit({ kind: 'groundSetting', ...setting })
  await pass(1000)
  show()
  await pass(1000)
  expect(host.game().answers()).toEqual([{ seq: 1, taken: true }])
  expect(host.game().course().look[`bunkers.style#${bunker}`]).toBe('links')
  stop()
})

/** As a submit does it. */
const numberedAnew = (layout: LayoutDocument) => ({
  ...layout,
  features: layout.features.map((shape, index) => ({
    ...shape,
    name: layout.features.at(index - 1)!.name,
  })),
})

test('what was left in earlier games is taken once the game has closed, game by game, and finds its shapes after a submit', async () => {
  const { studio, host, link, pass } = await openLink()
  const { shapes, stored, ...course } = studio.course()
  link.update({
    ...loaded,
    course: { ...course, shapes: numberedAnew(shapes!), stored: numberedAnew(stored!) },
  })
  const { features, sources } = stored!
  const bunker = features.find(({ surface }) => surface === 'sand')!
  const lip = (seq: number, value: number) => ({
    seq,
    kind: 'groundSetting',
    key: 'bunkers.lipCm',
    value,
    shapeIds: [shapeNameKey(bunker.name)],
  })
  const games = new Map([
    ['first', [lip(7, 20), lip(8, 30)]],
    ['second', [lip(1, 40), lip(2, 50), lip(9, 60)]],
  ])
  let isOpenForOthers = true
  vi.stubGlobal('qz', {
    ...host.bridge,
    getGameEdits: async () => {
      if (isOpenForOthers) return { edits: [], moreLater: true }
      const [game] = games
      return game ? { aside: game[0], edits: game[1], shapeNames: features } : null
    },
    takeGameEdits: async (_courseId: string, seq: number, _dropped: unknown, aside: string) => {
      const rest = games.get(aside)!.filter(edit => edit.seq > seq)
      if (rest.length > 0) games.set(aside, rest)
      else games.delete(aside)
      return { ok: true }
    },
  })
  const stopAgain = link.start()
  await pass(5000)
  isOpenForOthers = false
  await pass(5000)
  const shape = sources.get(bunker.id)!.pointsId
  expect(studio.readDraft().map.batches).toMatchObject(
    [20, 30, 40, 50, 60].map(value => [{ value: { value, shape } }]),
  )
  stopAgain()
})

test('the game knows a bunker by its name also when a submit has numbered all shapes anew', async () => {
  const { studio, host, link, pass, openGame, stop } = await openLink()
  await openGame()
  await pass(2000)
  const names = () =>
    host
      .game()
      .course()
      .shapes.layers.flatMap(({ shapes }) => shapes.map(({ attributes }) => attributes.id!))
  const before = names()
  const bunkers = before.filter(name => name.includes('Sand'))
  host
    .game()
    .edit({ kind: 'groundSetting', key: 'bunkers.lipCm', value: 30, shapeIds: [bunkers[1]] })

  const { shapes, stored, ...course } = studio.course()
  const read = { ...course, shapes: numberedAnew(shapes!), stored: numberedAnew(stored!) }
  link.update({ ...loaded, course: read })
  await pass(2000)
  const { sources } = studio.course()
  link.update({ ...loaded, course: { ...read, sources } })
  await pass(2000)
  expect(names()).toEqual(before)
  expect(host.game().course().look).toMatchObject({ [`bunkers.lipCm#${bunkers[1]}`]: '30' })

  // The page is loaded again while the game stays open.
  stop()
  const stopAgain = link.start()
  host
    .game()
    .edit({ kind: 'groundSetting', key: 'bunkers.lipCm', value: 40, shapeIds: [bunkers[0]] })
  await pass(2000)
  link.update({ ...loaded, course: { ...read, sources: studio.course().sources } })
  await pass(2000)
  expect(names()).toEqual(before)
  expect(host.game().course().look).toMatchObject({ [`bunkers.lipCm#${bunkers[0]}`]: '40' })
  stopAgain()
})

/**
 * A player works in the studio and in the game by turns for an hour, quickly and slowly, with undo,
 * and closes and opens the game now and then. In the end both must hold what was done last.
 */
test('an hour of work on both sides leaves both with the same course', async () => {
  const random = randomNumbers(7)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)]!
  const { studio, host, link, show, pass, openGame, stop } = await openLink({
    packageMs: () => random() * 8000,
  })
  await openGame()
  const { facts } = studio
  const size = facts.projection.canvasSizeMeters
  const place = () =>
    [200 + random() * 600, 200 + random() * 600].map(Math.round) as [number, number]
  const tees = studio.course().stored!.layouts.flatMap(({ holeNumber, teeBoxes }) =>
    teeBoxes.map(({ id, label }) => ({
      holeNumber,
      label: label!,
      key: id?.startsWith('tee-') ? id : `tee-${holeNumber}-${label}`,
    })),
  )

  /** What must be where in the end, and when it was last touched by which side. */
  const expected = new Map<string, { value: unknown; at: number; by: string }>()
  const isFree = (thing: string, by: string) => {
    const last = expected.get(thing)
    return !last || last.by === by || Date.now() - last.at > 20_000
  }
  const done = (thing: string, by: string, value: unknown) =>
    expected.set(thing, { value, at: Date.now(), by })

  const benches = new Set<string>()
  const ids = (() => {
    let count = 0
    return () => `00000000-0000-4000-8000-${String(++count).padStart(12, '0')}`
  })()
  const inGame = (x: number, y: number) => [...canvasToGame([x, y], size), 0]

  const work: (() => void)[] = [
    function moveTeeInStudio() {
      const { key, holeNumber, label } = pick(tees)
      if (!isFree(key, 'studio')) return
      const [x, y] = place()
      const draft = studio.readDraft()
      const others = draft
        .slot('layout')
        .filter(change => change.op !== 'layoutMove' || change.key !== key)
      const to = lonLatOf(facts, x, y)
      draft.putSlot('layout', [
        ...others,
        { op: 'layoutMove', key, kind: 'teeBox', holeNumber, label, to },
      ])
      done(key, 'studio', [x, y])
    },
    function moveTeeInGame() {
      const { key } = pick(tees)
      if (!isFree(key, 'game')) return
      for (let times = Math.ceil(random() * 3); times > 0; times--) {
        const [x, y] = place()
        host.game().edit({ kind: 'moveElement', elementKey: key, canvasX: x, canvasY: y })
        done(key, 'game', [x, y])
      }
    },
    function placeBenchInGame() {
      const key = ids()
      const add = place()
      const edit = (op: string, [x, y]: [number, number]) =>
        host.game().edit({
          kind: 'placement',
          op,
          key,
          objectType: 'bench',
          worldLocation: inGame(x, y),
          yawDeg: 0,
          scale: 1,
        })
      edit('add', add)
      done(key, 'game', add)
      benches.add(key)
      if (random() < 0.5) {
        const moved = place()
        edit('move', moved)
        done(key, 'game', moved)
      }
      if (random() < 0.3) {
        edit('remove', add)
        done(key, 'game', null)
      }
    },
    function plantTreeInGame() {
      const tree = (kind: string, to: [number, number], from = to) =>
        host.game().edit({
          kind,
          category: 'Trees',
          worldLocation: inGame(...to),
          fromWorldLocation: inGame(...from),
        })
      const [planted, moved] = [place(), place()]
      const name = `tree ${ids()}`
      tree('add', planted)
      done(name, 'game', planted)
      if (random() < 0.5) return
      tree('move', moved, planted)
      done(name, 'game', moved)
      if (random() < 0.5) return
      tree('remove', moved)
      expected.delete(name)
    },
    function removeBenchInStudio() {
      const key = pick([...benches])
      const { sources, apply } = studio.course()
      if (!key || !isFree(key, 'studio') || !sources!.units.some(({ id }) => id === key)) return
      apply([{ op: 'remove', unitId: key }])
      done(key, 'studio', null)
    },
    function changeLookInStudio() {
      if (!isFree('look', 'studio')) return
      const teeMarker = pick([firstMarker, secondMarker])
      studio.course().setLook({ teeMarker })
      done('look', 'studio', teeMarker)
    },
    function changeLookInGame() {
      if (!isFree('look', 'game')) return
      const value = pick([firstMarker, secondMarker])
      host.game().edit({ kind: 'courseLook', field: 'teeMarker', value })
      done('look', 'game', value)
    },
    function raiseGroundInGame() {
      const [bx, by] = [60 + Math.floor(random() * 6) * 3, 80]
      const height = Math.round(random() * 90) + 5
      const deltasCm = Array(256).fill(height)
      host.game().edit({ kind: 'groundBlock', bx, by, terrainId: 'survey', deltasCm })
      done(`ground ${bx},${by}`, 'game', height)
    },
  ]

  const end = Date.now() + 3_600_000
  while (Date.now() < end) {
    pick(work)()
    // The pages catch up with the draft at their own pace.
    await pass(random() < 0.3 ? 50 : random() * 6000)
    show()
    if (random() < 0.01) {
      // Whatever was done in it a moment before.
      host.endGame()
      await pass(1100)
      show()
      await openGame()
    }
  }
  for (let rest = 0; rest < 40; rest++) {
    await pass(1000)
    show()
  }

  const game = host.game()
  expect(game.faults).toEqual([])
  expect(game.answers().filter(({ taken, reason }) => !taken || reason)).toEqual([])
  expect(link.state.get().error).toBe(null)
  const held = game.course()
  const teeAt = new Map(
    held.holes.flatMap(({ holeNumber, teeBoxes }) =>
      teeBoxes.map(({ id, label, x, y }) => [
        id?.startsWith('tee-') ? id : `tee-${holeNumber}-${label}`,
        [Math.round(x), Math.round(y)],
      ]),
    ),
  )
  const { sources, layerChanges } = studio.course()
  const trees = treeLookupAfterEdits([], layerChanges)
  const planted = [...expected].filter(([thing]) => thing.startsWith('tree '))
  expect(foldTreeEdits(treeEditsOf(layerChanges)).added.size).toBe(planted.length)
  for (const [thing, { value }] of expected) {
    if (thing === 'look') expect(held.look.teeMarker).toBe(value)
    else if (thing.startsWith('tee-')) expect([thing, teeAt.get(thing)]).toEqual([thing, value])
    else if (thing.startsWith('ground ')) {
      const middle = held.ground.get(thing.slice(7))?.[8 * 16 + 8] ?? 0
      expect(Math.abs(middle - (value as number))).toBeLessThan(1)
    } else if (thing.startsWith('tree ')) {
      const { lon, lat } = lonLatOf(facts, ...(value as [number, number]))
      expect([thing, trees.at(lon, lat)]).toEqual([thing, expect.any(String)])
    } else {
      const unit = sources!.units.find(({ id }) => id === thing)
      const point = (unit?.value as { point: [number, number] } | undefined)?.point
      expect([thing, point?.map(Math.round) ?? null]).toEqual([thing, value])
      const drawn = held.shapes.layers
        .flatMap(({ shapes }) => shapes)
        .some(
          ({ attributes: { cx, cy } }) =>
            value &&
            Math.abs(Number(cx) - (value as number[])[0]!) < 1 &&
            Math.abs(Number(cy) - (value as number[])[1]!) < 1,
        )
      expect([thing, drawn]).toEqual([thing, value !== null])
    }
  }
  expect(expected.size).toBeGreaterThan(50)
  stop()
})

// @vitest-environment happy-dom
import { focusManager } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { CourseDraft } from '../../draft/course-draft'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import { FootprintPlacingPage } from './footprint-placing-page'

const mill = { label: 'Mill Lane, Heathbridge', lat: 49.1234567, lon: 8.9 }

/** A course opened in the studio, at first without a footprint. */
async function openPage({
  status = 200,
  footprint = null as object | null,
  surroundings = null as object | null,
  groups = [] as object[],
  build = null as object | null,
  features = [] as object[],
} = {}) {
  const refuse = { submit: false, after: Promise.resolve() }
  const state = { status, changes: [] as readonly DraftChange[], blocks: [] as (string | null)[] }
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname } = new URL(address, 'http://server.test')
    if (pathname.endsWith('/course')) {
      return Response.json({ footprint, cityCenter: mill }, { status: state.status })
    }
    if (pathname.endsWith('/geocode/search')) return Response.json({ places: [mill] })
    if (pathname.endsWith('/elevation')) return Response.json({ groups })
    if (pathname.endsWith('/terrain-build')) return Response.json({ build })
    if (pathname.endsWith('/view') && surroundings) {
      return Response.json({ points: [], settings: {}, view: null, built: null, surroundings })
    }
    if (pathname.endsWith('/geometry')) return Response.json({ features, hasGeometry: false })
    return Response.json({}, { status: 404 })
  })
  const listeners = new Set<() => void>()
  let draft: CourseDraft = {
    ...newCourseDraft().source.read(),
    slot: () => state.changes,
    setSlot(_name, changes) {
      state.changes = changes
      draft = { ...draft, slot: () => changes }
      for (const listener of listeners) listener()
    },
    async submitNow([change]) {
      await refuse.after
      if (refuse.submit) throw new Error('the server is full')
      const { centerLat: lat, centerLon: lon } = change as { centerLat: number; centerLon: number }
      footprint = { center: { lat, lon }, innerMeters: 1500, outerMeters: 3000 }
      return {} as never
    },
  }
  const source = {
    read: () => draft,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  const block = (reason: string | null) => void state.blocks.push(reason)
  const page = await openAt(
    '/',
    <DraftContext value={source}>
      <FootprintPlacingPage directoryId="links" block={block} />
    </DraftContext>,
    { accounts: [testAccount('a')] },
  )
  const setChanges = (changes: DraftChange[]) => draft.setSlot('terrain', changes)
  return { ...page, state, refuse, setChanges }
}

test('a first footprint is placed at a place that was found, and given to the course', async () => {
  const page = await openPage()
  await page.shows('Tap the map where the course is')
  expect(page.state.blocks.at(-1)).toContain('Tap the map')
  await page.type(page.find('[aria-label="Find a place"]'), 'mill')
  await page.click(page.button('Search'))
  await page.shows(mill.label)
  await page.click(page.button(mill.label))
  expect(page.state.changes).toMatchObject([
    { op: 'canvas', centerLat: 49.123457, innerMeters: 1500, from: { centerLat: null } },
  ])
  expect(page.state.blocks.at(-1)).toBeNull()

  page.refuse.submit = true
  await page.click(page.button('Place its footprint'))
  await page.shows("Couldn't place it: the server is full")
  expect(page.state.changes).toHaveLength(1)
  page.refuse.submit = false
  await page.click(page.button('Place its footprint'))
  await page.shows('Placed. Build its terrain below.')
  await page.shows('Process Terrain')
  expect(page.state.changes).toEqual([])
  await page.close()
})

test('a footprint is fitted to the golf, and stays as it is while it is being placed', async () => {
  const coordinates = [
    [9, 49],
    [9, 49.018],
  ]
  const geometry = { type: 'LineString', coordinates }
  const page = await openPage({ features: [{ geometry, properties: { kind: 'hole', ref: '1' } }] })
  await page.shows('Tap the map where the course is')
  const auto = page.find('[aria-label="Auto footprint"]')
  await page.until(() => !auto.hasAttribute('disabled'), 'the golf')
  await page.click(auto)
  const fitted = [{ centerLat: 49.009, widthMeters: 300, lengthMeters: 2400, outerMeters: 3900 }]
  expect(page.state.changes).toMatchObject(fitted)
  expect(auto.getAttribute('aria-pressed')).toBe('true')
  await page.click(page.find('[aria-label="Longer width"]'))
  expect(page.state.changes).toMatchObject([{ widthMeters: 400 }])
  await page.click(auto)

  let answer = () => {}
  page.refuse.after = new Promise(resolve => {
    answer = resolve
  })
  page.refuse.submit = true
  await page.click(page.button('Place its footprint'))
  await page.shows('Placing…')
  await page.click(page.find('[aria-label="Longer width"]'))
  expect(page.state.changes).toMatchObject(fitted)
  answer()
  await page.shows("Couldn't place it")
  await page.click(page.find('[aria-label="Longer width"]'))
  expect(page.state.changes).toMatchObject([{ widthMeters: 400 }])
  expect(page.text()).not.toContain("Couldn't place it")
  await page.close()
})

test('a server in trouble does not make a course look unplaced', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = await openPage({ status: 503 })
  await page.shows("Couldn't read where this course is")
  expect(document.querySelector('[aria-label="Map"]')).toBeNull()
  page.state.status = 200
  await act(async () => page.button('Try again').click())
  await page.shows('Tap the map where the course is')
  await page.close()
})

test('whatever another player has told of its surveys and terrain, a course has its page', async () => {
  const heights = { minMeters: '--optfile', maxMeters: '/vsicurl/x' }
  const outline = { boundary: { geometry: { coordinates: [[null]] } } }
  const page = await openPage({
    footprint: { center: { lat: 49, lon: 9 }, innerMeters: 1500, outerMeters: 2000 },
    groups: [
      { source: 'import', sourceLabel: 7, items: [null, { bbox: outline, boundingBox: {} }] },
      { source: 'import', sourceLabel: 'Hills', items: 'none' },
    ],
    build: { files: null, minMax: { inner: heights }, hasOverlays: false },
  })
  await page.shows('Reprocess Terrain')
  await page.shows('Hills')
  await page.close()
})

test('a search goes on when the player comes back to the window', async () => {
  const page = await openPage({ status: 404 })
  await page.shows('Tap the map where the course is')
  const search = page.find('[aria-label="Find a place"]')
  await page.type(search, 'mill')
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  await act(async () => {
    focusManager.setFocused(false)
    focusManager.setFocused(true)
  })
  await act(() => new Promise(resolve => setTimeout(resolve, 50)))
  expect(page.find('[aria-label="Find a place"]') === search).toBe(true)
  await page.close()
})

test('a footprint that moves takes the surroundings along that were set by hand', async () => {
  const page = await openPage({
    footprint: { center: { lat: 49, lon: 9 }, innerMeters: 1500, outerMeters: 2000 },
    surroundings: { mode: 'manual', innerMeters: 1500, outerMeters: 2800, horizonMeters: null },
  })
  await page.shows('2.8')
  const enter = async (label: string, text: string) => {
    const field = page.find(`[aria-label="${label}"]`)
    await page.focus(field)
    await page.type(field, text)
    await act(async () => field.blur())
  }
  const moveTo = (lat: string) => enter('Latitude', lat)
  await moveTo('49.01')
  expect(page.state.changes).toMatchObject([
    { op: 'canvas', centerLat: 49.01, outerMeters: 2800, from: { outerMeters: 2800 } },
  ])
  await moveTo('49')
  expect(page.state.changes).toEqual([])

  // A choice that is taken out of the draft later leaves nothing behind either.
  const choice = { op: 'surroundings', mode: 'manual', outerMeters: 4000 } as const
  await act(async () => page.setChanges([choice]))
  await moveTo('49,01')
  const canvas = page.state.changes.filter(({ op }) => op === 'canvas')
  expect(canvas).toMatchObject([{ outerMeters: 4000 }])
  await act(async () => page.setChanges(canvas))
  await moveTo('49')
  expect(page.state.changes).toEqual([])

  await enter('Width in metres', '2,300')
  expect(page.state.changes).toMatchObject([{ widthMeters: 2300, lengthMeters: 1500 }])
  await page.close()
})

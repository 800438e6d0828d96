// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DirectoryHit } from '../../server/types/directory'
import { openAt, testAccount } from '../frame/test-app'
import { CourseSection } from './course-section'

const listing = (id: string, name: string): DirectoryHit => ({
  id,
  name,
  clubId: id,
  clubName: name,
  city: 'Alden',
  state: null,
  country: null,
  lat: null,
  lon: null,
  holeCount: 18,
  parTotal: 72,
  playableHoles: 18,
  physicalHoles: 18,
  favourited: false,
})
const courses = [listing('heath', 'Great Heath'), listing('links', 'Tesk Links')]

const record = {
  id: 'heath',
  title: 'Great Heath',
  holes: [{ number: 1, par: 4, yardages: [{ teeId: 'Red', yardage: 300 }] }],
  teeBoxes: [],
  footprint: { center: { lat: 1, lon: 2 }, innerMeters: 800, outerMeters: 900, terrainBuilt: true },
}

type Answer = (url: URL, body: Record<string, unknown>) => unknown

const answers: Record<string, Answer> = {
  'GET /api/directory/search': url => {
    const words = url.searchParams.get('name')!.toLowerCase()
    const isHead = url.searchParams.has('favouritesOnly')
    const items = isHead ? [] : courses.filter(({ name }) => name.toLowerCase().includes(words))
    return { items, total: items.length }
  },
  'GET /api/directory/heath/course': () => record,
  'GET /api/directory/heath/geometry': () => ({ features: [], hasGeometry: false }),
  'GET /api/directory/heath/elevation': () => ({ plan: null, groups: [] }),
  'GET /api/directory/heath/ground-tiles': () => ({ tiles: [], ground: null }),
  'GET /api/directory/heath/water-edges': () => ({ synced: true }),
  'GET /api/map-layers/courses/heath/trees/store': () => ({ stored: true }),
  'GET /api/directory/heath/runtime-package': () => ({ ready: true }),
}

async function openSection(more: Record<string, Answer> = {}, launches = true, role = 'player') {
  const asked: string[] = []
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const url = new URL(address, 'http://server.test')
    const route = `${init.method ?? 'GET'} ${url.pathname}`
    asked.push(route)
    const answer = { ...answers, ...more }[route]
    if (!answer) return Response.json({}, { status: 404 })
    const reply = await answer(url, init.body ? JSON.parse(String(init.body)) : {})
    return reply instanceof Response ? reply : Response.json(reply ?? {})
  })
  const onLaunch = vi.fn(async () => launches)
  const app = await openAt(
    '/app/play',
    <CourseSection onLaunch={onLaunch} launchBlocked={null} />,
    {
      accounts: [testAccount('a', role)],
      platform: 'linux',
      answers: {
        getTerrainEnvStatus: () => ({ provisioned: true, envDir: '' }),
        fetchBytes: () => new Uint8Array(),
        stageRuntimeCourse: () => ({ ok: true, zipPath: '/saved/import.zip', target: 'installed' }),
        openPath: () => new Promise(() => {}),
        runTerrain: () => new Promise(() => {}),
        cancelTerrain: () => undefined,
      },
    },
  )
  await app.shows('Great Heath')
  return {
    ...app,
    asked,
    onLaunch,
    search: (text: string) => app.type(app.find('[type=search]'), text),
  }
}

const quietly = () => vi.spyOn(console, 'error').mockImplementation(() => {})
afterEach(() => vi.restoreAllMocks())

const star = () => document.querySelector('[aria-label="Add to favourites"]')!
const starred = () => document.querySelectorAll('[aria-label="Remove from favourites"]').length

test('a star turns at once, and back when the server is away', async () => {
  quietly()
  let refuse = () => {}
  let isAway = false
  const away = () => Response.json({}, { status: 502 })
  const refusal = new Promise<Response>(resolve => {
    refuse = () => {
      isAway = true
      resolve(away())
    }
  })
  const section = await openSection({
    'PUT /api/directory/heath/favourite': () => refusal,
    'GET /api/directory/search': url =>
      isAway ? away() : answers['GET /api/directory/search']!(url, {}),
  })
  await section.until(() => star() !== null, 'the rows from before')
  await section.click(star())
  // In the results, and in the favourites above them.
  await section.until(() => starred() === 2, 'the stars to turn')
  await act(async () => refuse())
  await section.until(() => starred() === 0, 'the star to turn back')
})

test('a star stays turned when a search that was asked before answers late', async () => {
  let isStarred = false
  let answerLate = () => {}
  const late = new Promise<void>(resolve => {
    answerLate = resolve
  })
  const section = await openSection({
    'GET /api/directory/search': async url => {
      const items = [{ ...courses[0]!, favourited: isStarred }]
      const isFirst = url.searchParams.get('name') === 'heath' && !isStarred
      if (isFirst) await late
      return { items: url.searchParams.has('favouritesOnly') ? [] : items, total: 1 }
    },
    'PUT /api/directory/heath/favourite': () => {
      isStarred = true
    },
  })
  await section.search('heath')
  await section.until(() => section.asked.filter(one => one.endsWith('/search')).length > 2, 'it')
  await section.until(() => star() !== null, 'the rows from before')
  await section.click(star())
  await section.until(() => isStarred, 'the star to be kept')
  await act(async () => answerLate())
  await section.until(() => !document.querySelector('[aria-busy]'), 'the rows')
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(starred()).toBe(1)
})

test('a star is as the server keeps it when a search answers while that is still being done', async () => {
  let isStarred = false
  let keepStar = () => {}
  const kept = new Promise<void>(resolve => {
    keepStar = resolve
  })
  let answerSearch = () => {}
  const mayAnswer = new Promise<void>(resolve => {
    answerSearch = resolve
  })
  const section = await openSection({
    'GET /api/directory/search': async url => {
      const items = [{ ...courses[0]!, favourited: isStarred }]
      if (url.searchParams.get('name') === 'heath') await mayAnswer
      return { items: url.searchParams.has('favouritesOnly') ? [] : items, total: 1 }
    },
    'PUT /api/directory/heath/favourite': async () => {
      await kept
      isStarred = true
    },
  })
  await section.search('heath')
  await section.until(() => section.asked.filter(one => one.endsWith('/search')).length > 2, 'it')
  await section.until(() => star() !== null, 'the rows from before')
  await section.click(star())
  answerSearch()
  await section.until(() => starred() === 0, 'the earlier answer')
  keepStar()
  await section.until(() => starred() === 1, 'the star')
})

test('instead of a page that has gone meanwhile the last one shows', async () => {
  let total = 60
  const pages: string[] = []
  const section = await openSection({
    'GET /api/directory/search': url => {
      if (url.searchParams.has('favouritesOnly')) return { items: [], total: 0 }
      const offset = url.searchParams.get('offset')!
      pages.push(offset)
      return { items: Number(offset) < total ? courses : [], total }
    },
  })
  await section.click(section.button('Next'))
  await section.shows('2 / 3')
  total = 10
  await section.click(section.button('Next'))
  await section.shows('1 / 1')
  expect(section.text()).toContain('Great Heath')
  expect(pages).toEqual(['0', '20', '40', '0'])
})

test('from a page of the directory that fails the player turns back', async () => {
  quietly()
  const section = await openSection({
    'GET /api/directory/search': url =>
      Number(url.searchParams.get('offset')) > 0
        ? Response.json({ error: { message: 'Page lost' } }, { status: 400 })
        : { items: courses, total: 60 },
  })
  await section.shows('1 / 3')
  await section.click(section.button('Next'))
  await section.shows('Page lost')
  await section.shows('2 / 3')
  await section.click(section.button('Previous'))
  await section.shows('1 / 3')
  expect(section.text()).toContain('Great Heath')
})

test('ticks stay through a new search, and merge what was ticked first into letters', async () => {
  const merged: unknown[] = []
  const preview = courses.map(({ id, name }) => ({
    courseId: id,
    name: 'Same name',
    clubName: name,
    holes: 18,
    par: 72,
    tees: 4,
    designer: null,
    played: 0,
  }))
  const defaults = { survivorId: 'links', nameFrom: 'links', cardFrom: 'links' }
  const section = await openSection({
    'GET /api/directory/merges/preview': () => ({ listings: preview, defaults }),
    'POST /api/directory/merges': (_url, body) => {
      merged.push(body)
      const survivor = { name: 'Tesk Links' }
      return { merged: [{ name: 'Great Heath' }], survivor, name: 'Tesk Links', refused: [] }
    },
  })
  const tick = (name: string) => section.click(section.find(`input[aria-label="${name}"]`))
  await section.click(section.button('Merge duplicates'))
  await section.search('tesk')
  await section.until(() => !section.text().includes('Great Heath'), 'the search')
  await tick('Tesk Links')
  await section.search('great')
  await section.shows('Great Heath')
  await tick('Great Heath')
  await section.shows('Listing that stays')
  expect(section.text()).toContain('2 listings ticked as one course')
  // Both are called the same, so there is no name to choose.
  expect(document.querySelectorAll('legend')).toHaveLength(1)
  await section.click(section.button('Merge into one course'))
  await section.shows('Merged Great Heath into Tesk Links.')
  expect(merged).toEqual([{ courseIds: ['links', 'heath'], ...defaults }])
})

test('a merge whose answer was lost is told as done', async () => {
  quietly()
  const picks = { survivorId: 'links', nameFrom: 'links', cardFrom: 'links' }
  let isMerged = false
  const section = await openSection({
    'GET /api/directory/merges/preview': () =>
      isMerged ? Response.json({}, { status: 404 }) : { listings: [], defaults: picks },
    'POST /api/directory/merges': () => {
      isMerged = true
      return Response.json({}, { status: 502 })
    },
  })
  await section.click(section.button('Merge duplicates'))
  for (const name of ['Tesk Links', 'Great Heath']) {
    await section.click(section.find(`input[aria-label="${name}"]`))
  }
  await section.until(() => !section.button('Merge into one course').disabled, 'the choices')
  await section.click(section.button('Merge into one course'))
  await section.shows('Merged Great Heath into Tesk Links.')
})

async function openCourse(
  section: Awaited<ReturnType<typeof openSection>>,
  verdict = 'Ready to play',
) {
  const row = [...document.querySelectorAll('button')].find(one =>
    one.textContent?.startsWith('Great Heath'),
  )
  await section.click(row!)
  await section.shows(verdict)
}

test.each([
  { launches: true, told: true },
  { launches: false, told: false },
])('a picked course is played: $launches', async ({ launches, told }) => {
  quietly()
  const section = await openSection({}, launches)
  await openCourse(section)
  await section.click(section.button('Play'))
  await section.shows('Play again')
  expect(section.onLaunch).toHaveBeenCalledWith({ directoryCourseId: 'heath' })
  expect(section.text().includes('The game opens on this course')).toBe(told)
})

test("a player's version is ready to play, whatever its course lacks", async () => {
  const version = { id: 'night', courseId: 'heath', isPlayable: true }
  const items = [{ ...courses[0], userBuilt: true, versions: [version] }]
  const section = await openSection({
    'GET /api/directory/search': () => ({ items, total: 1 }),
    'GET /api/directory/heath/course': () => ({ ...record, buildable: { ok: false } }),
    'GET /api/directory/heath/user-courses': () => ({ items: [version] }),
  })
  await openCourse(section)
  await section.click(section.button('Play'))
  expect(section.onLaunch).toHaveBeenCalledWith({ courseId: 'night' })
})

test('a cancelled build starts no game, and Escape leaves a running one alone', async () => {
  quietly()
  let finish = () => {}
  const edges = new Promise(resolve => {
    finish = () => resolve({ synced: true })
  })
  const section = await openSection({ 'GET /api/directory/heath/water-edges': () => edges })
  await openCourse(section)
  await section.click(section.button('Play'))
  await section.shows('Getting the course ready')
  // The second half of a double click on "Play".
  const second = new MouseEvent('click', { bubbles: true, detail: 2 })
  await act(async () => section.button('Cancel').dispatchEvent(second))
  await section.press('Escape')
  await section.click(section.button('Cancel'))
  await section.shows('Cancelled')
  await act(async () => finish())
  expect(section.onLaunch).not.toHaveBeenCalled()
  expect(section.button('Try again').disabled).toBe(false)
  await section.press('Escape')
  await section.until(() => !document.querySelector('[role=dialog]'), 'the course to close')
})

test('a cancel that has to wait for terrain tiles says so, and the course can be closed', async () => {
  const footprint = { ...record.footprint, terrainBuilt: false }
  const section = await openSection({
    'GET /api/directory/heath/course': () => ({ ...record, footprint }),
    'GET /api/directory/heath/elevation': () => ({ groups: [{ items: [{ name: 'a.las' }] }] }),
    'GET /api/directory/heath/terrain-build': () => ({ build: null }),
  })
  await openCourse(section, 'terrain')
  await section.click(section.button('Play'))
  await section.shows('Downloading and processing elevation data')
  await section.click(section.button('Cancel'))
  expect(section.button('Cancelling…').disabled).toBe(true)
  await section.press('Escape')
  await section.until(() => !document.querySelector('[role=dialog]'), 'the course to close')
})

test('an administrator plays on while the folder of a zip stays open', async () => {
  const runtimePackage = () => ({ ready: true, downloadUrl: 'https://package' })
  const answers = { 'GET /api/directory/heath/runtime-package': runtimePackage }
  const section = await openSection(answers, true, 'admin')
  await openCourse(section)
  await section.click(section.button('Zip'))
  await section.until(
    () => section.fake.calls.some(({ name }) => name === 'openPath'),
    'the folder',
  )
  await section.click(section.button('Play'))
  await section.shows('Play again')
})

test('what could not be looked up is there once the server is back', async () => {
  quietly()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  let isAway = true
  const whenBack = (reply: object) => () => (isAway ? new Response('', { status: 502 }) : reply)
  const section = await openSection({
    'GET /api/directory/heath/course': whenBack(record),
    'GET /api/directory/heath/elevation': whenBack({ plan: null, groups: [] }),
  })
  await openCourse(section, "This course couldn't be looked up.")
  isAway = false
  await act(async () => void vi.advanceTimersByTime(20_000))
  await section.shows('Ready to play')
})

test('a star that was taken back in the list is off on the opened course, too', async () => {
  let isStarred = false
  let reads = 0
  const section = await openSection({
    'PUT /api/directory/heath/favourite': () => void (isStarred = true),
    'DELETE /api/directory/heath/favourite': () => void (isStarred = false),
    'GET /api/directory/search': () => ({
      items: [{ ...courses[0], favourited: isStarred }],
      total: 1,
    }),
    // Opened again, the course shows what was read of it before.
    'GET /api/directory/heath/course': () => (reads++ === 0 ? record : new Promise(() => {})),
  })
  await openCourse(section)
  const inDialog = (label: string) => section.find(`[role=dialog] [aria-label="${label}"]`)
  await section.click(inDialog('Add to favourites'))
  await section.press('Escape')
  await section.until(() => !document.querySelector('[role=dialog]'), 'the course to close')
  await section.until(() => starred() > 0, 'the star in the list')
  await section.click(document.querySelector('[aria-label="Remove from favourites"]')!)
  await openCourse(section)
  expect(inDialog('Add to favourites')).toBeTruthy()
})

// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../bridge/fake-bridge'
import type { TerrainJobPayload } from '../../../bridge/types/terrain'
import { elevationDatasetKey } from '../../../course/catalogs/elevation-dataset-key'
import type { Footprint } from '../../../server/types/directory'
import { expiredLogin, loginExpiredText } from '../../frame/password-needed'
import { getSession, saveSession } from '../../frame/session'
import type { JobProgress } from '../../kit/job-progress'
import { buildTerrainOrUseCache, type TerrainJob } from './build-terrain'
import { lidarSearchNear, searchCrs } from './elevation-search'
import { cleanSurveyName, describeElevationSource } from './elevation-source-text'
import {
  type GenerationOptions,
  type GenerationProgress,
  generateCourseForPlay,
} from './generate-course'
import { datasetOutline, importElevationFiles } from './import-elevation-files'
import { terrainStepPlan } from './terrain-step-plan'
import { TerrainStepTracker } from './terrain-step-tracker'

const auth = { apiBaseUrl: '', accessToken: 't' }
type Answer = unknown | ((url: URL, body: unknown) => unknown)

/** The server, by method and path; a `Response` is sent as it is. */
function serve(answers: Record<string, Answer>) {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    const url = new URL(address, 'http://server.test')
    const route = `${method} ${url.pathname}`
    asked.push(route)
    const answer = answers[route]
    if (answer === undefined) return Response.json({}, { status: 404 })
    const reply =
      typeof answer === 'function' ? await answer(url, body && JSON.parse(String(body))) : answer
    return reply instanceof Response ? reply : Response.json(reply)
  })
  return asked
}

function host(answers: FakeAnswers) {
  const fake = createFakeBridge({ getTerrainEnvStatus: () => tools(true), ...answers })
  vi.stubGlobal('qz', fake.bridge)
  return fake
}
const tools = (provisioned: boolean) => ({ provisioned, envDir: '/env' })

beforeEach(() => {
  expiredLogin.set(null)
  vi.stubGlobal('qz', undefined)
  vi.spyOn(console, 'warn')
    .mockReset()
    .mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  saveSession({
    user: { id: 'a', email: '', displayName: '', role: '' },
    tokens: { accessToken: 't' },
  })
})

test('a survey is told in one line', () => {
  const survey = {
    source: 'USGS 3DEP',
    group: 'NV_Reno_2019_utm11',
    resolution: '1 m',
    overlapPercent: 99.6,
    year: 2019,
    cached: true,
    items: [],
  }
  expect(describeElevationSource(survey)).toBe(
    'LiDAR — USGS 3DEP · NV Reno 2019 · 1 m · 100% cover · 2019 · terrain ready',
  )
  const named = { ...survey, tier: 'lidar', source: 'NV Reno 2019 lidar', cached: false }
  expect(describeElevationSource(named)).toBe(
    'LiDAR — NV Reno 2019 lidar · 1 m · 100% cover · 2019',
  )
  expect(describeElevationSource({ tier: 'global', unprocessable: true, items: [] })).toBe(
    'Global 30 m — unknown source · files lack a CRS — will fail',
  )
  expect(cleanSurveyName('USGS_LPC_WA_KingCounty2021_utm10n_LAZ')).toBe(
    'USGS LPC WA King County 2021',
  )
})

test('imported files become datasets with their outline', async () => {
  let edition = '2019'
  const file = { fileId: '1', filePath: '/f', crs: null, boundary: null }
  const wgs84Bounds = { minX: 1, minY: 2, maxX: 3, maxY: 4 }
  const names = ['survey.GeoTIFF', 'cloud.LAZ', 'points.las']
  host({
    importTerrainSources: () => ({
      canceled: false,
      files: names.map(fileName => ({ ...file, fileName, edition, wgs84Bounds })),
    }),
  })
  const items = await importElevationFiles('course')
  expect(items.map(item => item.format)).toEqual(['GeoTIFF', 'LAZ', 'LAS'])
  expect(datasetOutline(items[0]!)).toEqual([
    [1, 4],
    [3, 4],
    [3, 2],
    [1, 2],
    [1, 4],
  ])
  expect(datasetOutline({})).toBeNull()

  // Terrain is found again for the same files, and never for a newer survey with their names.
  const keyOfImport = async () => elevationDatasetKey(await importElevationFiles('course'))
  const key = await keyOfImport()
  expect(await keyOfImport()).toBe(key)
  edition = '2024'
  expect(await keyOfImport()).not.toBe(key)
})

const square = [[0, 0]] as [number, number][]
const coordinates = { inner: square, outer: square, center: square[0]! }
const payload = (more: TerrainJobPayload): TerrainJobPayload => ({
  distance: 1,
  outerDistance: 2,
  coordinates,
  ...more,
})
const stepIds = (job: TerrainJobPayload) => terrainStepPlan(job).map(({ id }) => id)

test('a job plans only the steps it will take', () => {
  const terrain = { tasksEnabled: { terrain: true } }
  expect(stepIds(payload(terrain))).toHaveLength(13)
  const withoutOuter = stepIds(payload({ ...terrain, outerDistance: 1 }))
  expect(withoutOuter).toHaveLength(11)
  expect(withoutOuter).not.toContain('tile-cut-outer')
  const overlays = { google: true, bing: true, outer: false }
  expect(stepIds(payload({ tasksEnabled: { terrain: false, overlays } }))).toEqual([
    'validate',
    'metadata',
    'crs',
    'satellite-inner',
    'upload',
    'record',
  ])
})

test('progress completes what came before, and never runs backward', () => {
  const plan = terrainStepPlan(payload({ tasksEnabled: { terrain: true } }))
  let job: JobProgress = {}
  const tracker = new TerrainStepTracker(plan, {}, next => (job = next))
  const statuses = () => job.steps!.map(({ id, status }) => `${id} ${status}`)
  const compute = (stepId: string, stepPercent?: number, overallPercent?: number) =>
    tracker.handleEvent({
      phase: 'compute',
      stepId,
      stepLabel: stepId,
      stepPercent,
      overallPercent,
    })

  compute('validate', 10)
  compute('download', 50, 100)
  expect(statuses().slice(1, 6)).toEqual([
    'validate completed',
    'metadata completed',
    'crs completed',
    'download running',
    'stream-raster pending',
  ])
  expect(job.overallPercent).toBe(92)

  // One that was not planned comes in between, and what runs goes on.
  compute('merge-raster', 20, 30)
  expect(job.steps!.slice(4, 6).map(({ id, status }) => [id, status])).toEqual([
    ['download', 'running'],
    ['merge-x5', 'running'],
  ])
  expect(job).toMatchObject({ overallPercent: 92, currentStepId: 'merge-x5' })

  tracker.handleEvent({ phase: 'uploading', filesDone: 3, filesTotal: 4 })
  expect(job.overallPercent).toBeCloseTo(96.5)
  expect(job.steps!.find(({ id }) => id === '__upload-x6')?.detail).toBe('3 of 4 files')
  tracker.finishAll()
  expect(job.overallPercent).toBe(100)
  expect(job.steps!.every(({ status }) => status === 'completed')).toBe(true)
})

const footprint: Footprint = { center: { lat: 50, lon: 8 }, innerMeters: 1000, outerMeters: 2500 }
const job: TerrainJob = {
  directoryId: 'c1',
  title: 'Heath',
  plan: footprint,
  items: [{ title: 'a' }],
  datasetKey: 'key',
}
const buildRoute = 'GET /api/directory/c1/terrain-build'
const stored = { build: { sourceLabel: 'Survey' } }

test('cached terrain needs no tools; building makes sure of them first', async () => {
  serve({ [buildRoute]: stored })
  const { calls } = host({})
  expect(await buildTerrainOrUseCache(job, auth, { report() {} })).toMatchObject({
    fromCache: true,
  })
  expect(calls).toEqual([])

  let isBuilt = false
  serve({ [buildRoute]: () => (isBuilt ? stored : { build: null }) })
  const said: unknown[] = []
  const fake = host({
    getTerrainEnvStatus: () => ({ ...tools(false), missing: ['gdal', 'pdal'] }),
    provisionTerrainEnv: () => ({ ok: true }),
    runTerrain: () => {
      isBuilt = true
      return { ok: true, cancelled: false }
    },
  })
  const answer = await buildTerrainOrUseCache(job, auth, { report: line => said.push(line) })
  expect(answer.fromCache).toBe(false)
  expect(said).toEqual([
    'Repairing the terrain tools: gdal and pdal are missing, so they are downloaded again',
    'Downloading and processing elevation data',
  ])
  const [, sent] = fake.calls.find(({ name }) => name === 'runTerrain')!.args as [
    unknown,
    TerrainJobPayload,
  ]
  expect(sent).toMatchObject({ distance: 1, outerDistance: 2.5, dataSource: { items: job.items } })
})

test('a running build is joined where its ground and survey are the same', async () => {
  let running: TerrainJobPayload = {}
  const busy = 'A terrain job is already running'
  serve({ [buildRoute]: { build: null } })
  const fake = host({
    runTerrain(_, payload) {
      running = payload
      throw new Error(busy)
    },
    listHostJobs: () => [
      { id: 1, kind: 'terrain', courseId: 'c1', payload: running, hasEnded: false, news: [] },
    ],
    joinHostJob() {
      serve({ [buildRoute]: stored })
      return { ok: true, cancelled: false }
    },
  })
  const build = () => buildTerrainOrUseCache(job, auth, { report() {} })
  await expect(build()).rejects.toThrow(busy)
  const same = running
  const { contribute } = same
  for (const other of [
    { contribute: { ...contribute!, datasetKey: 'other' } },
    { contribute: { ...contribute!, plan: { ...contribute!.plan!, innerMeters: 500 } } },
    { tasksEnabled: { terrain: false } },
  ]) {
    running = { ...same, ...other }
    await expect(build()).rejects.toThrow(busy)
  }
  running = same
  expect(await build()).toMatchObject({ fromCache: false })
  expect(fake.calls.at(-1)?.name).toBe('joinHostJob')
})

test('cancelling stops the host, and does not wait for an installation', async () => {
  serve({ [buildRoute]: { build: null } })
  const cancel = new AbortController()
  let finish = (_: { ok: boolean; cancelled: boolean }) => {}
  const fake = host({
    runTerrain: () => {
      setTimeout(() => cancel.abort())
      return new Promise(resolve => (finish = resolve))
    },
    cancelTerrain: () => finish({ ok: false, cancelled: true }),
  })
  const { signal } = cancel
  await expect(buildTerrainOrUseCache(job, auth, { report() {}, signal })).rejects.toThrow(
    'Terrain cancelled',
  )
  fake.answers.getTerrainEnvStatus = () => new Promise(() => {})
  await expect(buildTerrainOrUseCache(job, auth, { report() {}, signal })).rejects.toThrow(
    'Cancelled',
  )
})

const course = {
  id: 'c1',
  title: 'Heath',
  holes: [{ yardages: [{ yardage: 300 }] }],
  teeBoxes: [{}, {}],
  footprint: { ...footprint, terrainBuilt: true },
}
const measured = {
  'GET /api/directory/c1/ground-tiles': { tiles: [], ground: 'desert' },
  'GET /api/directory/c1/water-edges': { synced: true },
  'GET /api/map-layers/courses/c1/trees/store': { stored: true },
  'GET /api/directory/c1/runtime-package': { ready: true, downloadUrl: 'zip' },
}

async function generate(
  footprintState: Partial<Footprint>,
  more: Partial<GenerationOptions> = {},
  otherAnswers: Record<string, Answer> = {},
) {
  const lines: string[] = []
  const onProgress = ({ step, status, message = '' }: GenerationProgress) =>
    lines.push(`${step} ${status} ${message}`.trim())
  const answers = { 'GET /api/directory/c1/course': { ...course, footprint: footprintState } }
  const asked = serve({ ...measured, [buildRoute]: { build: null }, ...answers, ...otherAnswers })
  const result = await generateCourseForPlay({
    place: { directoryId: 'c1' },
    onProgress,
    ...more,
  }).catch(error => error as Error)
  return { lines, asked, result }
}

test('a finished course is ready at once', async () => {
  host({})
  const { lines, result, asked } = await generate(course.footprint)
  expect(result).toEqual({ courseId: 'c1', backCourseId: null })
  expect(lines).toEqual([
    'course running',
    'course done Heath: 1 holes, 2 tees',
    'terrain done From the terrain cache',
    'terrain done Desert course',
  ])
  expect(asked.at(-1)).toBe('GET /api/directory/c1/runtime-package')
})

test('a login that expires while the course is made ready is asked for before the game starts', async () => {
  host({})
  const isGood = () => getSession()?.tokens.accessToken === 'new'
  serve({
    ...measured,
    'GET /api/directory/c1/course': course,
    'GET /api/directory/c1/ground-tiles': () =>
      isGood() ? { tiles: [] } : Response.json({}, { status: 401 }),
  })
  const play = () => generateCourseForPlay({ place: { directoryId: 'c1' }, onProgress() {} })
  const session = getSession()!

  const refused = expect(play()).rejects.toThrow(loginExpiredText)
  await vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  expiredLogin.set('put off')
  await refused
  expect(expiredLogin.get()).toBe('put off')

  saveSession(session)
  expiredLogin.set(null)
  const made = play()
  await vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  saveSession({ ...session, tokens: { accessToken: 'new' } })
  expiredLogin.set(null)
  expect(await made).toMatchObject({ courseId: 'c1' })
})

const elevation = { items: [{ title: 'a' }] }
const older = { ...footprint, terrainPlayable: true }

test.each([
  [
    'an older survey plays when there is no better one',
    older,
    {},
    true,
    'From the terrain cache (an older survey)',
  ],
  [
    'an older survey plays when the better one fails',
    older,
    { elevation },
    true,
    'From the terrain cache (an older survey — the newer one failed to build)',
  ],
  [
    'without a survey',
    footprint,
    {},
    true,
    'No elevation data covers this course, so its terrain cannot be built.',
  ],
  [
    'without the desktop app',
    footprint,
    { elevation },
    false,
    "This course's terrain has not been built yet, and terrain can only be built by the Tesk Golf Launcher. Once it has been, the course plays here.",
  ],
  ['when the build fails', footprint, { elevation }, true, 'Out of disk space'],
])('%s', async (_, footprintState, more, isDesktop, said) => {
  if (isDesktop)
    host({ runTerrain: () => ({ ok: false, cancelled: false, error: 'Out of disk space' }) })
  const { lines } = await generate(footprintState, more)
  expect(lines.some(line => line.endsWith(said))).toBe(true)
})

test.each(['GET /api/directory/c1/course', buildRoute])(
  'a cancel need not wait for a server that never answers %s',
  async silent => {
    host({})
    const routes = { 'GET /api/directory/c1/course': { ...course, footprint } }
    const asked = serve({ ...routes, [silent]: () => new Promise(() => {}) })
    const cancel = new AbortController()
    const { signal } = cancel
    const place = { directoryId: 'c1' }
    const made = generateCourseForPlay({ place, elevation, signal, onProgress() {} })
    await vi.waitFor(() => expect(asked).toContain(silent))
    cancel.abort()
    await expect(made).rejects.toThrow('Cancelled')
  },
)

test('trees are read again when the course has moved, but only once', async () => {
  const box = { minLon: 0, minLat: 0, maxLon: 1, maxLat: 1 }
  const fake = host({
    runCrownExtract: () => ({ box, covered: true, readMs: 1, ms: 2, crownsBase64: '' }),
  })
  const moved = { error: { code: 'trees_footprint_moved', message: 'moved' } }
  const answers = {
    'GET /api/map-layers/courses/c1/trees/store': { stored: false, extractBox: box, window: 1 },
    'POST /api/map-layers/courses/c1/trees/store': () => Response.json(moved, { status: 409 }),
  }
  const { result } = await generate(course.footprint, {}, answers)
  expect(result).toMatchObject({ courseId: 'c1' })
  expect(fake.calls.filter(({ name }) => name === 'runCrownExtract')).toHaveLength(2)
  expect(console.warn).toHaveBeenCalledOnce()
})

test('a package that the server cannot build fails its step', async () => {
  host({})
  const answers = { 'GET /api/directory/c1/runtime-package': { reason: 'no_tees' } }
  const { result, lines } = await generate(course.footprint, { zipOnly: true }, answers)
  expect((result as Error).message).toBe("The server can't build this course's package: no_tees")
  expect(lines.at(-1)).toBe(`package failed ${(result as Error).message}`)
})

test('surveys are searched in a square around a place', async () => {
  let polygon = ''
  serve({
    'GET /api/terrain/lidar/search': (url: URL) => {
      polygon = url.searchParams.get('polygon')!
      return [elevation]
    },
    'GET /api/terrain/crs/search': () => new Response('', { status: 503 }),
  })
  expect(await lidarSearchNear(89, 0)).toEqual({ groups: [elevation] })
  // So near the pole a degree counts as a tenth of its length at the equator.
  expect(Number(polygon.split(' ')[0])).toBeCloseTo(-1000 / 11132)
  await expect(searchCrs('utm')).rejects.toThrow('CRS search failed: 503')
})

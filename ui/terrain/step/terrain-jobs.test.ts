// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../bridge/fake-bridge'
import { loginRefusedCode } from '../../../bridge/server-unreachable'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { ElevationSourceGroup, TerrainBuildRecord } from '../../../server/types/directory'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { directoryQueryKeys } from '../../courses/course-queries'
import { expiredLogin } from '../../frame/password-needed'
import { getSession, saveSession } from '../../frame/session'
import { viewshedProgress } from '../surroundings/viewshed-job'
import { elevationQuery } from '../terrain-queries'
import { type ProcessTerrainInput, picturesFetched, TerrainJobs } from './terrain-jobs'

const id = 'links'
const plan = { center: { lat: 49, lon: 9 }, innerMeters: 1000, outerMeters: 3000 }
const group: ElevationSourceGroup = {
  datasetKey: 'own',
  source: 'import',
  items: [{ name: 'a.las', crs: null, error: 'no CRS' }],
}
const view: FootprintViewState = {
  points: [[9, 49]],
  settings: {},
  playKey: 'play',
  surroundings: { mode: 'auto', innerMeters: 1000, outerMeters: 3000, horizonMeters: null },
  view: null,
  built: null,
}
const build: TerrainBuildRecord = {
  sourceLabel: '',
  files: {},
  minMax: null,
  outputCrs: null,
  datasetKey: 'own',
}
const ring = { ring: [], areaKm2: 0, maxM: 0 }

/** The server's answers by path, and everything that happened in order. */
function start(answers: Record<string, unknown> = {}, host: FakeAnswers = {}) {
  const events: string[] = []
  const posted: Record<string, unknown> = {}
  const replies: Record<string, unknown> = {
    [`/api/terrain/courses/${id}/view`]: view,
    [`/api/directory/${id}/terrain-build`]: { build: null },
    ...answers,
  }
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    const { pathname } = new URL(address, 'http://server.test')
    if (method === 'POST') {
      events.push(`post ${pathname.split('/').at(-1)}`)
      posted[pathname] = body && JSON.parse(String(body))
    }
    const reply = replies[pathname]
    if (reply === undefined) return Response.json({}, { status: 404 })
    const value = typeof reply === 'function' ? reply() : reply
    return value instanceof Response ? value : Response.json(value)
  })
  const fake = createFakeBridge({
    getTerrainEnvStatus: () => ({ provisioned: true, envDir: '' }),
    runViewshed: () => {
      events.push('measure')
      return { observers: 1, settings: {} as never, detail: ring, horizon: ring }
    },
    cancelViewshed: () => true,
    cancelTerrain: () => undefined,
    ...host,
  })
  vi.stubGlobal('qz', fake.bridge)
  const jobs = new TerrainJobs(id, new QueryClient())
  const draft = {
    submitNow: async (_changes: readonly DraftChange[], note: string) => {
      events.push(note)
      return {} as never
    },
    takeBack: () => void events.push('take back'),
  }
  const input: ProcessTerrainInput = {
    title: 'Links',
    plan,
    group,
    crs: null,
    build: null,
    view,
    surroundings: undefined,
    draft,
  }
  return { jobs, events, posted, replies, input }
}

const signIn = (accessToken: string) => {
  saveSession({ user: { id: 'a', email: '', displayName: '', role: '' }, tokens: { accessToken } })
  expiredLogin.set(null)
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  signIn('t')
})

test('terrain is built after the surroundings were submitted and measured', async () => {
  const { jobs, events, input, replies } = start(
    {},
    {
      runTerrain: (_auth, { dataSource, chosenCrs }) => {
        events.push(`build ${dataSource?.items[0]?.name} in ${chosenCrs?.name}`)
        replies[`/api/directory/${id}/terrain-build`] = { build }
        return { ok: true, cancelled: false }
      },
    },
  )
  const shownWhenPlaying = [['directory-course', id], directoryQueryKeys.favourites]
  for (const key of shownWhenPlaying) jobs.cache.setQueryData(key, {})
  const crs = { source: 'user', name: 'UTM 32N', id: { authority: 'EPSG', code: 32632 } }
  await jobs.process({ ...input, crs, surroundings: { op: 'surroundings', mode: 'auto' } })
  expect(jobs.runner.work.get()).toMatchObject({
    kind: 'done',
    message: expect.stringContaining('Terrain built'),
  })
  for (const key of shownWhenPlaying) {
    expect(jobs.cache.getQueryState(key)).toMatchObject({ isInvalidated: true })
  }
  expect(events).toEqual([
    'Surroundings: Automatic, as far as can be seen from the course',
    'take back',
    'measure',
    'post view',
    'build a.las in UTM 32N',
  ])
  // The second time it is there.
  await jobs.process(input)
  expect(jobs.runner.work.get()).toMatchObject({
    message: 'That dataset was already built for this canvas.',
  })
  // By now, the course lies on another survey.
  events.length = 0
  await jobs.process({ ...input, build: { ...build, datasetKey: 'other' } })
  expect(events).toEqual(['measure', 'post view', 'build a.las in undefined'])
})

test('a build whose login expires is begun again with the new one, without the steps before it', async () => {
  const { jobs, events, input, replies } = start(
    {},
    {
      runTerrain: ({ accessToken }) => {
        events.push(`build with ${accessToken}`)
        const refused = { ok: false, cancelled: false, error: '{}', code: loginRefusedCode }
        if (accessToken !== 'new') return refused
        replies[`/api/directory/${id}/terrain-build`] = { build }
        return { ok: true, cancelled: false }
      },
    },
  )
  const building = () =>
    jobs.process({ ...input, surroundings: { op: 'surroundings', mode: 'auto' } })
  const asked = () => vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  const putOff = building()
  await asked()
  expiredLogin.set('put off')
  await putOff
  const error = 'Your session expired. Please log in again.'
  expect(jobs.runner.work.get()).toMatchObject({ kind: 'failed', error })

  signIn('t')
  events.length = 0
  const built = building()
  await asked()
  signIn('new')
  await built
  expect(jobs.runner.work.get()).toMatchObject({ kind: 'done' })
  expect(events).toEqual([
    'Surroundings: Automatic, as far as can be seen from the course',
    'take back',
    'measure',
    'post view',
    'build with t',
    'build with new',
  ])
})

test('a measurement whose login expires before its end is stored with the new one, not made anew', async () => {
  const { jobs, events, replies } = start()
  const path = `/api/terrain/courses/${id}/view`
  replies[path] = () =>
    events.includes('measure') && getSession()?.tokens.accessToken !== 'new'
      ? new Response('{}', { status: 401 })
      : view
  const measured = jobs.runViewMeasure()
  await vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  signIn('new')
  expect(await measured).toEqual(view)
  expect(events).toEqual(['measure', 'post view', 'post view'])
})

test('Cancel stops whatever the build is at, and nothing after it begins', async () => {
  for (const stopAt of ['measure', 'build']) {
    let stop = () => {}
    const stopped = new Promise<void>(resolve => {
      stop = resolve
    })
    const { jobs, events, input } = start(
      {},
      {
        runViewshed: async () => {
          events.push('measure')
          if (stopAt === 'measure') {
            jobs.runner.cancel()
            await stopped
            throw new Error('killed')
          }
          return { observers: 1, settings: {} as never, detail: ring, horizon: ring }
        },
        runTerrain: async () => {
          events.push('build')
          jobs.runner.cancel()
          await stopped
          return { ok: false, cancelled: true }
        },
        cancelViewshed: () => {
          stop()
          return true
        },
        cancelTerrain: () => stop(),
      },
    )
    await jobs.process(input)
    expect(events.at(-1)).toBe(stopAt)
    const error =
      stopAt === 'build' ? 'Terrain cancelled' : 'Stopped: nothing was measured or stored'
    expect(jobs.runner.work.get()).toMatchObject({
      isOpen: false,
      kind: 'failed',
      error,
    })
  }
})

test('a cancel that came too late to stop the build does not hide that the terrain is there', async () => {
  const { jobs, input } = start(
    {},
    {
      runTerrain: () => {
        jobs.runner.cancel()
        return { ok: true, cancelled: false }
      },
      cancelTerrain: () => undefined,
    },
  )
  await jobs.process(input)
  expect(jobs.runner.work.get()).toMatchObject({
    isOpen: false,
    kind: 'done',
    message: expect.stringMatching(/^It was too late .* Terrain built/),
  })
})

test('a build can be cancelled while the server is silent, before its first step', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { jobs, events, input } = start()
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const building = jobs.process(input)
  await vi.advanceTimersByTimeAsync(2000)
  expect(jobs.runner.work.get()).toMatchObject({ isOpen: true, job: {} })
  jobs.runner.cancel()
  await building
  expect(jobs.runner.work.get()).toMatchObject({ kind: 'failed', isOpen: false })
  expect(events).toEqual([])
})

test('files that cannot be used are left out and deleted', async () => {
  const file = (fileName: string, error?: string) => ({
    ...{ fileId: fileName, fileName, filePath: `/cache/${fileName}`, edition: '1', error },
    ...{ crs: null, wgs84Bounds: null, boundary: null },
  })
  const deleted: string[] = []
  const datasets = `/api/directory/${id}/elevation/datasets`
  const choose = (...files: ReturnType<typeof file>[]) =>
    start(
      { [datasets]: group },
      {
        importTerrainSources: () => ({ canceled: files.length === 0, files }),
        deleteTerrainSource: path => void deleted.push(path),
      },
    )

  const some = choose(file('a.las'), file('b.las', 'broken'), file('c.tif'))
  expect(await some.jobs.importData(plan)).toEqual(group)
  expect(deleted).toEqual(['/cache/b.las'])
  expect(some.posted[datasets]).toMatchObject({
    label: 'Imported — 2 files',
    items: [{ _importFileId: 'a.las' }, { _importFileId: 'c.tif' }],
    plan: { centerLat: 49, innerMeters: 1000 },
  })
  // Everybody reads what is listed.
  expect(JSON.stringify(some.posted[datasets])).not.toContain('/cache/')
  expect(some.jobs.runner.work.get()).toMatchObject({
    message: expect.stringMatching(/1 file\(s\) could not be read.* b\.las: broken\.$/),
  })

  const none = choose(file('b.las', 'broken'))
  expect(await none.jobs.importData(null)).toBeNull()
  expect(none.jobs.runner.work.get()).toMatchObject({
    kind: 'failed',
    error: 'None of those files could be read as elevation data. b.las: broken.',
  })
  const refused = choose(file('a.las'))
  refused.replies[datasets] = undefined
  await refused.jobs.importData(null)
  expect(deleted.splice(0)).toEqual(['/cache/b.las', '/cache/b.las', '/cache/a.las'])

  // A gateway gave up waiting: the server may have taken them.
  const lost = choose(file('a.las'))
  const { queryKey } = elevationQuery(id, null)
  lost.jobs.cache.setQueryData(queryKey, { plan: null, groups: [] } as never)
  lost.replies[datasets] = () => new Response('', { status: 504 })
  await lost.jobs.importData(null)
  expect(deleted).toEqual([])
  expect(lost.jobs.cache.getQueryState(queryKey)?.isInvalidated).toBe(true)

  const closed = choose()
  await closed.jobs.importData(null)
  expect(closed.jobs.runner.work.get()).toMatchObject({ kind: 'idle' })
})

test('pictures that the server fetches are waited for, but not for ever', async () => {
  vi.useFakeTimers()
  try {
    for (const minutes of [1, 16]) {
      const { jobs } = start({ [`/api/terrain/courses/${id}/imagery`]: {} })
      await jobs.fetchImagery({ title: '', plan, build })
      jobs.checkPictures(false, plan)
      expect(jobs.picturesAsked.get()).not.toBeNull()
      vi.advanceTimersByTime(minutes * 60_000)
      jobs.checkPictures(minutes === 1, plan)
      expect(jobs.runner.work.get()).toMatchObject(
        minutes === 1
          ? { kind: 'done', message: picturesFetched }
          : { kind: 'failed', error: expect.stringContaining('still being fetched') },
      )
    }
    const { jobs } = start({ [`/api/terrain/courses/${id}/imagery`]: {} })
    await jobs.fetchImagery({ title: '', plan, build })
    // A resized footprint was submitted meanwhile.
    jobs.checkPictures(false, { ...plan, innerMeters: 1200 })
    expect(jobs.runner.work.get()).toMatchObject({ kind: 'idle' })
    expect(jobs.picturesAsked.get()).toBeNull()
  } finally {
    vi.useRealTimers()
  }
})

test('the measuring never seems to go back', () => {
  const seen: number[] = []
  const advance = viewshedProgress((_message, overall) => seen.push(overall))
  for (const [step, percent] of [
    [0, 50],
    [1, 0],
    [1, 50],
    [0, 20],
    [1, 99],
    [2, 100],
  ] as const) {
    advance(step, percent)
  }
  expect(seen).toEqual([17, 33, 50, 50, 66, 100])
})

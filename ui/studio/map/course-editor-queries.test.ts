import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { directoryApi } from '../../frame/api/server'
import { CourseEditorLoader, courseEditorQueryKeys } from './course-editor-queries'
import { firstOpenTraceJob } from './first-open-trace-job'

const frame = { center: [9, 49], canvasSize: 1000, outerCanvasSize: 2000, osmShiftMeters: null }
const shape = { id: 's1', kind: 'green', source: 'player', rings: [] }
const captured = {
  state: 'ready',
  revision: '1',
  parkingTiers: [],
  rocks: [],
  treeTiles: [],
  treeStores: [],
  sharedShapes: { [shape.id]: { courses: [{ id: 'c2', name: 'North' }] } },
  scenery: null,
}

let client: QueryClient
let record: Record<string, unknown>

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  client = new QueryClient()
  record = { state: 'ready', courseId: 'c', revision: '1', input: frame, frame, layouts: [] }
  vi.spyOn(directoryApi, 'getEditor').mockImplementation(async () => record as never)
})
afterEach(() => {
  vi.restoreAllMocks()
  client.clear()
})

const serverHas = (...replies: object[]) =>
  vi.spyOn(directoryApi, 'getShapesBlob').mockImplementation(async () => {
    return new Blob([JSON.stringify(replies.length > 1 ? replies.shift() : replies[0])])
  })

test('a first open moves on with every answer, and a ready course is asked for once', async () => {
  const preparing = (percent: number) => ({
    state: 'preparing',
    progress: { step: 'world', percent },
  })
  const getShapes = serverHas(preparing(10), preparing(50), captured)
  const load = () => CourseEditorLoader('c', client)
  expect(await load()).toMatchObject({ state: 'capturing', progress: { percent: 10 } })
  expect(await load()).toMatchObject({ state: 'capturing', progress: { percent: 50 } })
  expect(await load()).toMatchObject({ state: 'ready', sources: { version: 1 } })
  await load()
  expect(getShapes).toHaveBeenCalledTimes(3)
})

test('the trace stays the same object until a version of the course changes what it is made from', async () => {
  serverHas(captured)
  const trace = async () => {
    const doc = await CourseEditorLoader('c', client)
    return doc.state === 'ready' && doc.trace
  }
  const first = await trace()
  record = { ...record, revision: '2' }
  expect(await trace()).toBe(first)
  const ring = [
    [9, 49],
    [9.001, 49],
    [9, 49.001],
  ]
  serverHas({ ...captured, parkingTiers: [{ id: '7', ring }] })
  record = { ...record, revision: '3' }
  expect(await trace()).not.toBe(first)
})

test('the pictures of a course are read again once its footprint lies elsewhere', async () => {
  serverHas(captured)
  const getImagery = vi.spyOn(directoryApi, 'getCourseImagery').mockResolvedValue({
    manifests: [],
    packUrlTemplate: '',
  })
  const open = async (revision: string, canvasSize: number) => {
    record = { ...record, revision, frame: { ...frame, canvasSize } }
    const queryFn = () => CourseEditorLoader('c', client)
    await client.fetchQuery({ queryKey: courseEditorQueryKeys.editor('c'), queryFn })
    return getImagery.mock.calls.length
  }
  expect([await open('1', 1000), await open('2', 1000), await open('3', 1200)]).toEqual([1, 1, 2])
})

test('of the courses opened in a day the latest stay in memory, and the one on show', async () => {
  serverHas(captured)
  const open = async (courseId: string) => {
    record = { ...record, courseId }
    const queryFn = () => CourseEditorLoader(courseId, client)
    await client.fetchQuery({ queryKey: courseEditorQueryKeys.editor(courseId), queryFn })
  }
  await open('shown')
  const queryKey = courseEditorQueryKeys.editor('shown')
  const leave = new QueryObserver(client, { queryKey, enabled: false }).subscribe(() => {})
  const kept = () =>
    ['shown', 'a', 'b', 'c', 'd', 'e'].filter(
      id => client.getQueriesData({ queryKey: courseEditorQueryKeys.editor(id) }).length > 0,
    )
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const id of ['a', 'b', 'c', 'd', 'e']) {
    vi.advanceTimersByTime(1000)
    await open(id)
  }
  vi.useRealTimers()
  expect(kept()).toEqual(['shown', 'c', 'd', 'e'])
  leave()
})

test('a course that waits for its terrain is not asked for its shapes', async () => {
  const getShapes = serverHas(captured)
  record = { state: 'waiting', courseId: 'c', reason: 'terrain_not_built' }
  expect(await CourseEditorLoader('c', client)).toBe(record)
  expect(getShapes).not.toHaveBeenCalled()
})

test.each([
  { percent: 50, overall: 77.5 },
  { percent: 130, overall: 100 },
  { percent: -5, overall: 55 },
])('$percent % of the second step are $overall % of all', ({ percent, overall }) => {
  const job = firstOpenTraceJob({ step: 'world', percent })
  expect(job.overallPercent).toBeCloseTo(overall)
  expect(job.steps!.map(({ status }) => status)).toEqual(['completed', 'running'])
})

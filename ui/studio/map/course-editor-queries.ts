/** Loads all that a course's map is made from, and keeps asking while the server is not ready. */
import { type QueryClient, queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { isSame } from '../../../course/basics/is-same'
import { boxText, outerCanvasBox } from '../../../course/sources/trace/query-box'
import type { ReadyEditorRecord, UnreadyShapes } from '../../../server/types/directory-course'
import { courseKey, editableCardKey } from '../../courses/course-queries'
import { backoffRefetchInterval } from '../../frame/api/backoff'
import { buildEventsUrl, subscribeBuildEvents } from '../../frame/api/build-events'
import { directoryApi } from '../../frame/api/server'
import { serverRefetchInterval } from '../../frame/refetch-intervals'
import { courseImageryKey, courseImageryQuery } from '../../map/course-imagery'
import { loadTerrainSource } from '../../map/load-heightmap'
import { keepMapWorker, type TracedCourse, traceCapturedShapes } from '../trace-captured-shapes'
import { rockBox, rocksQuery } from '../trees/stored/rocks-query'
import { treeAreasQuery } from '../trees/stored/tree-areas-query'
import { outerLonLatBox } from '../trees/stored/tree-tiles'
import type { CourseEditorDoc, ReadyCourseEditorDoc } from './course-editor-doc'

export const courseEditorQueryKeys = {
  editor: (courseId: string) => courseKey('course-editor', courseId),
  sources: (courseId: string, box: string) => courseKey('course-editor', courseId, 'sources', box),
  ground: (courseId: string, ground: string) => ['course-ground', courseId, ground],
}

const minutes = (count: number) => count * 60_000

/** With its ground, a large course takes a hundred megabytes. */
const coursesKept = 3

/** Lets go of the courses that were left longest ago. Those that a page shows stay. */
function forgetOlderCourses(courseId: string, client: QueryClient): void {
  const cache = client.getQueryCache()
  const ofCourses = cache
    .getAll()
    .filter(({ queryKey: [kind] }) => kind === 'course-editor' || kind === 'course-ground')
    .toSorted((a, b) => b.state.dataUpdatedAt - a.state.dataUpdatedAt)
  const latest = new Set([courseId, ...ofCourses.map(({ queryKey }) => queryKey[1])])
  const kept = new Set([...latest].slice(0, coursesKept))
  const shown = new Set(
    ofCourses.filter(one => one.getObserversCount() > 0).map(({ queryKey }) => queryKey[1]),
  )
  for (const query of ofCourses) {
    const [, id] = query.queryKey
    if (!kept.has(id) && !shown.has(id)) cache.remove(query)
  }
}

export async function CourseEditorLoader(
  courseId: string,
  client: QueryClient,
): Promise<CourseEditorDoc> {
  forgetOlderCourses(courseId, client)
  const record = await directoryApi.getEditor(courseId)
  if (record.state !== 'ready') return record as CourseEditorDoc
  const known = client.getQueryData<CourseEditorDoc>(courseEditorQueryKeys.editor(courseId))
  if (known?.state === 'ready' && !isSame(known.frame, record.frame)) {
    // Where the footprint lies now, it has other pictures.
    void client.invalidateQueries({ queryKey: courseImageryKey(courseId) })
  }
  const captured = await capturedCourse(record, client)
  if (captured.state === 'failed') return { state: 'failed', courseId, reason: captured.reason }
  if (captured.state !== 'ready') {
    const { progress } = captured
    const isPreparing = captured.state === 'preparing' && progress
    return { state: 'capturing', courseId, ...(isPreparing && { progress }) }
  }
  return courseEditorDoc(record, captured)
}

export function courseEditorDoc(
  record: ReadyEditorRecord,
  traced: TracedCourse,
): ReadyCourseEditorDoc {
  const { referenceImages = [] } = record
  const { sources } = traced.trace
  const units = [...sources.units, ...referenceImages]
  return {
    ...traced,
    ...record,
    sources: referenceImages.length > 0 ? { ...sources, units } : sources,
  }
}

/** `revision` is the one that the course had when its shapes were asked for. */
type Captured = { captured: TracedCourse | UnreadyShapes; revision: string }

async function capturedCourse(record: ReadyEditorRecord, client: QueryClient) {
  const { courseId, input, revision } = record
  const box = boxText(outerCanvasBox(input))
  const queryKey = courseEditorQueryKeys.sources(courseId, box)
  await client.query({
    queryKey,
    queryFn: async ({ signal }): Promise<Captured> => {
      readAhead(record, client)
      const shapes = await directoryApi.getShapesBlob(courseId, box)
      const isNewVersion = client.getQueryData(queryKey) !== undefined
      const request = { doc: { courseId, input }, shapes }
      const captured = await traceCapturedShapes(request, signal, isNewVersion)
      return { captured, revision }
    },
    // While the server prepares them, each question has to reach it.
    staleTime: ({ state: { data } }) =>
      data?.captured.state === 'ready' && data.revision === revision ? minutes(5) : 0,
    // A course that is opened again shows its map at once.
    gcTime: minutes(60),
    // The guide tells of a failure.
    meta: { quiet: true },
  })
  // The cache keeps the old object for all that a new version left as it was: that is neither built nor drawn anew.
  return client.getQueryData<Captured>(queryKey)!.captured
}

/** What the map is shown on is made ready while its shapes are read. */
function readAhead(record: ReadyEditorRecord, client: QueryClient) {
  const { courseId, frame } = record
  const reads: Promise<unknown>[] = [
    client.query(courseGroundQuery(courseId, record)),
    client.query(courseImageryQuery(courseId)),
    client.query(rocksQuery(courseId, rockBox(frame))),
    client.query(treeAreasQuery(courseId, outerLonLatBox(frame))),
  ]
  // Whoever shows the map hears of a failure.
  for (const read of reads) read.catch(() => {})
}

const preparing = (data: CourseEditorDoc | undefined) => data?.state === 'capturing'

/** The first whose condition holds says how long to wait. */
const newPolls = () => [
  backoffRefetchInterval<CourseEditorDoc>(
    data => data?.state === 'capturing' && data.progress !== undefined,
    { firstMs: 2000, maxMs: 4000 },
  ),
  backoffRefetchInterval<CourseEditorDoc>(preparing, { firstMs: 2000, maxMs: 30_000 }),
  backoffRefetchInterval<CourseEditorDoc>(data => data?.state === 'waiting', {
    firstMs: 10_000,
    maxMs: 60_000,
  }),
]

const polls = newPolls()

export function useCourseEditorQuery(courseId: string) {
  const client = useQueryClient()
  const query = useQuery({
    queryKey: courseEditorQueryKeys.editor(courseId),
    queryFn: () => CourseEditorLoader(courseId, client),
    enabled: courseId !== '',
    refetchInterval: read =>
      serverRefetchInterval(read) ||
      (polls.map(poll => poll(read)).find(delay => delay !== false) ?? false),
    // Others' changes come with the next opening: a map must not change under a player's hands.
    refetchOnWindowFocus: false,
    gcTime: minutes(60),
    meta: { quiet: true },
  })
  useEffect(keepMapWorker, [])
  const state = query.data?.state
  const isAwaited = state === 'capturing' || state === 'waiting'
  useEffect(() => {
    if (!isAwaited) return
    const queryKey = courseEditorQueryKeys.editor(courseId)
    return subscribeBuildEvents(buildEventsUrl([courseId]), () => {
      void client.invalidateQueries({ queryKey, exact: true })
    })
  }, [isAwaited, courseId, client])
  useEffect(() => {
    if (state !== 'capturing' && state !== 'waiting') return
    // The card says which steps are open, and was read when the map was not ready yet.
    return () => void client.invalidateQueries({ queryKey: editableCardKey(courseId) })
  }, [state, courseId, client])
  return query
}

/** The same for the same heights, whatever signature their address carries now. */
function groundKeyOf({ input, canvas }: Pick<ReadyCourseEditorDoc, 'input' | 'canvas'>): string {
  const [address] = input.rawHeightmapUrl?.split('?') ?? []
  return address || (canvas?.terrainTiles?.tiles ?? []).map(({ hash }) => hash).join()
}

const courseGroundQuery = (
  courseId: string,
  record: Pick<ReadyCourseEditorDoc, 'input' | 'canvas'> | undefined,
) =>
  queryOptions({
    queryKey: courseEditorQueryKeys.ground(courseId, record ? groundKeyOf(record) : ''),
    queryFn: () => loadTerrainSource(record!.input, record!.canvas),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: minutes(60),
    retry: 2,
    retryDelay: 500,
    structuralSharing: false,
    // The map is shown without heights then.
    meta: { quiet: true },
  })

export const useCourseGroundQuery = (courseId: string, doc: ReadyCourseEditorDoc | undefined) =>
  useQuery({ ...courseGroundQuery(courseId, doc), enabled: doc !== undefined })

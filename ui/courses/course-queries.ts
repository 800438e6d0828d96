/** The keys under which the server's answers are cached, and what a new version of a course makes stale. */
import { type Query, type QueryClient, type QueryKey, useQuery } from '@tanstack/react-query'
import type { CanvasChange } from '../../course/draft/changes/draft-change'
import type { DirectoryCourse, FootprintViewState } from '../../server/types/directory-course'
import { directoryApi } from '../frame/api/server'
import { readAnew } from '../frame/read-anew'
import { isWorthRetrying, serverRefetchInterval } from '../frame/refetch-intervals'

export const directoryQueryKeys = {
  all: ['directory'],
  searches: ['directory', 'search'],
  search: (query: unknown) => ['directory', 'search', query],
  mine: ['directory', 'mine'],
  favourites: ['directory', 'favourites'],
  ninesToPlay: (courseId: string) => ['directory', 'nines-to-play', courseId],
  mergePreview: (ids: readonly string[]) => ['directory', 'merge-preview', ...ids],
  clubMergePreview: (ids: readonly string[]) => ['directory', 'club-merge-preview', ...ids],
}

/** Whatever is read of a course. A new version makes all of it stale. */
const courseReads = [
  'directory-editable-card',
  'directory-hole-layout',
  'directory-elevation',
  'directory-geometry',
  'directory-course',
  'directory-user-courses',
  'directory-clubs',
  'directory-terrain-build',
  'directory-footprint-view',
  'directory-ground-blocks',
  'course-editor',
  'course-history',
  'course-osm-diff',
  'directory-provenance',
  'club-courses',
  'mapLayers',
] as const
export type CourseRead = (typeof courseReads)[number]

/** Without an id, the key of every course's. */
export const courseKey = (
  read: CourseRead,
  ...of: [courseId?: string | null, ...more: unknown[]]
): QueryKey => [read, ...of]

export const editableCardKey = (courseId: string) => courseKey('directory-editable-card', courseId)
const groundBlocksKey = (courseId: string) => courseKey('directory-ground-blocks', courseId)

/** `page` names a page of the versions: where it begins, or whose list it is part of. */
export const courseHistoryKey = (courseId: string, page: string | null) =>
  courseKey('course-history', courseId, page)
export const osmDifferencesKey = (courseId: string) => courseKey('course-osm-diff', courseId)
export const provenanceKey = (courseId: string, back: string | null) =>
  courseKey('directory-provenance', courseId, back)

/** What the pages of other courses show of the club, too. */
const clubReads: readonly CourseRead[] = [
  'directory-editable-card',
  'directory-clubs',
  'club-courses',
]

const minutes = (count: number) => count * 60_000

export const useEditableCard = (courseId: string, enabled = true) =>
  useQuery({
    queryKey: editableCardKey(courseId),
    queryFn: () => directoryApi.getEditableCard(courseId),
    enabled: enabled && courseId !== '',
    meta: { quiet: true },
    // Nothing else tells when the course's terrain is done, or its imagery, which open later steps.
    refetchInterval(query) {
      const { build, imagery } = query.state.data?.course?.terrain ?? {}
      const isAwaited = build === 'building' || (build === 'built' && !imagery)
      return isAwaited ? 15_000 : serverRefetchInterval(query)
    },
  })

/** The ground that players reshaped on the course. */
export const useGroundBlocks = (courseId: string, enabled = true) =>
  useQuery({
    queryKey: groundBlocksKey(courseId),
    queryFn: () => directoryApi.getGroundBlocks(courseId),
    enabled: enabled && courseId !== '',
    staleTime: minutes(10),
    meta: { quiet: true },
  })

export function invalidateDirectoryLists(cache: QueryClient) {
  void cache.invalidateQueries({ queryKey: directoryQueryKeys.all })
}

/** Edits name the value that they replace, which pages have from these queries. */
const editedData = (courseId: string) => [
  editableCardKey(courseId),
  groundBlocksKey(courseId),
  courseKey('directory-hole-layout', courseId),
  courseKey('directory-course', courseId),
  courseKey('directory-footprint-view', courseId),
  courseKey('course-editor', courseId),
  courseKey('mapLayers', courseId, 'canopyOffset'),
]

/** From now on, these queries are read through the draft. */
export function readCourseThrough(
  cache: QueryClient,
  courseId: string,
  through: <Answer>(read: () => Promise<Answer>) => Promise<Answer>,
) {
  for (const queryKey of editedData(courseId)) {
    cache.setQueryDefaults(queryKey, {
      persister: (read, context) => through(async () => read(context)),
    })
  }
}

/**
 * Shows a submitted footprint at once. An edit made from the one before, while the course is read
 * again, would move it back.
 */
export function cacheSubmittedFootprint(
  cache: QueryClient,
  courseId: string,
  change: CanvasChange,
) {
  const { centerLat: lat, centerLon: lon, innerMeters, outerMeters } = change
  const footprint = {
    center: { lat, lon },
    innerMeters,
    outerMeters,
    widthMeters: change.widthMeters ?? innerMeters,
    lengthMeters: change.lengthMeters ?? innerMeters,
  }
  cache.setQueryData<DirectoryCourse>(
    courseKey('directory-course', courseId),
    course => course && { ...course, footprint: { ...course.footprint, ...footprint } },
  )
  cache.setQueryData<FootprintViewState>(
    courseKey('directory-footprint-view', courseId),
    view => view && { ...view, surroundings: { ...view.surroundings, innerMeters, outerMeters } },
  )
}

/**
 * After anything that gives the course a new version: a submit, or a revert. Resolves when what the
 * page shows of it has been read again.
 */
export async function invalidateCourse(cache: QueryClient, courseId: string): Promise<void> {
  invalidateDirectoryLists(cache)
  await Promise.all(
    courseReads.map(read => {
      const queryKey = clubReads.includes(read) ? courseKey(read) : courseKey(read, courseId)
      return readAnew(cache, queryKey)
    }),
  )
}

const isOf = (courseId: string, { queryKey: [name, id] }: Query) =>
  id === courseId && courseReads.some(read => read === name)

const betweenReadsMs = 15_000

/**
 * The same, for whoever must know that the page shows the new version: what could not be read is read
 * again until it was, or no page shows it any more.
 */
export async function readCourseAgain(cache: QueryClient, courseId: string): Promise<void> {
  await invalidateCourse(cache, courseId)
  // What the server refuses is as it should be, such as the map of a course that has none.
  const isUnread = (query: Query) =>
    isOf(courseId, query) &&
    query.state.isInvalidated &&
    isWorthRetrying(query.state.error ?? {}) &&
    query.isActive()
  while (cache.getQueryCache().findAll({ predicate: isUnread }).length > 0) {
    await new Promise(resolve => setTimeout(resolve, betweenReadsMs))
    await cache.refetchQueries({ predicate: isUnread })
  }
  // A page that is opened later shall not begin with the course as it was before.
  cache.removeQueries({
    predicate: query => isOf(courseId, query) && query.state.isInvalidated && !query.isActive(),
  })
}

/**
 * Reads again what the page read of the course before that moment, and was to use for longer. What can't
 * be read is forgotten: edits would start from it as if it were new. Resolves to whether it read anything.
 */
export async function renewOlder(
  cache: QueryClient,
  courseId: string,
  moment: number,
): Promise<boolean> {
  const isOlder = ({ state }: Query) => state.dataUpdatedAt > 0 && state.dataUpdatedAt < moment
  const isShown = (query: Query) => isOf(courseId, query) && isOlder(query) && query.isActive()
  const isAnyShown = cache.getQueryCache().findAll({ predicate: isShown }).length > 0
  await Promise.all(
    courseReads.map(async read => {
      const older = { queryKey: courseKey(read, courseId), predicate: isOlder }
      await cache.invalidateQueries(older, { cancelRefetch: false })
      void cache.resetQueries(older)
    }),
  )
  return isAnyShown
}

/** After the changes of one player were taken back on every course. */
export function invalidateEveryCourse(cache: QueryClient) {
  for (const read of courseReads) void cache.invalidateQueries({ queryKey: courseKey(read) })
  invalidateDirectoryLists(cache)
}

/** Everything that is looked up about an opened course. What fails is simply not known. */
import { type UseQueryResult, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { ElevationSourceGroup } from '../../../server/types/directory'
import type { NearbyCourse } from '../../../server/types/osm'
import { courseKey, invalidateDirectoryLists } from '../../courses/course-queries'
import { directoryStaleMs } from '../../courses/listing-texts'
import { directoryApi, osmApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { useHostJobs } from '../../frame/host-job'
import { isWorthRetrying, unreadRefetchInterval } from '../../frame/refetch-intervals'
import { courseElevationGroups, lidarSearchNear } from '../../terrain/generation/elevation-search'
import type { CoursePick } from '../directory/course-pick'
import { courseCanvas } from './course-canvas'
import { mappedIdentity } from './course-mapping'
import { findNearbyCourses } from './nearby-courses'
import { backOf } from './open-place'
import { courseReadiness } from './readiness'

/** Nobody is told of a failure, and what is not known is looked up again meanwhile. */
const unheard = { meta: { quiet: true }, refetchInterval: unreadRefetchInterval }
/** Until the first answer or failure. */
const isAwaited = (read: { isPending: boolean; isFetchedAfterMount: boolean }) =>
  read.isPending && !read.isFetchedAfterMount
/** The server could not answer, and is asked again. */
const isUnread = ({ isEnabled, data, error }: UseQueryResult) =>
  isEnabled && data === undefined && (!error || isWorthRetrying(error))
const toolsKey = ['terrain-tools']

async function elevationOf(place: CoursePick): Promise<ElevationSourceGroup[]> {
  try {
    return (await directoryApi.getElevation(place.directoryId!, { back: backOf(place) })).groups
  } catch (error) {
    const found = await elevationNear(place, place.osm)
    // That there is none can't be said without the server.
    if (found.length === 0 && isWorthRetrying(error)) throw error
    return found
  }
}

/** The courses on the map at a place that the directory does not know; the picked one first. */
async function candidatesAt({ lat, lon, name, osm }: CoursePick): Promise<NearbyCourse[]> {
  if (lat === null || lon === null) return []
  const found = await findNearbyCourses(lat, lon, name).catch(() => [])
  if (!osm) return found
  const picked = found.find(({ identityId }) => identityId === osm.identityId) ?? {
    ...osm,
    bounds: null,
    holesMapped: osm.holesMapped ?? 0,
    distanceM: 0,
    similarity: 1,
  }
  return [picked, ...found.filter(one => one !== picked)]
}

async function elevationNear({ lat, lon }: CoursePick, candidate: CoursePick['osm']) {
  if (candidate) return (await courseElevationGroups(candidate, candidate.center)).groups
  return lat === null || lon === null ? [] : (await lidarSearchNear(lat, lon)).groups
}

export function useDirectoryCourse(place: CoursePick) {
  const { directoryId: id } = place
  const back = backOf(place)
  return useQuery({
    queryKey: courseKey('directory-course', id, back),
    queryFn: () => directoryApi.getCourse(id!, back),
    enabled: id !== null,
    ...unheard,
  })
}

export type CourseLookup = ReturnType<typeof useCourseFacts>

export function useCourseFacts(place: CoursePick) {
  const cache = useQueryClient()
  const { directoryId: id } = place
  const back = backOf(place)
  const inDirectory = id !== null

  const candidates = useQuery({
    queryKey: ['osm-candidates', place.lat, place.lon, place.name],
    queryFn: () => candidatesAt(place),
    enabled: !inDirectory,
    ...unheard,
  })
  const candidate = candidates.data?.[0]
  const geometryQuery = useQuery({
    queryKey: inDirectory
      ? courseKey('directory-geometry', id, back)
      : ['osm-geometry', candidate?.osmType, candidate?.osmId],
    queryFn: () =>
      inDirectory
        ? directoryApi.getGeometry(id, back)
        : osmApi.getGolfCourseGeometry(candidate!.osmType, candidate!.osmId),
    enabled: inDirectory || !!candidate,
    ...unheard,
  })
  const recordQuery = useDirectoryCourse(place)
  const builds = useQuery({
    queryKey: courseKey('directory-user-courses', id, back),
    queryFn: () => directoryApi.getUserCourses(id!, back),
    enabled: inDirectory,
    ...unheard,
  })
  const elevationQuery = useQuery({
    queryKey: inDirectory
      ? courseKey('directory-elevation', id, 'play', back)
      : ['osm-elevation', place.lat, place.lon, candidate?.identityId],
    queryFn: () => (inDirectory ? elevationOf(place) : elevationNear(place, candidate)),
    enabled: inDirectory || !candidates.isPending,
    // The server may have to ask several survey services.
    staleTime: directoryStaleMs,
    ...unheard,
  })
  const tools = useQuery({
    queryKey: toolsKey,
    queryFn: () => getBridge()!.getTerrainEnvStatus(),
    enabled: getBridge() !== null,
    ...unheard,
  })

  const geometry = geometryQuery.data ?? null
  const record = recordQuery.data ?? null
  const elevation = elevationQuery.data?.[0] ?? null
  const isBuilding = useHostJobs().some(
    job => job.courseId === id && !job.hasEnded && job.payload?.tasksEnabled?.terrain,
  )
  const needsTools = tools.data?.provisioned === false
  const hasGeometry = inDirectory || !!candidate
  const isLoading =
    (!inDirectory && isAwaited(candidates)) ||
    isAwaited(elevationQuery) ||
    (hasGeometry && isAwaited(geometryQuery))
  const isWaiting = isLoading || (inDirectory && isAwaited(recordQuery))
  const unread = [recordQuery, elevationQuery].find(isUnread)

  const derived = useMemo(() => {
    const identity = inDirectory ? mappedIdentity(place, geometry, record) : (candidate ?? null)
    const footprint = geometry?.footprint ?? record?.footprint ?? null
    const plan = courseCanvas(place, footprint, geometry, identity)
    const facts = { place, plan, record, geometry, identity, elevation, isBuilding, needsTools }
    return { identity, footprint, plan, readiness: courseReadiness(facts) }
  }, [place, inDirectory, candidate, geometry, record, elevation, isBuilding, needsTools])

  return {
    ...derived,
    geometry,
    record,
    elevation,
    builds: builds.data?.items ?? [],
    isFinding: {
      identity: !inDirectory && isAwaited(candidates),
      elevation: isUnread(elevationQuery),
    },
    /** What has to be known before the course is played. */
    unread,
    hasRecordAnswer: !isAwaited(recordQuery),
    isGeometryPending: hasGeometry && isAwaited(geometryQuery),
    isLoading,
    isWaiting,
    isReady: !isWaiting && !unread && derived.readiness.blockers.length === 0,
    /** After Play built terrain that the course didn't have. */
    noteBuilt() {
      if (record?.footprint?.terrainBuilt) return
      void cache.invalidateQueries({ queryKey: toolsKey })
      void cache.invalidateQueries({ queryKey: courseKey('directory-course') })
      void cache.invalidateQueries({ queryKey: courseKey('directory-elevation') })
      invalidateDirectoryLists(cache)
    },
    /** After the map's latest changes have come into the course. */
    refresh() {
      const reads = [
        'directory-geometry',
        'directory-course',
        'directory-user-courses',
        'directory-hole-layout',
      ] as const
      for (const read of reads) void cache.invalidateQueries({ queryKey: courseKey(read, id) })
    },
  }
}

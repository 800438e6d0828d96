/** What the server knows of a course's ground, and the keys it is cached under. */
import { queryOptions } from '@tanstack/react-query'
import type { CanvasPlan } from '../../server/types/place'
import { courseKey } from '../courses/course-queries'
import { directoryApi } from '../frame/api/server'

const minutes = (count: number) => count * 60_000

/** Names the ground that terrain is built on. */
export function planKey({ center, innerMeters, outerMeters }: CanvasPlan): string {
  return [center.lat.toFixed(6), center.lon.toFixed(6), innerMeters, outerMeters].join()
}

// The pages say themselves what could not be read.
const meta = { quiet: true }

export const directoryCourseQuery = (id: string) =>
  queryOptions({
    queryKey: courseKey('directory-course', id),
    queryFn: () => directoryApi.getCourse(id),
    meta,
  })

export const geometryQuery = (id: string) =>
  queryOptions({
    queryKey: courseKey('directory-geometry', id),
    queryFn: () => directoryApi.getGeometry(id),
    staleTime: minutes(10),
    refetchOnWindowFocus: false,
    meta,
  })

/** The surveys over a course's own footprint or over another. */
export const elevationQuery = (id: string, plan: CanvasPlan | null = null) =>
  queryOptions({
    queryKey: courseKey('directory-elevation', id, ...(plan ? [planKey(plan)] : [])),
    queryFn: () => directoryApi.getElevation(id, { plan }),
    staleTime: minutes(5),
    refetchOnWindowFocus: false,
    meta,
  })

export const terrainBuildQuery = (id: string, plan: CanvasPlan) =>
  queryOptions({
    queryKey: courseKey('directory-terrain-build', id, planKey(plan)),
    queryFn: async () => (await directoryApi.getTerrainBuild(id, null, plan)).build,
    staleTime: 30_000,
    meta,
  })

export const footprintViewQuery = (id: string) =>
  queryOptions({
    queryKey: courseKey('directory-footprint-view', id),
    queryFn: () => directoryApi.getFootprintView(id),
    staleTime: minutes(1),
    refetchOnWindowFocus: false,
    meta,
  })

export const footprintViewKey = (id: string) => footprintViewQuery(id).queryKey

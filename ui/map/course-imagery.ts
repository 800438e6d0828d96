/** The aerial pictures of a course: which tiles there are, and the address of each. */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { fetchableAddress } from '../../bridge/own-schemes'
import type {
  ImageryManifest,
  ImagerySource,
  ImageryTileRow,
} from '../../server/types/course-imagery'
import { directoryApi } from '../frame/api/server'
import { buildConfig } from '../frame/build-config'
import { isWorthRetrying, unreadRefetchInterval } from '../frame/refetch-intervals'

const imagerySources = ['google', 'bing', 'esri'] as const satisfies ImagerySource[]

export type CourseImagery = {
  /** Only those that have tiles; the finest tiles first. */
  sources: Partial<Record<ImagerySource, ImageryTileRow[]>>
  /** Where a page gets the tile's picture. */
  urlOf(row: ImageryTileRow): string
}

export const courseImageryKey = (courseId: string | null | undefined) => [
  'course-imagery',
  courseId ?? '',
]

export const courseImageryQuery = (courseId: string) =>
  queryOptions({
    queryKey: courseImageryKey(courseId),
    queryFn: () => loadCourseImagery(courseId),
    // A course without pictures may get them while its next step is opened.
    staleTime: ({ state }) => (state.data ? 600_000 : 5_000),
    retry: (failures, error) => failures < 2 && isWorthRetrying(error),
    refetchInterval: unreadRefetchInterval,
  })

/** `data` is null for a course without pictures. */
export const useCourseImagery = (courseId: string | null | undefined) =>
  useQuery({ ...courseImageryQuery(courseId ?? ''), enabled: !!courseId })

export async function loadCourseImagery(courseId: string): Promise<CourseImagery | null> {
  const record = await directoryApi.getCourseImagery(courseId).catch(error => {
    if ((error as { status?: number }).status === 404) return null
    throw error
  })
  if (!record) return null
  const manifests = await Promise.all(record.manifests.map(({ url }) => loadManifest(url)))
  const template = absoluteApiUrl(record.packUrlTemplate)
  return {
    sources: mergeImageryManifests(manifests),
    urlOf: ([, , , hash, pack, offset, length]) => {
      // A function, since a plain replacement text gives `$` a meaning of its own.
      const packUrl = template.replace('{pack}', () => pack)
      return fetchableAddress(packTileUrl({ packUrl, offset, length, hash }))
    },
  }
}

async function loadManifest(url: string): Promise<ImageryManifest> {
  const response = await fetch(absoluteApiUrl(url))
  if (response.ok) return response.json()
  const error = new Error(`An imagery manifest didn't load (${response.status})`)
  throw Object.assign(error, { status: response.status })
}

function absoluteApiUrl(url: string): string {
  return url.startsWith('/') ? buildConfig.apiBaseUrl + url : url
}

/** Of a tile that several manifests hold, the first counts. */
export function mergeImageryManifests(manifests: ImageryManifest[]): CourseImagery['sources'] {
  const sources: CourseImagery['sources'] = {}
  for (const source of imagerySources) {
    const rows = new Map<string, ImageryTileRow>()
    for (const { sources, packs } of manifests) {
      for (const [z, x, y, hash, pack, offset, length] of sources[source] ?? []) {
        const key = `${z}/${x}/${y}`
        if (!rows.has(key)) rows.set(key, [z, x, y, hash, packs[pack]!, offset, length])
      }
    }
    if (rows.size === 0) continue
    sources[source] = [...rows.values()].sort(
      ([az, ax, ay], [bz, bx, by]) => bz - az || ay - by || ax - bx,
    )
  }
  return sources
}

export type PackTile = { packUrl: string; offset: number; length: number; hash: string }

/** As the host's scheme writes it. A page fetches it through `fetchableAddress`. */
export function packTileUrl({ packUrl, offset, length, hash }: PackTile): string {
  return `pack-tile://tile/${offset}/${length}?pack=${encodeURIComponent(packUrl)}&hash=${hash}`
}

/** Several tiles of one pack in one answer; the request's body says which. */
export const packTilesUrl = (packUrl: string) =>
  `pack-tile://tiles?pack=${encodeURIComponent(packUrl)}`

import { useQuery, useQueryClient } from '@tanstack/react-query'
import { coursesApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { localVersionsQuery, ue5Keys } from '../ue5-queries'

/** A course's plugins in the editor project, the packages that were cooked from them, and what is published. */
export function useCourseVersions(projectId: string) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const local = useQuery({ ...localVersionsQuery(projectId), staleTime: 0 })
  const { data: versions = [] } = local
  const exportsKey = [...ue5Keys.exports, projectId]
  const cooked = useQuery({
    queryKey: exportsKey,
    queryFn: () => bridge!.listExports(projectId),
    enabled: bridge !== null,
    staleTime: 0,
    refetchOnWindowFocus: false,
  })
  const { data: exports = [] } = cooked
  const published = useQuery({
    queryKey: [...ue5Keys.publishedVersions, projectId],
    queryFn: async () => (await coursesApi.listVersions(projectId)).items,
  })
  const hasAny = versions.length + exports.length + (published.data?.length ?? 0) > 0

  return {
    versions,
    exports,
    published,
    hasAny,
    /** The read that may still find one. Without a bridge there are no packages to wait for. */
    unread: !hasAny && [local, cooked, published].find(read => read.isEnabled && !read.data),
    reloadExports: () => void cache.invalidateQueries({ queryKey: exportsKey }),
  }
}

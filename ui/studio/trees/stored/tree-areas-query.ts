import { queryOptions, useQuery } from '@tanstack/react-query'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import { courseKey } from '../../../courses/course-queries'
import { mapLayersApi } from '../../../frame/api/server'
import { boxText } from './rocks-query'

export const treeAreasQuery = (courseId: string, box: LonLatBox | null) =>
  queryOptions({
    queryKey: courseKey('mapLayers', courseId, 'treeAreas', box ? boxText(box) : 'none'),
    queryFn: () => mapLayersApi.treeAreas(courseId, box!),
    enabled: box !== null,
    staleTime: 600_000,
    meta: { quiet: true },
  })

export const useTreeAreas = (courseId: string, box: LonLatBox | null) =>
  useQuery(treeAreasQuery(courseId, box))

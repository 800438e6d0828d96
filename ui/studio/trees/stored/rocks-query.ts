import { useQuery } from '@tanstack/react-query'
import type { Frame } from '../../../../course/geometry/frame'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import { courseKey } from '../../../courses/course-queries'
import { mapLayersApi } from '../../../frame/api/server'
import { outerLonLatBox } from './tree-tiles'

/** Of the inner canvas, which rocks lie on. */
export const canvasLonLatBox = (frame: Frame): LonLatBox =>
  outerLonLatBox({ ...frame, outerCanvasSize: frame.canvasSize })

export const boxText = ({ minLon, minLat, maxLon, maxLat }: LonLatBox) =>
  [minLon, minLat, maxLon, maxLat].map(degrees => degrees.toFixed(5)).join()

export const useRocksQuery = (courseId: string, box: LonLatBox | null | undefined) =>
  useQuery({
    queryKey: courseKey('mapLayers', courseId, 'rocks', box ? boxText(box) : 'none'),
    queryFn: () => mapLayersApi.rocks(courseId, box!),
    enabled: Boolean(box),
    staleTime: 600_000,
    meta: { quiet: true },
  })

import { queryOptions, useQuery } from '@tanstack/react-query'
import { makeCanvasUnprojector } from '../../../../course/geometry/canvas-projection'
import { longitudeNear } from '../../../../course/geometry/date-line'
import type { Frame } from '../../../../course/geometry/frame'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import { courseKey } from '../../../courses/course-queries'
import { mapLayersApi } from '../../../frame/api/server'

/** The server answers no larger box of rocks. */
const widestRockBox = 0.0299

/** Of the inner canvas, which rocks lie on. */
export function rockBox({ center, outputCrs, canvasSize }: Frame): LonLatBox {
  const unproject = makeCanvasUnprojector({ center, outputCrs }, canvasSize)
  const nearCenter = (lon: number) => longitudeNear(lon, center[0])
  const [west, south] = unproject(0, canvasSize)
  const [east, north] = unproject(canvasSize, 0)
  const halfWidth = Math.min(widestRockBox, nearCenter(east) - nearCenter(west)) / 2
  const halfHeight = Math.min(widestRockBox, north - south) / 2
  const [lon, lat] = [(nearCenter(west) + nearCenter(east)) / 2, (south + north) / 2]
  return {
    minLon: lon - halfWidth,
    maxLon: lon + halfWidth,
    minLat: lat - halfHeight,
    maxLat: lat + halfHeight,
  }
}

export const boxText = ({ minLon, minLat, maxLon, maxLat }: LonLatBox) =>
  [minLon, minLat, maxLon, maxLat].map(degrees => degrees.toFixed(5)).join()

export const rocksQuery = (courseId: string, box: LonLatBox | null | undefined) =>
  queryOptions({
    queryKey: courseKey('mapLayers', courseId, 'rocks', box ? boxText(box) : 'none'),
    queryFn: () => mapLayersApi.rocks(courseId, box!),
    enabled: Boolean(box),
    staleTime: 600_000,
    meta: { quiet: true },
  })

export const useRocksQuery = (courseId: string, box: LonLatBox | null | undefined) =>
  useQuery(rocksQuery(courseId, box))
